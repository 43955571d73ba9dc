import { buffer } from 'node:stream/consumers';
import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import { isDrawable, pictureSize } from '@tevu/contracts/picture-size';
import { type ByteSource, fileBody } from '@tevu/shell/byte-source';
import type { SchemeHandler } from '@tevu/shell/schemes';
import type { StoredFiles } from '../../backend/mailbox/stored-files.ts';
import { NOT_FOUND } from './application-pages.ts';

/** Shown as a document, a file runs nothing, loads nothing and belongs to no origin. */
const DOCUMENT_POLICY = "sandbox; default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:";
/** The browser's own viewers need to run, and what they show cannot. */
const isPlainMedia = (type: string): boolean =>
  type === 'application/pdf' || (/^(?:image|audio|video)\//.test(type) && type !== 'image/svg+xml');

export const documentHeaders = (mimeType: string): Readonly<Record<string, string>> => ({
  'content-type': mimeType.startsWith('text/') ? `${mimeType}; charset=utf-8` : mimeType,
  'x-content-type-options': 'nosniff',
  'access-control-allow-origin': schemeOrigin('app'),
  ...(!isPlainMedia(mimeType) && { 'content-security-policy': DOCUMENT_POLICY }),
});

/** The size stands in front, behind at most a preview and a colour profile. */
const HEAD_BYTES = 1_048_576;

/** A picture that would take all the memory of the computer. */
const isTooLarge = async ({ size, read }: ByteSource): Promise<boolean> => {
  const found = pictureSize(await buffer(read(0, Math.min(size, HEAD_BYTES))));
  return found !== null && !isDrawable(found);
};

/** Serves the files of chats by their ids. */
export const chatFiles =
  (files: Pick<StoredFiles, 'resolveAttachment'>): SchemeHandler =>
  async ({ url, method, resourceType }) => {
    try {
      const file = method === 'GET' ? files.resolveAttachment(decodeURIComponent(url.pathname.slice(1))) : null;
      if (file === null) return NOT_FOUND;
      const body = await fileBody(file.path);
      if (resourceType === 'Image' && (await isTooLarge(body))) return NOT_FOUND;
      return { headers: { ...documentHeaders(file.mimeType), 'cache-control': 'private, max-age=3600' }, body };
    } catch {
      return NOT_FOUND;
    }
  };
