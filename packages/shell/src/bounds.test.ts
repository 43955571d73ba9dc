import { expect, test } from 'vitest';
import { fitBounds } from './bounds.ts';

const left = { x: 0, y: 30, width: 1000, height: 770 };
const right = { x: 1000, y: 0, width: 1600, height: 900 };

test.each([
  ['stays where it is', { x: 100, y: 100, width: 500, height: 400 }, { x: 100, y: 100, width: 500, height: 400 }],
  [
    'moves wholly onto the screen that it covers most',
    { x: 900, y: -50, width: 500, height: 400 },
    { x: 1000, y: 0, width: 500, height: 400 },
  ],
  ['shrinks to its screen', { x: 10, y: 10, width: 3000, height: 3000 }, { x: 1000, y: 0, width: 1600, height: 900 }],
  [
    'returns from a screen that is gone',
    { x: -2000, y: 0, width: 500, height: 400 },
    { x: 250, y: 215, width: 500, height: 400 },
  ],
  ['is centred without a place', { width: 501, height: 400 }, { x: 250, y: 215, width: 501, height: 400 }],
])('a window %s', (_name, wanted, fitted) => {
  expect(fitBounds(wanted, [left, right])).toEqual(fitted);
});

test('a window opens also when no screen is known', () => {
  expect(fitBounds({ x: 5, y: 5, width: 500, height: 400 }, [])).toEqual({ x: 0, y: 0, width: 500, height: 400 });
});
