import { AVATAR_IMAGE_LIMITS } from '@tevu/contracts/input-limits';
import { expect, test } from 'vitest';
import { isAnimatedWebp } from './animated-webp.ts';
import { clampAvatarCrop, INITIAL_CROP, zoomedCrop } from './avatar-crop.ts';
import { loadAvatarSource, normalizeAvatar } from './normalize-avatar.ts';
import { renderAvatarFile } from './render-avatar.ts';

/** A picture with a red left and a blue right half. */
const photo = async (width: number, height: number, type = 'image/png'): Promise<File> => {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = '#f00';
  context.fillRect(0, 0, width / 2, height);
  context.fillStyle = '#00f';
  context.fillRect(width / 2, 0, width / 2, height);
  return new File([await canvas.convertToBlob({ type })], 'photo', { type });
};
const colourAt = async (image: { bytes: Uint8Array<ArrayBuffer> }, x: number, y: number): Promise<string> => {
  const bitmap = await createImageBitmap(new Blob([image.bytes]));
  const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
  context.drawImage(bitmap, 0, 0);
  const [red = 0, , blue = 0] = context.getImageData(x * bitmap.width, y * bitmap.height, 1, 1).data;
  return red > blue ? 'red' : 'blue';
};

test('the stored picture shows what the circle showed', async () => {
  const file = await photo(800, 400);
  const { image, still } = await normalizeAvatar(file);
  expect([image.mimeType, still]).toEqual(['image/webp', null]);
  expect([await colourAt(image, 0.1, 0.5), await colourAt(image, 0.9, 0.5)]).toEqual(['red', 'blue']);
  const moved = await normalizeAvatar(file, { ...INITIAL_CROP, x: 0.5 });
  expect(await colourAt(moved.image, 0.9, 0.5)).toBe('red');
  // A quarter turn to the left brings the right side up.
  const turned = await normalizeAvatar(file, { ...INITIAL_CROP, turns: 1 });
  expect([await colourAt(turned.image, 0.5, 0.1), await colourAt(turned.image, 0.5, 0.9)]).toEqual(['blue', 'red']);
});

/** Two frames of one colour each, black and white, in the smallest GIF that moves. */
const gif = (): File => {
  const head = [0x47, 0x49, 0x46, 0x38, 0x39, 0x61, 2, 0, 2, 0, 0x80, 0, 0, 0, 0, 0, 255, 255, 255];
  const frame = (data: number[]) => [0x21, 0xf9, 4, 0, 10, 0, 0, 0, 0x2c, 0, 0, 0, 0, 2, 0, 2, 0, 0, 2, data.length, ...data, 0];
  const bytes = new Uint8Array([...head, ...frame([0x84, 0x51]), ...frame([0x8c, 0x53]), 0x3b]);
  return new File([bytes], 'moving.gif');
};

test('an animation stays one, with a still for lists', async () => {
  const file = gif();
  expect(await loadAvatarSource(file)).toMatchObject({ width: 2, height: 2, animated: true });
  const { image, still } = await normalizeAvatar(file);
  expect(image.bytes.length).toBeLessThanOrEqual(AVATAR_IMAGE_LIMITS.storedBytes);
  expect([isAnimatedWebp(image.bytes), isAnimatedWebp(still!.bytes)]).toEqual([true, false]);
  const decoder = new ImageDecoder({ data: image.bytes, type: 'image/webp' });
  await decoder.tracks.ready;
  expect(decoder.tracks.selectedTrack?.frameCount).toBe(2);
  expect((await decoder.decode({ frameIndex: 1 })).image.duration).toBe(100_000);
});

test.each([
  [new File(['words'], 'notes.txt'), 'Choose a JPEG, PNG, WebP or HEIC photo.'],
  [new File(['words'], 'photo.png'), 'The photo could not be used.'],
  [new File([new Uint8Array(AVATAR_IMAGE_LIMITS.sourceBytes + 1)], 'photo.png'), 'This photo is too large.'],
])('says why $name cannot be a photo', async (file, text) => {
  await expect(loadAvatarSource(file)).rejects.toThrow(text);
  await expect(renderAvatarFile({ file, crop: INITIAL_CROP, options: {} })).rejects.toThrow();
});

test('the circle never shows an empty edge, and what is under the pointer stays there', () => {
  const size = { width: 800, height: 400 };
  expect(clampAvatarCrop({ zoom: 9, x: 5, y: -5, turns: 1 }, size)).toEqual({ zoom: 3, x: 1, y: -2.5, turns: 1 });
  expect(clampAvatarCrop({ ...INITIAL_CROP, x: 0.2, y: 0.2 }, { width: 9, height: 9 })).toEqual(INITIAL_CROP);
  const zoomed = zoomedCrop(INITIAL_CROP, 2, { x: 0.25, y: 0 }, size);
  expect(zoomed).toEqual({ zoom: 2, x: -0.25, y: 0, turns: 0 });
});
