/** Where something that is dragged would land. Everything is measured from the beginning of the list, however far it is scrolled. */
import { type ChatPlace, PEOPLE_SECTION, type SectionPlace } from '../chat-groups.ts';

export interface SidebarDragSource {
  /** A row, a tile of the pinned chats, or the head of a section. */
  readonly kind: 'chat' | 'pinned' | 'section';
  readonly id: string;
}

export type SidebarDropTarget =
  /** The place of another pinned chat; null: among them. */
  | { readonly kind: 'pinned'; readonly chatId: string | null }
  /** The end of a section. */
  | { readonly kind: 'section'; readonly sectionId: string }
  | { readonly kind: 'chat'; readonly target: ChatPlace }
  | { readonly kind: 'section-order'; readonly target: SectionPlace };

export interface Point {
  readonly x: number;
  readonly y: number;
}
export interface Slot {
  readonly id: string;
  readonly top: number;
  readonly bottom: number;
}
export interface ChatSlot extends Slot {
  readonly sectionId: string;
}
export interface Area {
  readonly top: number;
  readonly bottom: number;
  readonly left: number;
  readonly right: number;
}
export interface PinSlot extends Slot, Area {}

/** Where everything stands while nothing is dragged. */
export interface DragSlots {
  /** The pinned chats, or what invites to pin the first one. */
  readonly pinned: Area | null;
  readonly pins: readonly PinSlot[];
  readonly sections: readonly Slot[];
  readonly chats: readonly ChatSlot[];
}
export interface DragWorld extends DragSlots {
  readonly source: SidebarDragSource;
  /** The part of the list that is in view. */
  readonly view: Area;
}

const isWithin = ({ x, y }: Point, area: Area): boolean => x >= area.left && x <= area.right && y >= area.top && y <= area.bottom;
const centerOf = ({ top, bottom }: Pick<Slot, 'top' | 'bottom'>): number => (top + bottom) / 2;
const sideOf = (y: number, slot: Slot): 'before' | 'after' => (y < centerOf(slot) ? 'before' : 'after');

/** The slot at this height, or the nearer one of those above and below; none beyond the first and the last. */
export const closestVerticalSlot = <Entry extends Slot>(slots: readonly Entry[], y: number): Entry | null => {
  const distance = ({ top, bottom }: Entry): number => Math.max(top - y, y - bottom, 0);
  const isBeyond = slots.every(({ top }) => y < top) || slots.every(({ bottom }) => y > bottom);
  if (isBeyond) return null;
  return slots.reduce((nearest, slot) => (distance(slot) <= distance(nearest) ? slot : nearest));
};

const pinnedTargetAtPoint = ({ source, pinned, pins }: DragWorld, point: Point): SidebarDropTarget | null => {
  if (source.kind === 'section' || !pinned || !isWithin(point, pinned)) return null;
  if (source.kind === 'chat' || pins.length === 0) return { kind: 'pinned', chatId: null };
  const distance = (pin: PinSlot): number => Math.hypot(point.x - (pin.left + pin.right) / 2, point.y - centerOf(pin));
  const nearest = pins.reduce((best, pin) => (distance(pin) < distance(best) ? pin : best));
  return { kind: 'pinned', chatId: nearest.id };
};

/** A chat that enters a row of its own section changes places with it; elsewhere the nearer edge of the row counts. */
const targetChatAt = ({ source, chats }: DragWorld, over: ChatSlot, y: number): SidebarDropTarget | null => {
  if (over.id === source.id) return null;
  const own = chats.find(({ id }) => id === source.id);
  const isNeighbour = source.kind === 'chat' && own?.sectionId === over.sectionId;
  const placement = isNeighbour ? (own.top < over.top ? 'after' : 'before') : sideOf(y, over);
  return { kind: 'chat', target: { chatId: over.id, placement, sectionId: over.sectionId } };
};

/** Null: a drop here changes nothing. */
export const sidebarDropTargetAt = (world: DragWorld, point: Point): SidebarDropTarget | null => {
  const { source, view, sections, chats } = world;
  const pinned = pinnedTargetAtPoint(world, point);
  if (pinned) return pinned;
  const section = isWithin(point, view) ? closestVerticalSlot(sections, point.y) : null;
  if (!section) return null;
  if (source.kind === 'section') {
    if (section.id === source.id) return null;
    return { kind: 'section-order', target: { sectionId: section.id, placement: sideOf(point.y, section) } };
  }
  if (section.id === PEOPLE_SECTION) return null;
  const rows = chats.filter(({ sectionId }) => sectionId === section.id);
  const isHome = source.kind === 'chat' && rows.some(({ id }) => id === source.id);
  // Above the first row of its own section a chat comes first, and below the last one last.
  const nearest = isHome ? (point.y < rows[0]!.top ? rows[0]! : rows.at(-1)!) : null;
  const over = closestVerticalSlot(rows, point.y) ?? nearest;
  return over ? targetChatAt(world, over, point.y) : { kind: 'section', sectionId: section.id };
};

export interface Offset {
  readonly x: number;
  readonly y: number;
}

/** How far everything else moves, to show the order that a drop would make. */
export const reorderOffsets = (
  slots: readonly (Slot & { readonly left?: number })[],
  nextIds: readonly string[],
): ReadonlyMap<string, Offset> => {
  const offsets = new Map<string, Offset>();
  for (const [index, slot] of slots.entries()) {
    const destination = slots[nextIds.indexOf(slot.id)];
    if (!destination || destination === slots[index]) continue;
    offsets.set(slot.id, { x: (destination.left ?? 0) - (slot.left ?? 0), y: destination.top - slot.top });
  }
  return offsets;
};
