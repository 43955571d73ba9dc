import { BODY, type CellOffset, type Cells, EYE } from './sprite-figure.ts';

/** What the eyes do, by the part of a cell that they take. */
export type Eyes = 'open' | 'wide' | 'half' | 'shut' | 'crossed';

export interface SpriteCell {
  readonly row: number;
  readonly column: number;
}

/** The outlines of one figure in a box of 48 × 48 units, as the data of SVG paths. */
export interface SpriteShapes {
  /** Moves the figure into the middle of its disc. */
  readonly transform: string;
  readonly cell: number;
  readonly body: string;
  /** The tips that light up while the agent thinks. */
  readonly tips: string;
  readonly eyes: (eyes: Eyes) => string;
}

/** With these sizes, cells take whole pixels in faces of 28 and 56 px, and small ones in faces of 16 and 24 px. */
const LARGE_CELL = 36 / 7;
const SMALL_CELL = 6;
/** Without it some edges fall on the middle of a pixel, and rounding decides which cells get broad. */
const OFF_THE_MIDDLE = 0.1;

/** Parts of a cell: left, top, width and height, in thirds. */
const EYE_PARTS: Readonly<Record<Eyes, readonly (readonly [number, number, number, number])[]>> = {
  open: [[0, 0, 3, 3]],
  wide: [[0, -1, 3, 4]],
  half: [[0, 1, 3, 2]],
  shut: [[0, 1, 3, 1]],
  crossed: [
    [0, 0, 1, 1],
    [2, 0, 1, 1],
    [1, 1, 1, 1],
    [0, 2, 1, 1],
    [2, 2, 1, 1],
  ],
};

const rounded = (value: number): number => Math.round(value * 1000) / 1000;

export const spriteShapes = (cells: Cells, offset: CellOffset, tip: SpriteCell | null = null): SpriteShapes => {
  const cell = cells.length === 7 ? LARGE_CELL : SMALL_CELL;
  const origin = 24 - (cells.length * cell) / 2;
  const box = (x: number, y: number, width = 1, height = 1): string =>
    `M${rounded(origin + x * cell)} ${rounded(origin + y * cell)}h${rounded(width * cell)}v${rounded(height * cell)}h${rounded(-width * cell)}z`;
  const places = cells.flatMap((line, row) => line.map((kind, column) => ({ kind, row, column })));
  const isTip = ({ row, column }: SpriteCell): boolean =>
    row === tip?.row && (column === tip.column || column === cells.length - 1 - tip.column);
  const eyes = places.filter(({ kind }) => kind === EYE);
  return {
    transform: `translate(${rounded(offset.x * cell + OFF_THE_MIDDLE)} ${rounded(offset.y * cell + OFF_THE_MIDDLE)})`,
    cell,
    body: places
      .filter((place) => place.kind >= BODY && !isTip(place))
      .map(({ row, column }) => box(column, row))
      .join(''),
    tips: places
      .filter(isTip)
      .map(({ row, column }) => box(column, row))
      .join(''),
    eyes: (state) =>
      eyes
        .flatMap(({ row, column }) =>
          EYE_PARTS[state].map(([x, y, width, height]) => box(column + x / 3, row + y / 3, width / 3, height / 3)),
        )
        .join(''),
  };
};
