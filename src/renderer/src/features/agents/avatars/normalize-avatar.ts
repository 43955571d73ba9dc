import { currentText } from '@tevu/ui/text.tsx';
import { isAnimatedWebp } from './animated-webp.ts';
import { type AvatarCrop, INITIAL_CROP, type Size } from './avatar-crop.ts';
import { AvatarFileError, avatarSourceKind, failureText } from './avatar-files.ts';
import type { AvatarRenderReply } from './avatar-worker.ts';
import { type AvatarRenderRequest, type RenderedAvatar, renderAvatarFile } from './render-avatar.ts';

/** A photo that a person has chosen, as the crop dialog shows it. */
export interface AvatarSource extends Size {
  readonly file: File;
  readonly url: string;
  readonly animated: boolean;
}

/** Its message is for the person, in their language. */
export class AvatarFailureMessage extends Error {}
const readable = (failure: unknown): AvatarFailureMessage =>
  new AvatarFailureMessage(currentText().t(failureText(failure instanceof AvatarFileError ? failure.code : 'processFailed')), {
    cause: failure,
  });

const isAnimatedAvatarFile = async (file: File): Promise<boolean> => {
  const { type, kind } = avatarSourceKind(file);
  if (type === 'image/webp') return isAnimatedWebp(new Uint8Array(await file.slice(0, 32).arrayBuffer()));
  if (kind !== 'gif' || typeof ImageDecoder === 'undefined') return false;
  const decoder = new ImageDecoder({ data: await file.arrayBuffer(), type });
  try {
    await decoder.tracks.ready;
    return (decoder.tracks.selectedTrack?.frameCount ?? 0) > 1;
  } catch {
    return false;
  } finally {
    decoder.close();
  }
};

const readAsDataUrl = (file: Blob): Promise<string> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(file);
  });

/** Large enough for the dialog on a sharp screen. */
const SHOWN_PIXELS = 720;

/** A small still of the photo. The whole of a large animation would keep the page busy. */
const drawStill = async (file: File): Promise<Size & { readonly url: string }> => {
  const photo = await createImageBitmap(file);
  const { width, height } = photo;
  const scale = Math.min(1, SHOWN_PIXELS / Math.min(width, height));
  const canvas = new OffscreenCanvas(Math.ceil(width * scale), Math.ceil(height * scale));
  canvas.getContext('2d')?.drawImage(photo, 0, 0, canvas.width, canvas.height);
  photo.close();
  return { width, height, url: await readAsDataUrl(await canvas.convertToBlob({ type: 'image/webp', quality: 0.9 })) };
};

/** What to tell the person. `fallback`: for a failure that says nothing by itself. */
export const avatarFailureText = (failure: unknown, fallback: string): string =>
  failure instanceof AvatarFailureMessage ? failure.message : currentText().errorMessage(failure, fallback);

/** Reads a chosen file for the crop dialog. A failure says why it cannot become a photo. */
export const loadAvatarSource = async (file: File): Promise<AvatarSource> => {
  try {
    // TODO(images): photos of phones in the HEIC format, which the main process can turn into a JPEG.
    if (avatarSourceKind(file).kind === 'heic') throw new AvatarFileError('heicFailed');
    return { file, ...(await drawStill(file)), animated: await isAnimatedAvatarFile(file) };
  } catch (failure) {
    throw readable(failure);
  }
};

/** Null where no worker can run. */
const renderInWorker = (request: AvatarRenderRequest): Promise<AvatarRenderReply | null> =>
  new Promise((resolve) => {
    try {
      const worker = new Worker(new URL('./avatar-worker.ts', import.meta.url), { type: 'module' });
      const end = (reply: AvatarRenderReply | null): void => {
        worker.terminate();
        resolve(reply);
      };
      worker.onmessage = ({ data }: MessageEvent<AvatarRenderReply>) => end(data);
      worker.onerror = () => end(null);
      worker.postMessage(request);
    } catch {
      resolve(null);
    }
  });

/** The picture to store. A failure says why there is none. */
export const normalizeAvatar = async (
  file: File,
  crop: AvatarCrop = INITIAL_CROP,
  options: AvatarRenderRequest['options'] = {},
): Promise<RenderedAvatar> => {
  const request = { file, crop: { ...crop }, options };
  try {
    const reply = await renderInWorker(request);
    if (reply === null) return await renderAvatarFile(request);
    if (!reply.ok) throw new AvatarFileError(reply.code);
    return reply.result;
  } catch (failure) {
    throw readable(failure);
  }
};
