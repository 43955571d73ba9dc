import { encode } from 'uqr';

export interface QrMark {
  readonly width: number;
  readonly height: number;
}

/** The clear modules around every code, on each side. */
const quietZone = 2;

/** How many modules a mark covers: as many left and right of it, so that it stands in the middle. */
const holeSize = (pixels: number, moduleSize: number, modules: number): number => {
  if (pixels <= 0) return 0;
  const covered = Math.ceil(pixels / moduleSize);
  return Math.min(modules, covered + ((modules - covered) % 2));
};

/**
 * A text as a QR code, in one SVG document of `size` pixels. The code leaves its middle free for a mark that the caller
 * lays over it, and then carries enough repetition to be read without. Fails when the text is too long for a code.
 */
export const qrSvg = (value: string, size: number, mark?: QrMark): string => {
  const { data, size: modules } = encode(value, { ecc: mark ? 'H' : 'M', border: 0 });
  const side = modules + quietZone * 2;
  const width = holeSize(mark?.width ?? 0, size / side, modules);
  const height = holeSize(mark?.height ?? 0, size / side, modules);
  const left = (modules - width) / 2;
  const top = (modules - height) / 2;
  let path = '';
  for (const [row, line] of data.entries()) {
    for (const [column, dark] of line.entries()) {
      const free = row >= top && row < top + height && column >= left && column < left + width;
      if (dark && !free) path += `M${column + quietZone} ${row + quietZone}h1v1h-1z`;
    }
  }
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${side} ${side}" width="${size}" height="${size}" ` +
    `shape-rendering="crispEdges"><rect width="${side}" height="${side}" fill="#ffffff"/><path d="${path}" fill="#000000"/></svg>`
  );
};
