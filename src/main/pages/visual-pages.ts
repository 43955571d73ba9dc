import { readFile, stat } from 'node:fs/promises';
import { CHAT_VISUAL_RESPONSE_POLICY, chatVisualDocument } from '@tevu/contracts/chat-visual-document';
import { isChatVisualMimeType } from '@tevu/contracts/chat-visuals';
import type { SchemeAnswer, SchemeHandler } from '@tevu/shell/schemes';
import type { StoredFiles } from '../../backend/mailbox/stored-files.ts';
import { NOT_FOUND } from './application-pages.ts';
import type { PreviewPages } from './preview-pages.ts';

export const LARGEST_VISUAL_BYTES = 8_388_608;

/** An agent's page, which runs in an origin of its own and reaches nothing. */
export const chatVisualResponse = (bytes: Uint8Array): SchemeAnswer =>
  bytes.length > LARGEST_VISUAL_BYTES
    ? NOT_FOUND
    : {
        headers: {
          'content-type': 'text/html; charset=utf-8',
          'content-security-policy': CHAT_VISUAL_RESPONSE_POLICY,
          'cache-control': 'no-store',
          'x-content-type-options': 'nosniff',
        },
        body: chatVisualDocument(new TextDecoder().decode(bytes)),
      };

/** Serves the pages that agents made for a chat, and web pages among previewed files. */
export const visualPages = (files: Pick<StoredFiles, 'resolveAttachment'>, previews: PreviewPages): SchemeHandler => {
  const storedPage = async (attachmentId: string): Promise<Uint8Array | null> => {
    const file = files.resolveAttachment(decodeURIComponent(attachmentId));
    if (file === null || !isChatVisualMimeType(file.mimeType)) return null;
    return (await stat(file.path)).size > LARGEST_VISUAL_BYTES ? null : readFile(file.path);
  };
  return async ({ url, method }) => {
    try {
      const [, kind, id = ''] = /^\/(file|preview)\/([^/]+)$/.exec(url.pathname) ?? [];
      if (method !== 'GET' || kind === undefined) return NOT_FOUND;
      const page = kind === 'file' ? await storedPage(id) : previews.get(url.href);
      return page === null ? NOT_FOUND : chatVisualResponse(page);
    } catch {
      return NOT_FOUND;
    }
  };
};
