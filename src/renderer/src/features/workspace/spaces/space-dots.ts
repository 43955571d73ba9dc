/** How the spaces of a server are told in a row of dots, and the keys that lead from one to the next. */

export interface SpaceItem {
  readonly id: string;
  readonly name: string;
  readonly revision: number;
  /** Chats with something new. Nothing is told of the space that the window shows. */
  readonly unread: number;
  readonly needsYou: boolean;
}

export type SpaceTone = 'needs-you' | 'unread' | null;
export const spaceTone = ({ needsYou, unread }: SpaceItem): SpaceTone => {
  if (needsYou) return 'needs-you';
  return unread > 0 ? 'unread' : null;
};

/** Read by the place of the key: on some keyboards a bracket writes another sign. */
export const spaceShortcut = (event: KeyboardEvent, mac: boolean): 'previous' | 'next' | null => {
  const { altKey, code, ctrlKey, isComposing, metaKey, repeat, shiftKey } = event;
  const held = mac ? metaKey && shiftKey && !ctrlKey : ctrlKey && !metaKey && !shiftKey;
  if (!held || altKey || isComposing || repeat) return null;
  const [previous, next] = mac ? ['BracketLeft', 'BracketRight'] : ['PageUp', 'PageDown'];
  if (code === previous) return 'previous';
  return code === next ? 'next' : null;
};

export interface DotWindow {
  readonly start: number;
  readonly count: number;
  /** Spaces without a dot. */
  readonly hidden: number;
}

/** The dots that have room, around the shown space. What stands for the others takes two places. */
export const dotWindow = (total: number, active: number, places: number): DotWindow => {
  if (total <= places) return { start: 0, count: total, hidden: 0 };
  const count = places >= 3 ? places - 2 : 1;
  const current = Math.min(Math.max(active, 0), total - 1);
  const start = Math.min(Math.max(current - Math.floor(count / 2), 0), total - count);
  return { start, count, hidden: total - count };
};

/** What the spaces without a dot have to tell together. */
export const hiddenTone = (
  spaces: readonly SpaceItem[],
  { start, count }: DotWindow,
  currentId: string | null,
): { readonly tone: SpaceTone; readonly unread: number } => {
  const hidden = spaces.filter(({ id }, index) => id !== currentId && (index < start || index >= start + count));
  const tones = hidden.map(spaceTone);
  return {
    tone: tones.find((tone) => tone === 'needs-you') ?? tones.find((tone) => tone !== null) ?? null,
    unread: hidden.reduce((sum, { unread }) => sum + unread, 0),
  };
};
