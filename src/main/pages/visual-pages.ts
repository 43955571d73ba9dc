import { readFile, stat } from 'node:fs/promises';
import {
  CHAT_VISUAL_POLICY,
  chatVisualDocument,
  chatVisualHolder,
  chatVisualHolderPolicy,
} from '@tevu/contracts/chat-visual-document';
import { CHAT_VISUAL_FRAME_SANDBOX, isChatVisualMimeType } from '@tevu/contracts/chat-visuals';
import { decodeText } from '@tevu/contracts/text-encoding';
import type { SchemeAnswer, SchemeHandler } from '@tevu/shell/schemes';
import type { StoredFiles } from '../../backend/mailbox/stored-files.ts';
import { NOT_FOUND } from './application-pages.ts';
import { documentHeaders } from './chat-files.ts';
import type { PreviewPages } from './preview-pages.ts';

export const LARGEST_VISUAL_BYTES = 8_388_608;

/** What the page around an agent's page asks for. */
const HELD = '?page';

const sandboxed = (body: string, policy: string): SchemeAnswer => ({
  headers: {
    'content-type': 'text/html; charset=utf-8',
    'content-security-policy': `sandbox ${CHAT_VISUAL_FRAME_SANDBOX}; ${policy}`,
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
  },
  body,
});

/** An agent's page, which runs in an origin of its own and reaches nothing: first the page that holds it, then itself. */
export const chatVisualResponse = ({ href, search }: URL, bytes: Uint8Array): SchemeAnswer => {
  if (bytes.length > LARGEST_VISUAL_BYTES) return NOT_FOUND;
  if (search === HELD) return sandboxed(chatVisualDocument(decodeText(bytes)), CHAT_VISUAL_POLICY);
  const held = href + HELD;
  return search === '' ? sandboxed(chatVisualHolder(held), chatVisualHolderPolicy(held)) : NOT_FOUND;
};

/** Serves the pages that agents made for a chat, and previewed files that need a frame: web pages, and documents of the browser's viewer. */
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
      const preview = kind === 'file' ? null : previews.get(url.origin + url.pathname);
      if (preview !== null && !isChatVisualMimeType(preview.mimeType)) {
        return { headers: { ...documentHeaders(preview.mimeType), 'cache-control': 'no-store' }, body: preview.bytes };
      }
      const page = preview?.bytes ?? (kind === 'file' ? await storedPage(id) : null);
      return page === null ? NOT_FOUND : chatVisualResponse(url, page);
    } catch {
      return NOT_FOUND;
    }
  };
};
