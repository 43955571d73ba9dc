/** Makes the stored picture out of a photo and its crop. It runs in a worker, and in the page where there is none. */
import { AVATAR_IMAGE_LIMITS } from '@tevu/contracts/input-limits';
import { type AnimationFrame, animatedWebp, frameData, isAnimatedWebp } from './animated-webp.ts';
import { type AvatarCrop, cropSquare, type Size, turnedSize } from './avatar-crop.ts';
import { AvatarFileError, avatarSourceKind } from './avatar-files.ts';

export interface AvatarImage {
  readonly mimeType: 'image/jpeg' | 'image/webp';
  readonly bytes: Uint8Array<ArrayBuffer>;
}
export interface RenderedAvatar {
  readonly image: AvatarImage;
  /** The first frame of an animation, for lists. */
  readonly still: AvatarImage | null;
}
export interface AvatarRenderRequest {
  readonly file: File;
  readonly crop: AvatarCrop;
  readonly options: { readonly thumbnail?: boolean };
}

/** Largest first: the first that fits is taken. */
const OUTPUTS = [
  { size: AVATAR_IMAGE_LIMITS.outputPixels, quality: 0.86 },
  { size: 384, quality: 0.8 },
  { size: 256, quality: 0.75 },
  { size: 192, quality: 0.7 },
  { size: 128, quality: 0.6 },
] as const;
const THUMBNAIL = { size: 96, quality: 0.8 } as const;
const STILL = { bytes: 128 * 1024, sizes: [256, 192, 128, 96], qualities: [0.8, 0.7, 0.6, 0.5] } as const;

type Picture = CanvasImageSource & Partial<Size>;

const renderFrame = async (
  picture: Picture,
  photo: Size,
  crop: AvatarCrop,
  { size, quality, type = 'image/webp' }: { size: number; quality: number; type?: AvatarImage['mimeType'] },
): Promise<AvatarImage> => {
  const context = typeof OffscreenCanvas === 'undefined' ? null : new OffscreenCanvas(size, size).getContext('2d');
  if (!context) throw new AvatarFileError('unavailable');
  const square = cropSquare(crop, photo);
  const turned = turnedSize(photo, crop.turns);
  context.imageSmoothingQuality = 'high';
  context.translate(size / 2, size / 2);
  context.scale(size / square.side, size / square.side);
  context.translate(turned.width / 2 - square.x, turned.height / 2 - square.y);
  context.rotate((-crop.turns * Math.PI) / 2);
  context.drawImage(picture, -photo.width / 2, -photo.height / 2, photo.width, photo.height);
  const blob = await context.canvas.convertToBlob({ type, quality });
  return { mimeType: type, bytes: new Uint8Array(await blob.arrayBuffer()) };
};

const listStill = async (picture: Picture, photo: Size, crop: AvatarCrop): Promise<AvatarImage> => {
  for (const size of STILL.sizes) {
    for (const quality of STILL.qualities) {
      const still = await renderFrame(picture, photo, crop, { size, quality });
      if (still.bytes.length <= STILL.bytes) return still;
    }
  }
  throw new AvatarFileError('tooLarge');
};

type Output = (typeof OUTPUTS)[number];

/** Null when it does not fit at this size. */
const renderAnimated = async (
  data: ArrayBuffer,
  type: string,
  crop: AvatarCrop,
  output: Output,
): Promise<RenderedAvatar | null> => {
  const decoder = new ImageDecoder({ data, type });
  try {
    await decoder.tracks.ready;
    const count = decoder.tracks.selectedTrack?.frameCount ?? 0;
    if (count < 1) throw new AvatarFileError('processFailed');
    const frames: AnimationFrame[] = [];
    let still: AvatarImage | null = null;
    let total = 0;
    for (let frameIndex = 0; frameIndex < count; frameIndex += 1) {
      const { image: frame } = await decoder.decode({ frameIndex });
      try {
        const photo = { width: frame.displayWidth, height: frame.displayHeight };
        const picture = await renderFrame(frame, photo, crop, output);
        if (count === 1) return { image: picture, still: null };
        still ??= await listStill(frame, photo, crop);
        const chunks = frameData(picture.bytes);
        total += chunks.reduce((sum, chunk) => sum + chunk.length, 0);
        if (total > AVATAR_IMAGE_LIMITS.storedBytes) return null;
        frames.push({ data: chunks, milliseconds: Math.round((frame.duration ?? 0) / 1000) });
      } finally {
        frame.close();
      }
    }
    const animation = await animatedWebp(frames, output.size).arrayBuffer();
    return { image: { mimeType: 'image/webp', bytes: new Uint8Array(animation) }, still };
  } finally {
    decoder.close();
  }
};

export const renderAvatarFile = async ({ file, crop, options }: AvatarRenderRequest): Promise<RenderedAvatar> => {
  const { type, kind } = avatarSourceKind(file);
  const decodeStill = (): Promise<ImageBitmap> =>
    createImageBitmap(file).catch(() => {
      throw new AvatarFileError('processFailed');
    });
  const data = await file.arrayBuffer();
  const isAnimated =
    options.thumbnail !== true &&
    typeof ImageDecoder !== 'undefined' &&
    (kind === 'gif' || (type === 'image/webp' && isAnimatedWebp(new Uint8Array(data))));
  const bitmap = isAnimated ? null : await decodeStill();
  try {
    if (bitmap && options.thumbnail) {
      return { image: await renderFrame(bitmap, bitmap, crop, { ...THUMBNAIL, type: 'image/jpeg' }), still: null };
    }
    for (const output of OUTPUTS) {
      const rendered = bitmap
        ? { image: await renderFrame(bitmap, bitmap, crop, output), still: null }
        : await renderAnimated(data, type, crop, output);
      if (rendered && rendered.image.bytes.length <= AVATAR_IMAGE_LIMITS.storedBytes) return rendered;
    }
    throw new AvatarFileError('tooLarge');
  } finally {
    bitmap?.close();
  }
};
