/*
 * Checks the plain rules behind the row of dots: which spaces get a dot, what the rest report
 * together, and which key presses lead to a neighbour. The cases are pure input and output, with
 * no rendering.
 */
import { expect, it } from 'vitest';
import { dotWindow, hiddenTone, type SpaceItem, spaceShortcut } from './space-dots.ts';

// In the first case 10 spaces exceed 6 places, so 4 dots remain; centring on 9 would start at 7,
// but the last possible start is 10 - 4 = 6.
it.each([
  [
    { total: 10, active: 9, places: 6 },
    { start: 6, count: 4, hidden: 6 },
  ],
  [
    { total: 10, active: 0, places: 6 },
    { start: 0, count: 4, hidden: 6 },
  ],
  [
    { total: 10, active: 5, places: 6 },
    { start: 3, count: 4, hidden: 6 },
  ],
  [
    { total: 5, active: 2, places: 2 },
    { start: 2, count: 1, hidden: 4 },
  ],
  [
    { total: 3, active: 0, places: 3 },
    { start: 0, count: 3, hidden: 0 },
  ],
  [
    { total: 0, active: -1, places: 3 },
    { start: 0, count: 0, hidden: 0 },
  ],
])('keeps the shown space among the dots: %o', ({ total, active, places }, shown) => {
  expect(dotWindow(total, active, places)).toEqual(shown);
});

it('tells the strongest news of the spaces without a dot', () => {
  const space = (id: string, unread: number, needsYou = false): SpaceItem => ({ id, name: id, revision: 0, unread, needsYou });
  const spaces = [space('a', 2), space('b', 1), space('c', 4, true), space('d', 3)];
  // Dots cover a and b, so c and d count: 4 + 3 = 7, and c sets the tone.
  expect(hiddenTone(spaces, { start: 0, count: 2, hidden: 2 }, 'a')).toEqual({ tone: 'needs-you', unread: 7 });
  // Here a and d have no dot, but d is the current space and is left out, which leaves the 2 of a.
  expect(hiddenTone(spaces, { start: 1, count: 2, hidden: 2 }, 'd')).toEqual({ tone: 'unread', unread: 2 });
});

it.each([
  [{ code: 'PageDown', ctrlKey: true }, false, 'next'],
  [{ code: 'PageDown', ctrlKey: true, shiftKey: true }, false, null],
  [{ code: 'PageUp', ctrlKey: true, repeat: true }, false, null],
  [{ code: 'BracketRight', key: '*', metaKey: true, shiftKey: true }, true, 'next'],
  [{ code: 'BracketLeft', metaKey: true }, true, null],
])('reads %o as a way to another space', (event, mac, direction) => {
  // Flags that a case omits are undefined and count as not held.
  expect(spaceShortcut(event as KeyboardEvent, mac)).toBe(direction);
});
