import { extname, join, normalize, sep } from 'node:path';
import { fileBody } from '@tevu/shell/byte-source';
import type { SchemeAnswer, SchemeHandler } from '@tevu/shell/schemes';

const CONTENT_TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
};

/** The same answer whatever the cause: a page learns nothing of the disk. */
export const NOT_FOUND: SchemeAnswer = { status: 404, body: 'Not found' };

/** Serves the folder of the built pages, and nothing beside it. */
export const applicationPages =
  (folder: string, policy: string): SchemeHandler =>
  async ({ url }) => {
    try {
      const path = normalize(join(folder, decodeURIComponent(url.pathname === '/' ? '/index.html' : url.pathname)));
      if (!path.startsWith(folder + sep)) return NOT_FOUND;
      return {
        headers: {
          'content-type': CONTENT_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream',
          'content-security-policy': policy,
          'cache-control': 'no-store',
          'x-content-type-options': 'nosniff',
        },
        body: await fileBody(path),
      };
    } catch {
      return NOT_FOUND;
    }
  };
