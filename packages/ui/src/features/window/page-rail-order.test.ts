import { expect, it } from 'vitest';
import { edgeSpeed } from '../../row-drag.ts';
import { moveRailItem, orderRailItems, railDragStep } from './page-rail-order.ts';

it.each([
  ['abc', '', 'abc'],
  ['abc', 'ba', 'bac'],
  ['ac', 'ba', 'ac'],
  ['abc', 'bab', 'bac'],
  ['abcd', 'da', 'dabc'],
  ['abc', 'c', 'abc'],
])('draws the icons %s, saved as "%s", in the order %s', (shown, saved, expected) => {
  const items = [...shown].map((id) => ({ id }));
  const order = orderRailItems(items, [...saved]);
  expect(order.map(({ id }) => id).join('')).toBe(expected);
});

it.each([
  ['b', 'd', [0, 0, -1, -1, 0]],
  ['d', 'b', [0, 1, 1, 0, 0]],
  ['b', 'b', [0, 0, 0, 0, 0]],
  ['b', 'x', [0, 0, 0, 0, 0]],
  ['b', null, [0, 0, 0, 0, 0]],
])('makes room for %s over %s', (source, target, steps) => {
  const ids = [...'abcde'];
  expect(ids.map((id) => railDragStep(ids, source, target, id))).toEqual(steps);
});

it('moves an icon within the list only', () => {
  expect(moveRailItem(['a', 'b', 'c'], 0, 2)).toEqual(['b', 'c', 'a']);
  expect(moveRailItem(['a', 'b', 'c'], 0, -1)).toEqual(['a', 'b', 'c']);
  expect(moveRailItem(['a', 'b', 'c'], 2, 3)).toEqual(['a', 'b', 'c']);
});

it.each([
  [10, -6],
  [1, -8],
  [35, -2],
  [150, 0],
  [290, 6],
  [340, 8],
])('scrolls a list of 300 px with the pointer at %i px by %i px', (pointer, speed) => {
  expect(edgeSpeed(pointer, { top: 0, bottom: 300 })).toBe(speed);
});
