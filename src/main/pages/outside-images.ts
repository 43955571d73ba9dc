import { lookup } from 'node:dns';
import type { IncomingMessage } from 'node:http';
import { get } from 'node:https';
import { isIP, type LookupFunction } from 'node:net';
import type { SchemeHandler } from '@tevu/shell/schemes';
import ipaddr from 'ipaddr.js';
import { NOT_FOUND } from './application-pages.ts';

const PATIENCE_MS = 30_000;
const MOST_REDIRECTS = 5;
const LARGEST_BYTES = 33_554_432;

/**
 * Pages may show pictures from any secure address of the internet, but reach no network themselves. The picture comes without the
 * person's cookies; anything that is no picture stays outside.
 */
export const outsideImages: SchemeHandler = async ({ url, method, resourceType }) => {
  if (resourceType !== 'Image' || method !== 'GET') return NOT_FOUND;
  const answer = await fetchSecurely(url).catch(() => null);
  const type = answer?.headers['content-type'] ?? '';
  if (answer?.statusCode !== 200 || !type.startsWith('image/')) {
    answer?.destroy();
    return NOT_FOUND;
  }
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of answer as AsyncIterable<Uint8Array>) {
    size += chunk.length;
    if (size > LARGEST_BYTES) return NOT_FOUND;
    chunks.push(chunk);
  }
  return {
    headers: { 'content-type': type, 'cache-control': 'max-age=3600', 'x-content-type-options': 'nosniff' },
    body: Buffer.concat(chunks),
  };
};

/** Not this computer, nor a device beside it. */
const isPublic = (address: string): boolean => ipaddr.isValid(address) && ipaddr.process(address).range() === 'unicast';

/** Looks at the very addresses to which the connection goes: a name can have another one a moment later. */
const publicLookup: LookupFunction = (host, options, callback) => {
  lookup(host, { ...options, all: true }, (failure, addresses) => {
    const open = failure ? [] : addresses.filter(({ address }) => isPublic(address));
    const [first] = open;
    if (!first) callback(failure ?? new Error('The address is private.'), '', 0);
    else if (options.all) callback(null, open);
    else callback(null, first.address, first.family);
  });
};

const request = (url: URL, signal: AbortSignal): Promise<IncomingMessage> =>
  new Promise((resolve, reject) => {
    const headers = { accept: 'image/*', 'accept-encoding': 'identity' };
    get(url, { signal, headers, lookup: publicLookup }, resolve).on('error', reject);
  });

/** A redirect must not lead to a plain address, such as a service of this computer. */
const fetchSecurely = async (address: URL): Promise<IncomingMessage | null> => {
  const signal = AbortSignal.timeout(PATIENCE_MS);
  let url = address;
  for (let redirects = 0; redirects <= MOST_REDIRECTS && url.protocol === 'https:'; redirects += 1) {
    const host = url.hostname.replace(/^\[|\]$/g, '');
    // An address that is written out is looked up nowhere.
    if (isIP(host) !== 0 && !isPublic(host)) return null;
    const answer = await request(url, signal);
    const { statusCode = 0, headers } = answer;
    if (statusCode < 300 || statusCode > 399 || headers.location === undefined) return answer;
    answer.destroy();
    url = new URL(headers.location, url);
  }
  return null;
};
