export interface GalleryOptions {
  readonly width: number;
  /** Between pictures and between rows. */
  readonly gap: number;
  /** No full row is higher. */
  readonly rowHeight: number;
  /** The last row takes pictures from the row before it until it holds so many. */
  readonly minPerRow: number;
  /** How high the last row may grow when its pictures do not fill it. */
  readonly maxRowHeight: number;
}

export interface GalleryBox {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

export interface GalleryLayout {
  readonly boxes: readonly GalleryBox[];
  readonly height: number;
}

/** Rows that fill the width, in which every picture keeps its shape. `ratios` are widths divided by heights. */
export const justifiedGalleryLayout = (ratios: readonly number[], options: GalleryOptions): GalleryLayout => {
  const { width, gap, rowHeight, minPerRow, maxRowHeight } = options;
  if (width <= 0 || ratios.length === 0) return { boxes: [], height: 0 };
  const fullHeight = (row: readonly number[]): number =>
    (width - gap * (row.length - 1)) / row.reduce((sum, ratio) => sum + (ratio || 1), 0);

  const rows: number[][] = [];
  let open: number[] = [];
  for (const ratio of ratios) {
    open.push(ratio);
    if (fullHeight(open) > rowHeight) continue;
    rows.push(open);
    open = [];
  }
  const isUnfilled = open.length > 0;
  if (isUnfilled) rows.push(open);
  const [last = [], before = []] = rows.toReversed();
  while (last.length < minPerRow && before.length > minPerRow) last.unshift(before.pop() ?? 1);

  const boxes: GalleryBox[] = [];
  let top = 0;
  for (const row of rows) {
    const isJustified = !(isUnfilled && row === last);
    const height = isJustified ? fullHeight(row) : Math.min(fullHeight(row), maxRowHeight);
    let left = 0;
    row.forEach((ratio, index) => {
      const isLast = isJustified && index === row.length - 1;
      const picture = isLast ? width - left : (ratio || 1) * height;
      boxes.push({ left: Math.round(left), top: Math.round(top), width: Math.round(picture), height: Math.round(height) });
      left += picture + gap;
    });
    top += height + gap;
  }
  return { boxes, height: Math.round(top - gap) };
};
