/*
 * Runs the drags of chats, pinned chats and sections, from the drag start to the finished move.
 * Events note where the pointer is, while a loop of animation frames scrolls the list near its
 * edges, works out the target and redraws the marks when it changes. A drop resolves the target
 * once more, ends the loop and hands the target to the moves. There is one session at a time, and
 * its abort controller takes down listeners, observer and loop together, so a drag has to end
 * through stop.
 */
import { createVerticalDragPreview } from '@tevu/ui/drag-preview.ts';
import { onCleanup } from 'solid-js';
import { samePlainValue } from '../../settings/plain-values.ts';
import { carryChat } from '../../workspace/panes/chat-drag.ts';
import { movedOnto } from '../chat-groups.ts';
import type { ChatMoves } from '../chat-moves.ts';
import { createSidebarChatDragCard, DRAG_CARD_SIZE } from './drag-card.ts';
import {
  type Area,
  type DragSlots,
  type DragWorld,
  type Point,
  reorderOffsets,
  type SidebarDragSource,
  type SidebarDropTarget,
  sidebarDropTargetAt,
} from './drop-target.ts';
import { measureSidebarDragSlots } from './measure-slots.ts';

/** Where a list begins to scroll, in pixels from its edges, and how fast it does at most, in pixels per frame. */
const EDGE = 40;
const FASTEST = 12;
/**
 * The length of a frame at 60 per second. Elapsed time is divided by it, so the list scrolls
 * equally fast on displays with another rate.
 */
const FRAME_MS = 1000 / 60;

/** How fast the list scrolls while something is held at this height. */
export const edgeSpeed = (y: number, { top, bottom }: Pick<DOMRect, 'top' | 'bottom'>): number => {
  // The edges shrink in a low list: at a height of 80 each takes 20, which leaves the middle half
  // still.
  const edge = Math.min(EDGE, (bottom - top) / 4);
  const speedAt = (depth: number): number => Math.min(FASTEST, Math.max(0, Math.ceil((depth / edge) * FASTEST)));
  // Positive scrolls down, negative up. In a list from 0 to 400, a height of 380 is 20 deep in the
  // lower edge and gives 6, while 10 is 30 deep in the upper one and gives -9.
  return speedAt(y - (bottom - edge)) - speedAt(top + edge - y);
};

/**
 * The list element is asked for whenever it is needed, whereas isCompact and isMutable are asked
 * only as a drag starts.
 */
export interface DragEngineOptions {
  readonly isCompact: () => boolean;
  /** Sections can be changed. */
  readonly isMutable: () => boolean;
  /** The element that scrolls. */
  readonly getAgentList: () => HTMLElement | null;
  /** Null once the drag is over. */
  readonly publishDraggedChat: (chatId: string | null) => void;
  readonly moves: ChatMoves;
}

const movedBy = ({ left, right, top, bottom }: Area, x: number, y: number): Area => ({
  left: left + x,
  right: right + x,
  top: top + y,
  bottom: bottom + y,
});

/**
 * Events write the pointer, resolve fills in the slots and the target, and the observer empties
 * the slots again.
 */
interface Session {
  readonly source: SidebarDragSource;
  readonly element: HTMLElement;
  /** In the window. Null outside the sidebar. */
  pointer: Point | null;
  /** Null when the list has changed since they were measured. */
  slots: DragSlots | null;
  target: SidebarDropTarget | null;
}

/**
 * Drags of chats and sections. They are the system's own, so a chat can also be dropped on a pane. Only a drop changes anything:
 * Escape, and letting go elsewhere, leave all as it was.
 */
export const createSidebarDragEngine = (options: DragEngineOptions) => {
  const { isCompact, isMutable, getAgentList, publishDraggedChat, moves } = options;
  const preview = createVerticalDragPreview();
  // Null between drags, and already null while a drop is being carried out.
  let session: Session | null = null;
  let listening: AbortController | null = null;
  /** Counts the drags: one that lands late must not disturb the next. */
  let latest = 0;
  /** Elements that show the drag, with what to take off again. */
  const marked = new Map<HTMLElement, string>();

  // What the rows show of it.

  const mark = (element: HTMLElement | null | undefined, name: string, value = ''): void => {
    if (!element) return;
    element.dataset[name] = value;
    // One name is kept for each element, so an element must not carry two marks at once: the first
    // would stay behind after clearing.
    marked.set(element, name);
  };
  const clearSidebarDragDecorations = (): void => {
    for (const [element, name] of marked) {
      delete element.dataset[name];
      element.style.translate = '';
    }
    marked.clear();
  };
  /** Invites to pin the first chat. */
  const emptyDrop = (): HTMLElement | null => document.querySelector('.sidebar-pin-drop');
  // Ids are escaped because they stand inside a quoted selector, which a quote or a backslash
  // would break.
  const find = (attribute: string, id: string): HTMLElement | null | undefined =>
    getAgentList()?.querySelector<HTMLElement>(`[${attribute}="${CSS.escape(id)}"]`);

  // Rows move by translate, which leaves the layout alone and does not wake the observer, so the
  // measured slots stay in use. The dragged row itself is left out.
  const shift = (
    slots: DragWorld['pins'] | DragWorld['chats'],
    nextIds: readonly string[],
    { id: sourceId }: SidebarDragSource,
  ) => {
    for (const [id, { x, y }] of reorderOffsets(slots, nextIds)) {
      const row = id === sourceId ? null : find('data-chat-id', id);
      mark(row, 'shifted');
      if (row) row.style.translate = `${x}px ${y}px`;
    }
  };
  const decorate = ({ source, element, target }: Session, world: DragWorld): void => {
    clearSidebarDragDecorations();
    mark(element, 'dragged');
    if (target?.kind === 'pinned') {
      mark(emptyDrop() ?? getAgentList()?.querySelector<HTMLElement>('.sidebar-pinned'), 'drop', 'into');
      // A gap opens only for a chat that is pinned already. One from the list goes to the end, so
      // the area as a whole is marked.
      if (target.chatId === null || source.kind !== 'pinned') return;
      const ids = world.pins.map(({ id }) => id);
      shift(world.pins, movedOnto(ids, source.id, target.chatId), source);
    } else if (target?.kind === 'section') {
      mark(find('data-section-id', target.sectionId), 'drop', 'into');
    } else if (target?.kind === 'section-order') {
      mark(find('data-section-id', target.target.sectionId), 'drop', target.target.placement);
    } else if (target?.kind === 'chat') {
      const { chatId, placement, sectionId } = target.target;
      const rows = world.chats.filter((slot) => slot.sectionId === sectionId);
      const ids = rows.map(({ id }) => id);
      // Within its own section the rows open a gap for the chat. Elsewhere the row under the
      // pointer shows on which side it would land.
      if (source.kind === 'chat' && ids.includes(source.id)) shift(rows, movedOnto(ids, source.id, chatId), source);
      else mark(find('data-chat-id', chatId), 'drop', placement);
    }
  };

  // The drag.

  const resolve = (current: Session): void => {
    const list = getAgentList();
    if (!list) return;
    current.slots ??= measureSidebarDragSlots(list);
    const { left, top } = list.getBoundingClientRect();
    // Turns heights in the window into heights in the list. With the list at 100 and scrolled by
    // 250 this is 150, so a pointer at 300 stands at 450.
    const y = list.scrollTop - top;
    const invitation = emptyDrop()?.getBoundingClientRect();
    const world: DragWorld = {
      source: current.source,
      ...current.slots,
      ...(invitation && { pinned: movedBy(invitation, -left, y) }),
      view: { left: 0, right: list.clientWidth, top: list.scrollTop, bottom: list.scrollTop + list.clientHeight },
    };
    const { pointer } = current;
    const target = pointer && sidebarDropTargetAt(world, { x: pointer.x - left, y: pointer.y + y });
    // Every frame comes through here, and the marks are redrawn only when the target differs from
    // the last one.
    if (samePlainValue(target, current.target)) return;
    current.target = target;
    decorate(current, world);
  };

  const commit = async ({ source, target }: Session): Promise<unknown> => {
    if (target?.kind === 'section-order') return moves.placeSection(source.id, target.target);
    if (target?.kind === 'pinned') {
      if (source.kind === 'chat') return moves.pin(source.id);
      return target.chatId !== null && moves.reorderPinned(source.id, target.chatId);
    }
    // A section target has a sectionId of its own and can serve as the place, just as null can.
    const place = target?.kind === 'chat' ? target.target : target;
    // Comes before the check for null, because a pinned chat dropped on no particular place still
    // goes back to its own section.
    if (source.kind === 'pinned') return moves.dropPinned(source.id, place);
    if (place === null) return undefined;
    return 'chatId' in place ? moves.placeChat(source.id, place) : moves.appendChat(source.id, place.sectionId);
  };

  const clear = (): void => {
    clearSidebarDragDecorations();
    publishDraggedChat(null);
  };
  const stop = (): void => {
    listening?.abort();
    listening = null;
    preview.stop();
    // After a drop the session is null already, so the marks stay until the move has finished.
    if (!session) return;
    session = null;
    clear();
  };

  const follow = (event: DragEvent): void => {
    preview.move(event.clientY, event.clientX);
    if (!session) return;
    const isHere = (event.target as Element).closest('.sidebar-chats, .sidebar-pin-drop') !== null;
    session.pointer = isHere ? { x: event.clientX, y: event.clientY } : null;
    if (!isHere) return;
    // A browser allows a drop only where dragover is cancelled. Outside the sidebar the event is
    // left alone, so a pane can answer it.
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
  };
  const drop = (event: DragEvent): void => {
    follow(event);
    const current = session;
    if (!current?.pointer) return;
    event.stopPropagation();
    // The last frame may have seen an older pointer position, so the target is worked out again
    // for the place of the drop.
    resolve(current);
    // The rows stay where they show the drop until it has happened.
    session = null;
    stop();
    const mine = latest;
    // If drag 5 starts while the drop of drag 4 is still being carried out, 4 no longer equals
    // latest and the marks of drag 5 stay.
    void commit(current).finally(() => mine === latest && clear());
  };

  const runFrames = (current: Session, signal: AbortSignal): void => {
    let before = performance.now();
    const frame = (now: number): void => {
      if (signal.aborted) return;
      const list = getAgentList();
      if (list && current.pointer) {
        // Counts the frames that have passed, at most 4: a pause of 200 ms would be 12, and the
        // list would jump. One step thus scrolls 48 pixels at most.
        const frames = Math.min(4, (now - before) / FRAME_MS);
        list.scrollTop += Math.round(edgeSpeed(current.pointer.y, list.getBoundingClientRect()) * frames);
      }
      before = now;
      // After the scrolling, so that the target fits the new position. It runs for a pointer at
      // rest too, since rows pass beneath it.
      resolve(current);
      requestAnimationFrame(frame);
    };
    requestAnimationFrame(frame);
  };

  const start = (event: DragEvent, source: SidebarDragSource, element: HTMLElement): void => {
    const { dataTransfer } = event;
    if (!dataTransfer) return;
    stop();
    // Stop leaves the marks of a drop that is still being carried out, so they are cleared here as
    // well.
    clear();
    latest += 1;
    if (source.kind === 'section') dataTransfer.setData('text/plain', element.textContent ?? '');
    else carryChat(dataTransfer, source.id);
    dataTransfer.effectAllowed = 'move';
    preview.start({
      bounds: document.body,
      event,
      horizontal: true,
      source: element,
      ...(source.kind !== 'section' && { createPreview: createSidebarChatDragCard, previewSize: DRAG_CARD_SIZE }),
    });
    const current: Session = { source, element, pointer: null, slots: null, target: null };
    session = current;
    listening = new AbortController();
    const { signal } = listening;
    addEventListener('dragover', follow, { signal, capture: true });
    addEventListener('drop', drop, { signal, capture: true });
    addEventListener('dragend', stop, { signal });
    addEventListener('blur', stop, { signal });
    // A row that was drawn anew meanwhile cannot tell the end of its drag.
    addEventListener('pointermove', stop, { signal });
    // Added, removed and hidden elements move the rows, so the slots are dropped here and measured
    // again by the next resolve.
    const changes = new MutationObserver(() => {
      current.slots = null;
    });
    changes.observe(getAgentList()!, { subtree: true, childList: true, attributeFilter: ['hidden'] });
    signal.addEventListener('abort', () => changes.disconnect());
    // The browser gives a drag up when the page changes while it begins.
    requestAnimationFrame(() => {
      // The drag may have ended before this frame came.
      if (signal.aborted) return;
      if (source.kind !== 'section') publishDraggedChat(source.id);
      mark(element, 'dragged');
      runFrames(current, signal);
    });
  };
  onCleanup(stop);

  return {
    /** For the drag start of anything in the list. */
    onDragStart: (event: DragEvent): void => {
      const element = (event.target as Element).closest<HTMLElement>('[draggable="true"]');
      const section = element?.closest<HTMLElement>('[data-section-id]');
      const { chatId, pinnedKey } = element?.dataset ?? {};
      // A chat is asked for before a section, because a row inside a section finds that section
      // too.
      if (!element || isCompact()) event.preventDefault();
      else if (chatId) start(event, { kind: pinnedKey === undefined ? 'chat' : 'pinned', id: chatId }, element);
      else if (section && isMutable()) start(event, { kind: 'section', id: section.dataset.sectionId ?? '' }, element);
      else event.preventDefault();
    },
  };
};
