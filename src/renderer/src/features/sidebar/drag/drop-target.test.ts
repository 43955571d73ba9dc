/*
 * Checks where a drop lands in one small made-up list, and how far rows move to make room.
 * Everything is plain numbers measured from the beginning of the list, so no page is needed. The
 * targets are worked out while the table is built, and each case then compares one with what is
 * expected.
 */
import { expect, it } from 'vitest';
import { type DragWorld, reorderOffsets, type SidebarDropTarget, sidebarDropTargetAt } from './drop-target.ts';

/** Two sections: a long one with four chats, and a short one with one. Rows are 40 high, and so are the heads. */
const rows = (sectionId: string, ids: readonly string[], top: number) =>
  ids.map((id, index) => ({ id, sectionId, top: top + index * 40, bottom: top + (index + 1) * 40 }));
/**
 * Chats a to d fill 40 to 200 below the head of their section, and e fills 240 to 280. The pinned
 * area lies above the view, at negative heights, and is reached all the same because it is looked
 * at first. The source is missing here, as each case brings its own.
 */
const world: Omit<DragWorld, 'source'> = {
  view: { top: 0, bottom: 320, left: 0, right: 200 },
  pinned: { top: -80, bottom: 0, left: 0, right: 200 },
  pins: [
    { id: 'p', top: -80, bottom: 0, left: 0, right: 80 },
    { id: 'q', top: -80, bottom: 0, left: 80, right: 160 },
  ],
  sections: [
    { id: 'long', top: 0, bottom: 200 },
    { id: 'short', top: 200, bottom: 280 },
    { id: 'empty', top: 280, bottom: 320 },
  ],
  chats: [...rows('long', ['a', 'b', 'c', 'd'], 40), ...rows('short', ['e'], 240)],
};
/**
 * The x of 100 is the middle of the list, so a case need give no more than a height unless the
 * side matters.
 */
const at = (kind: 'chat' | 'pinned' | 'section', id: string, y: number, x = 100) =>
  sidebarDropTargetAt({ ...world, source: { kind, id } }, { x, y });
const beside = (chatId: string, placement: 'before' | 'after', sectionId: string): SidebarDropTarget => ({
  kind: 'chat',
  target: { chatId, placement, sectionId },
});
const order = (sectionId: string, placement: 'before' | 'after'): SidebarDropTarget => ({
  kind: 'section-order',
  target: { sectionId, placement },
});

// Many heights lie right at a border. Row c begins at 120, so 122 is just inside it, and a comes
// from above and lands after it. The middle of e is 260, so 259 is before and 260 after. The
// middle of the long section is 100, which parts 99 from 100 in the same way.
it.each<[what: string, target: SidebarDropTarget | null, expected: SidebarDropTarget | null]>([
  ['a chat passes a lower one as soon as it enters its row', at('chat', 'a', 122), beside('c', 'after', 'long')],
  ['and a higher one too', at('chat', 'c', 78), beside('a', 'before', 'long')],
  ['at its own row it stays', at('chat', 'b', 100), null],
  ['above the first row it comes first', at('chat', 'c', 10), beside('a', 'before', 'long')],
  ['where it is first already it stays', at('chat', 'a', 10), null],
  [
    'the row under the pointer counts, not the section whose middle is nearer',
    at('chat', 'a', 195),
    beside('d', 'after', 'long'),
  ],
  ['elsewhere it comes before a row in whose upper half it is', at('chat', 'a', 259), beside('e', 'before', 'short')],
  ['and behind it otherwise', at('chat', 'a', 260), beside('e', 'after', 'short')],
  ['the head of another section stands for its end', at('chat', 'a', 210), { kind: 'section', sectionId: 'short' }],
  ['an empty section takes it', at('chat', 'a', 300), { kind: 'section', sectionId: 'empty' }],
  ['below everything there is no place', at('chat', 'a', 330), null],
  ['beside the list neither', at('chat', 'a', 100, 300), null],
  ['among the pinned chats it is pinned', at('chat', 'a', -40), { kind: 'pinned', chatId: null }],
  ['a pinned chat takes the place of the nearest one', at('pinned', 'p', -40, 130), { kind: 'pinned', chatId: 'q' }],
  ['and leaves the pinned ones for a row', at('pinned', 'p', 45), beside('a', 'before', 'long')],
  ['a section goes before another one', at('section', 'empty', 99), order('long', 'before')],
  ['or behind it from its middle on', at('section', 'empty', 100), order('long', 'after')],
  ['over itself it stays', at('section', 'long', 100), null],
  ['and it cannot be pinned', at('section', 'long', -40), null],
])('%s', (_what, target, expected) => {
  expect(target).toEqual(expected);
});

it('opens a gap where the chat would land', () => {
  const slots = rows('long', ['a', 'b', 'c', 'd'], 0);
  const offsets = reorderOffsets(slots, ['b', 'c', 'a', 'd']);
  // The rows stand at 0, 40, 80 and 120. In the new order b takes 0 and c takes 40, so both move
  // by -40, while d stays and has no entry. The offset of a is left out, since the engine does not
  // shift the dragged row.
  expect([...offsets].filter(([id]) => id !== 'a')).toEqual([
    ['b', { x: 0, y: -40 }],
    ['c', { x: 0, y: -40 }],
  ]);
});
