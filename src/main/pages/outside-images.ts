import type { SchemeHandler } from '@tevu/shell/schemes';
import { NOT_FOUND } from './application-pages.ts';

const PATIENCE_MS = 30_000;
const MOST_REDIRECTS = 5;
const LARGEST_BYTES = 33_554_432;

/**
 * Pages may show pictures from any secure address, but reach no network themselves. The picture comes without the person's
 * cookies; anything that is no picture stays outside.
 */
export const outsideImages: SchemeHandler = async ({ url, method, resourceType }) => {
  if (resourceType !== 'Image' || method !== 'GET') return NOT_FOUND;
  const answer = await fetchSecurely(url);
  const type = answer?.headers.get('content-type') ?? '';
  if (!answer?.ok || !answer.body || !type.startsWith('image/')) {
    await answer?.body?.cancel();
    return NOT_FOUND;
  }
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of answer.body) {
    size += chunk.length;
    if (size > LARGEST_BYTES) return NOT_FOUND;
    chunks.push(chunk);
  }
  return {
    headers: { 'content-type': type, 'cache-control': 'max-age=3600', 'x-content-type-options': 'nosniff' },
    body: Buffer.concat(chunks),
  };
};

/** A redirect must not lead to a plain address, such as a service of this computer. */
const fetchSecurely = async (address: URL): Promise<Response | null> => {
  const signal = AbortSignal.timeout(PATIENCE_MS);
  let url = address;
  for (let redirects = 0; redirects <= MOST_REDIRECTS && url.protocol === 'https:'; redirects += 1) {
    const answer = await fetch(url, { signal, redirect: 'manual', headers: { accept: 'image/*' } });
    const next = answer.headers.get('location');
    if (answer.status < 300 || answer.status > 399 || next === null) return answer;
    await answer.body?.cancel();
    url = new URL(next, url);
  }
  return null;
};
