export interface Size {
  readonly width: number;
  readonly height: number;
}
export interface Bounds extends Size {
  readonly x: number;
  readonly y: number;
}

const overlap = (a: Bounds, b: Bounds): number => {
  const width = Math.min(a.x + a.width, b.x + b.width) - Math.max(a.x, b.x);
  const height = Math.min(a.y + a.height, b.y + b.height) - Math.max(a.y, b.y);
  return width > 0 && height > 0 ? width * height : 0;
};

const within = (value: number, low: number, high: number): number => Math.round(Math.max(low, Math.min(value, high)));

/**
 * The bounds moved and shrunk onto the work area that they cover most, or centred on the first when they cover none: the
 * browser refuses a window that lies mostly outside of every screen.
 */
export const fitBounds = (wanted: Size & Partial<Bounds>, workAreas: readonly Bounds[]): Bounds => {
  const { x = Number.NaN, y = Number.NaN } = wanted;
  const placed = { x, y, width: wanted.width, height: wanted.height };
  const covered = workAreas.map((area) => overlap(placed, area));
  const best = Math.max(0, ...covered);
  const area = workAreas[best > 0 ? covered.indexOf(best) : 0];
  if (!area) return { x: 0, y: 0, width: wanted.width, height: wanted.height };
  const width = Math.min(wanted.width, area.width);
  const height = Math.min(wanted.height, area.height);
  const left = best > 0 ? x : area.x + (area.width - width) / 2;
  const top = best > 0 ? y : area.y + (area.height - height) / 2;
  return {
    x: within(left, area.x, area.x + area.width - width),
    y: within(top, area.y, area.y + area.height - height),
    width,
    height,
  };
};
