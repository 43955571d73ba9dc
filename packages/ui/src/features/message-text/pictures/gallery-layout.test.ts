import { expect, test } from 'vitest';
import { justifiedGalleryLayout } from './gallery-layout.ts';

const box = (left: number, top: number, width: number, height: number) => ({ left, top, width, height });

test.each([
  {
    name: 'the last row takes a picture from the row before it',
    ratios: [1, 1, 1, 1, 1, 1, 1],
    options: { width: 400, gap: 0, rowHeight: 150, minPerRow: 2, maxRowHeight: 200 },
    boxes: [
      box(0, 0, 133, 133),
      box(133, 0, 133, 133),
      box(267, 0, 133, 133),
      box(0, 133, 200, 200),
      box(200, 133, 200, 200),
      box(0, 333, 200, 200),
      box(200, 333, 200, 200),
    ],
    height: 533,
  },
  {
    name: 'every picture keeps its shape, and full rows end flush',
    ratios: [1.5, 1, 0.75, 2],
    options: { width: 600, gap: 8, rowHeight: 200, minPerRow: 2, maxRowHeight: 240 },
    boxes: [box(0, 0, 355, 237), box(363, 0, 237, 237), box(0, 245, 161, 215), box(169, 245, 431, 215)],
    height: 460,
  },
  {
    name: 'a single picture does not grow without end',
    ratios: [1],
    options: { width: 300, gap: 8, rowHeight: 200, minPerRow: 2, maxRowHeight: 240 },
    boxes: [box(0, 0, 240, 240)],
    height: 240,
  },
])('$name', ({ ratios, options, boxes, height }) => {
  expect(justifiedGalleryLayout(ratios, options)).toEqual({ boxes, height });
});
