import { expect, test } from 'vitest';
import { composerPickerPlace } from './composer-picker-place.ts';

const chip = { left: 540, right: 640, top: 800 };

test.each([
  ['above the messages that wait', { left: 500, right: 1200, top: 600 }, { x: 540, y: 600 }],
  ['over them when they leave no room', { left: 500, right: 1200, top: 100 }, { x: 540, y: 320 }],
  ['inside a narrow column', { left: 500, right: 860, top: 600 }, { x: 516, y: 600 }],
  ['from the left edge of one that is narrower than the panel', { left: 500, right: 800, top: 600 }, { x: 500, y: 600 }],
])('the panel of the composer’s model stands %s', (_where, composer, place) => {
  expect(composerPickerPlace(chip, composer, { ...composer, top: 760 }, 1400)).toEqual(place);
});

test('the panel of the composer’s model never covers the field', () => {
  const composer = { left: 500, right: 1200, top: 100 };
  expect(composerPickerPlace(chip, composer, { ...composer, top: 200 }, 1400).y).toBe(200);
});
