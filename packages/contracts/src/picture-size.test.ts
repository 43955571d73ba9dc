import sharp from 'sharp';
import { expect, test } from 'vitest';
import { isDrawable, pictureSize } from './picture-size.ts';

test.each(['png', 'jpeg', 'gif', 'webp', 'avif'] as const)('the size of a picture in %s stands in its bytes', async (format) => {
  const size = { width: 321, height: 123 };
  const drawn = sharp({ create: { ...size, channels: 3, background: '#a1b2c3' } }).withMetadata();
  expect(pictureSize(await drawn.toFormat(format).toBuffer())).toEqual(size);
  expect(pictureSize(await drawn.toFormat(format, { lossless: true }).toBuffer())).toEqual(size);
});

test('a small file can be a picture that nobody can draw, and other bytes are none', async () => {
  const bytes = await sharp({ create: { width: 1, height: 1, channels: 3, background: 'white' } })
    .png()
    .toBuffer();
  expect(isDrawable(pictureSize(bytes))).toBe(true);
  bytes.writeUInt32BE(20_000, 16);
  bytes.writeUInt32BE(20_000, 20);
  expect(isDrawable(pictureSize(bytes))).toBe(false);
  for (const other of ['', 'BM', 'RIFF', '<svg/>']) expect(pictureSize(new TextEncoder().encode(other))).toBeNull();
});
