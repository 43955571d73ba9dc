/** Writes an animated WebP out of still ones. A browser only encodes stills. */

const HEADER = 8;
const KEPT = new Set(['ALPH', 'VP8 ', 'VP8L']);
const padded = (size: number): number => size + (size % 2);
const codeAt = (bytes: Uint8Array, offset: number): string => String.fromCharCode(...bytes.subarray(offset, offset + 4));

/** The chunks of a still WebP that hold its picture. */
export const frameData = (webp: Uint8Array): Uint8Array[] => {
  const view = new DataView(webp.buffer, webp.byteOffset, webp.byteLength);
  const chunks: Uint8Array[] = [];
  for (let offset = 12; offset + HEADER <= webp.length; ) {
    const end = offset + HEADER + padded(view.getUint32(offset + 4, true));
    if (KEPT.has(codeAt(webp, offset))) chunks.push(webp.subarray(offset, end));
    offset = end;
  }
  return chunks;
};

/** An extended WebP whose flags name an animation. */
export const isAnimatedWebp = (bytes: Uint8Array): boolean =>
  bytes.length > 20 &&
  codeAt(bytes, 0) === 'RIFF' &&
  codeAt(bytes, 8) === 'WEBP' &&
  codeAt(bytes, 12) === 'VP8X' &&
  (bytes[20]! & 0x02) !== 0;

export interface AnimationFrame {
  readonly data: readonly Uint8Array[];
  readonly milliseconds: number;
}

const little = (value: number, length: number): number[] =>
  Array.from({ length }, (_, index) => Math.floor(value / 256 ** index) % 256);
const letters = (text: string): number[] => [...text].map((letter) => letter.charCodeAt(0));

/** Every frame covers the whole square and replaces the one before. It plays for ever. */
export const animatedWebp = (frames: readonly AnimationFrame[], size: number): Blob => {
  const side = little(size - 1, 3);
  const chunks: BlobPart[] = [
    new Uint8Array([...letters('VP8X'), ...little(10, 4), 0x12, 0, 0, 0, ...side, ...side]),
    new Uint8Array([...letters('ANIM'), ...little(6, 4), 0, 0, 0, 0, 0, 0]),
  ];
  let length = 4 + 18 + 14;
  for (const { data, milliseconds } of frames) {
    const payload = 16 + data.reduce((sum, chunk) => sum + chunk.length, 0);
    const head = [...letters('ANMF'), ...little(payload, 4), ...little(0, 6), ...side, ...side, ...little(milliseconds, 3), 0x02];
    chunks.push(new Uint8Array(head), ...(data as readonly BlobPart[]));
    length += HEADER + payload;
  }
  return new Blob([new Uint8Array([...letters('RIFF'), ...little(length, 4), ...letters('WEBP')]), ...chunks], {
    type: 'image/webp',
  });
};
