/** The rows that are drawn, and the room that the others take. */
export interface RowStretch {
  readonly first: number;
  /** The row after the last one. */
  readonly end: number;
  readonly above: number;
  readonly below: number;
}

export interface View {
  /** How much of the rows lies below the view. */
  readonly below: number;
  readonly height: number;
}

/** Where a stretch begins and ends, with the heights of the others. */
export const stretchOf = (first: number, end: number, heights: readonly number[]): RowStretch => {
  const heightOf = (from: number, to: number): number => {
    let sum = 0;
    for (let index = from; index < to; index += 1) sum += heights[index]!;
    return sum;
  };
  return { first, end, above: heightOf(0, first), below: heightOf(end, heights.length) };
};

/** The rows that reach into the view, or lie at most `beyond` away from it. */
export const rowsInView = (heights: readonly number[], view: View, beyond: number): RowStretch => {
  let end = heights.length;
  let reached = 0;
  while (end > 1 && reached + heights[end - 1]! < view.below - beyond) {
    end -= 1;
    reached += heights[end]!;
  }
  let first = end;
  while (first > 0 && reached < view.below + view.height + beyond) {
    first -= 1;
    reached += heights[first]!;
  }
  return stretchOf(first, end, heights);
};
