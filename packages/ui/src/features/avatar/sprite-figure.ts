import { createSeedCache } from './seed-cache.ts';
import { seededRandom } from './seeded-random.ts';

/**
 * The figures of the faces. A figure follows from its seed alone, so every number here, and the order in which random numbers
 * are drawn, is part of a format that never changes.
 */

export const EMPTY = 0;
export const BODY = 1;
export const EYE = 2;
export type Cell = typeof EMPTY | typeof BODY | typeof EYE;
/** Rows from the top, each from the left. */
export type Cells = readonly (readonly Cell[])[];
/** How far the filled cells have to move to stand in the middle, in cells. */
export interface CellOffset {
  readonly x: number;
  readonly y: number;
}

export interface SpriteFigure {
  /** 7 × 7, mirrored about the middle column. */
  readonly cells: Cells;
  /** 5 × 5: the part around the eyes, for small faces. */
  readonly small: Cells;
  readonly eyeRow: number;
  readonly offset: CellOffset;
  readonly smallOffset: CellOffset;
}

const SIZE = 7;
const MIDDLE = 3;
const SMALL_SIZE = 5;
const PIXEL_FILL_MIN = 24;
const PIXEL_FILL_MAX = 32;
const PIXEL_REDRAWS = 8;

const isFilled = (cells: Cells, row: number, column: number): boolean => (cells[row]?.[column] ?? EMPTY) !== EMPTY;
const filledNeighbours = (cells: Cells, row: number, column: number): number =>
  [
    isFilled(cells, row - 1, column),
    isFilled(cells, row + 1, column),
    isFilled(cells, row, column - 1),
    isFilled(cells, row, column + 1),
  ].filter(Boolean).length;

/** One draw: a head with two eyes, limbs of one kind, and chance cells that are likelier near the middle. */
export const drawSprite = (seed: string): { cells: Cells; eyeRow: number } => {
  const random = seededRandom(seed);
  const choice = (options: number): number => Math.floor(options * random());
  const cells = Array.from({ length: SIZE }, () => Array<Cell>(SIZE).fill(EMPTY));
  const set = (row: number, column: number, cell: Cell): void => {
    const line = cells[row];
    if (!line || column < 0 || column >= SIZE) return;
    line[column] = cell;
    line[SIZE - 1 - column] = cell;
  };

  for (let row = 0; row < SIZE; row += 1) {
    for (let column = 0; column <= MIDDLE; column += 1) {
      if (random() < 0.3 * (1 - (0.7 * (MIDDLE - column)) / 4) + 0.03) set(row, column, BODY);
    }
  }

  const eyeRow = 2 + choice(2);
  const eyeColumn = 1 + choice(2);
  for (const row of [eyeRow - 1, eyeRow, eyeRow + 1]) {
    for (const column of [eyeColumn - 1, eyeColumn, eyeColumn + 1]) set(row, column, BODY);
  }
  for (const row of [eyeRow - 1, eyeRow + 1]) {
    for (const column of [2, MIDDLE]) set(row, column, BODY);
  }

  const limbs = (['legs', 'arms', 'antennae'] as const)[choice(3)];
  if (limbs === 'legs') {
    const column = 1 + choice(2);
    for (let row = eyeRow + 2; row < SIZE; row += 1) set(row, column, BODY);
  } else if (limbs === 'arms') {
    for (let column = 0; column < eyeColumn; column += 1) set(eyeRow + 1, column, BODY);
    set(eyeRow + 2, 0, BODY);
  } else {
    for (let row = 0; row <= eyeRow - 2; row += 1) set(row, 2, BODY);
  }
  set(eyeRow, eyeColumn, EYE);

  for (let row = 0; row < SIZE; row += 1) {
    for (let column = 0; column <= MIDDLE; column += 1) {
      if (isFilled(cells, row, column) && filledNeighbours(cells, row, column) === 0) set(row, column, EMPTY);
    }
  }
  return { cells, eyeRow };
};

/** How badly a figure fits: too thin, too full, in pieces, or without a limb. 0 is a good one. */
export const spriteFaults = (cells: Cells): number => {
  let fill = 0;
  let loose = 0;
  let hasLimb = false;
  for (let row = 0; row < SIZE; row += 1) {
    for (let column = 0; column < SIZE; column += 1) {
      if (!isFilled(cells, row, column)) continue;
      const neighbours = filledNeighbours(cells, row, column);
      fill += 1;
      if (neighbours === 0) loose += 1;
      if (neighbours === 1 && [row, column].some((place) => place === 0 || place === SIZE - 1)) hasLimb = true;
    }
  }
  return 2 * Math.max(PIXEL_FILL_MIN - fill, fill - PIXEL_FILL_MAX, 0) + 3 * loose + (hasLimb ? 0 : 4);
};

const fillOf = (cells: Cells): number => cells.flat().filter((cell) => cell !== EMPTY).length;

/** The five rows around the eyes that hold the most of the figure, the upper ones on a tie. */
export const smallSprite = (cells: Cells, eyeRow: number): Cells => {
  const windowAt = (first: number): Cells => cells.slice(first, first + SMALL_SIZE).map((row) => row.slice(1, 1 + SMALL_SIZE));
  let best = windowAt(Math.max(0, eyeRow - 3));
  for (let first = Math.max(0, eyeRow - 3) + 1; first <= Math.min(2, eyeRow - 1); first += 1) {
    const next = windowAt(first);
    if (fillOf(next) > fillOf(best)) best = next;
  }
  return best;
};

export const centreOffset = (cells: Cells): CellOffset => {
  const lines = (isPart: (row: number, column: number) => boolean): number[] =>
    cells.flatMap((_, line) => (cells.some((_other, place) => isPart(line, place)) ? [line] : []));
  const shift = (filled: number[]): number =>
    filled.length === 0 ? 0 : (cells.length - 1) / 2 - (filled[0]! + filled.at(-1)!) / 2;
  return {
    x: shift(lines((column, row) => isFilled(cells, row, column))),
    y: shift(lines((row, column) => isFilled(cells, row, column))),
  };
};

/** The figure of a seed: the first good draw, else the best of nine. */
export const pixelSpriteFigure: (seed: string) => SpriteFigure = createSeedCache((seed) => {
  let best = drawSprite(seed);
  let faults = spriteFaults(best.cells);
  for (let attempt = 1; attempt <= PIXEL_REDRAWS && faults > 0; attempt += 1) {
    const next = drawSprite(`${seed}:${attempt}`);
    const nextFaults = spriteFaults(next.cells);
    if (nextFaults < faults) [best, faults] = [next, nextFaults];
  }
  const small = smallSprite(best.cells, best.eyeRow);
  return { ...best, small, offset: centreOffset(best.cells), smallOffset: centreOffset(small) };
});

/** Equal for two seeds that draw the same figure. */
export const pixelSpriteKey = (seed: string): string => pixelSpriteFigure(seed).cells.flat().join('');
