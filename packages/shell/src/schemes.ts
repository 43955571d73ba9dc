import { buffer } from 'node:stream/consumers';
import { type Body, type ByteSource, byteSource } from './byte-source.ts';
import type { DevToolsSession } from './pipe.ts';
import type { PausedRequest } from './protocol.ts';
import type { TransferServer } from './transfer-server.ts';

type Headers = Readonly<Record<string, string>>;

export interface SchemeRequest {
  readonly url: URL;
  readonly method: string;
  /** By lower-case name. */
  readonly headers: Headers;
  /** What the page wants it for: `Document`, `Image`, `Media`, `Script`, `Fetch` and so on. */
  readonly resourceType: string;
  readonly frameId: string;
  readonly body: Uint8Array | null;
}
export interface SchemeAnswer {
  readonly status?: number;
  readonly headers?: Headers;
  readonly body?: Body;
}
export type SchemeHandler = (request: SchemeRequest) => SchemeAnswer | Promise<SchemeAnswer>;

/** Longer whole answers are streamed over loopback, because an answer through the pipe is one text. */
const LONGEST_PIPED_ANSWER = 1_048_576;
/** A range answer may hold less than was asked for; media asks again for the rest. */
const LONGEST_RANGE = 1_048_576;

const INTERCEPTED = [
  { urlPattern: 'https://*' },
  // Fetches to http addresses pass untouched, or Chromium would send the body of every upload through the pipe.
  ...['Document', 'Stylesheet', 'Image', 'Media', 'Font', 'Script', 'Other'].map((resourceType) => ({
    urlPattern: 'http://*',
    resourceType,
  })),
];

/**
 * Answers every request of every page, frame and worker without a network: own origins by their handlers, whole or by range,
 * loopback addresses by whoever listens there, and the rest of the world by the handler for it, or not at all.
 */
export class Schemes {
  /** Where large bodies travel; the content policy of own pages must allow connections to it. */
  readonly transferOrigin: string;
  readonly #browser: DevToolsSession;
  readonly #transfers: TransferServer;
  readonly #handlers = new Map<string, SchemeHandler>();
  readonly #isRefused: (request: PausedRequest, url: URL) => boolean;
  readonly #log: (message: string, cause: unknown) => void;
  #otherHandler: SchemeHandler | null = null;

  constructor(
    browser: DevToolsSession,
    transfers: TransferServer,
    isRefused: (request: PausedRequest, url: URL) => boolean,
    log: (message: string, cause: unknown) => void,
  ) {
    this.#browser = browser;
    this.#transfers = transfers;
    this.#isRefused = isRefused;
    this.#log = log;
    this.transferOrigin = transfers.origin;
  }

  async start(): Promise<void> {
    this.#browser.on('Fetch.requestPaused', (request) => void this.#settle(request));
    await this.#browser.send('Fetch.enable', { patterns: INTERCEPTED });
  }

  /** Answers all requests to an https origin from now on. */
  handle(origin: string, handler: SchemeHandler): void {
    this.#handlers.set(origin, handler);
  }

  /** Answers requests to https origins without a handler, which fail otherwise. */
  handleOther(handler: SchemeHandler): void {
    this.#otherHandler = handler;
  }

  async #settle(paused: PausedRequest): Promise<void> {
    try {
      await this.#decide(paused);
    } catch (failure) {
      const end = this.#browser.send('Fetch.failRequest', { requestId: paused.requestId, errorReason: 'Failed' });
      // a page that no longer waits for the answer is no failure
      const isWaiting = await end.then(
        () => true,
        () => false,
      );
      if (isWaiting) this.#log(`A page's request to ${new URL(paused.request.url).host} was not answered.`, failure);
    }
  }

  async #decide(paused: PausedRequest): Promise<void> {
    const { requestId } = paused;
    const url = new URL(paused.request.url);
    if (this.#isRefused(paused, url)) {
      // this reason, unlike others, leaves the page that is shown in its place
      await this.#browser.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
      return;
    }
    const handler = this.#handlers.get(url.origin) ?? (isLoopback(url) ? null : this.#otherHandler);
    if (handler) return this.#answer(paused, url, handler);
    if (isLoopback(url)) await this.#browser.send('Fetch.continueRequest', { requestId });
    else await this.#browser.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' });
  }

  async #answer(paused: PausedRequest, url: URL, handler: SchemeHandler): Promise<void> {
    const { request, requestId, resourceType, frameId } = paused;
    const headers = lowerCase(request.headers);
    const body = request.postDataEntries
      ? Buffer.concat(request.postDataEntries.map(({ bytes }) => Buffer.from(bytes ?? '', 'base64')))
      : null;
    const answer = await handler({ url, method: request.method, headers, resourceType, frameId, body });
    const answerHeaders = {
      // the one permission that the browser asks a person for in spite of its flags
      ...(resourceType === 'Document' ? { 'permissions-policy': 'display-capture=()' } : {}),
      ...lowerCase(answer.headers ?? {}),
    };
    const source = byteSource(answer.body ?? '');
    const status = answer.status ?? 200;
    if (status === 200 && request.method === 'GET') await this.#deliver(requestId, answerHeaders, source, headers.range);
    else await this.#fulfill(requestId, status, answerHeaders, source);
  }

  /** Answers with what was asked for of a body: all of it, or a range. */
  async #deliver(requestId: string, headers: Headers, source: ByteSource, wanted: string | undefined): Promise<void> {
    const range = wanted ? readRange(wanted, source.size) : null;
    if (range === 'unsatisfiable') {
      await this.#fulfill(requestId, 416, { ...headers, 'content-range': `bytes */${source.size}` }, byteSource(''));
    } else if (range) {
      const { start, end } = range;
      const part: ByteSource = { size: end - start, read: () => source.read(start, end) };
      await this.#fulfill(requestId, 206, { ...headers, 'content-range': `bytes ${start}-${end - 1}/${source.size}` }, part);
    } else {
      const whole = { ...headers, 'accept-ranges': 'bytes' };
      if (source.size <= LONGEST_PIPED_ANSWER) return this.#fulfill(requestId, 200, whole, source);
      const address = this.#transfers.offer({ status: 200, headers: whole, source });
      await this.#browser.send('Fetch.continueRequest', { requestId, url: address });
    }
  }

  async #fulfill(requestId: string, status: number, headers: Headers, source: ByteSource): Promise<void> {
    const bytes = await buffer(source.read(0, source.size));
    await this.#browser.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: bytes.toString('base64'),
    });
  }
}

const lowerCase = (headers: Headers): Record<string, string> =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));

export const isLoopback = ({ hostname }: URL): boolean =>
  ['127.0.0.1', 'localhost', '[::1]'].includes(hostname) || hostname.endsWith('.localhost');

/** The one range that is asked for, shortened to what one answer carries; null when all of it is meant. */
export const readRange = (header: string, size: number): { start: number; end: number } | 'unsatisfiable' | null => {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header.trim()) ?? [];
  if (first === undefined || last === undefined || (first === '' && last === '')) return null;
  const start = first === '' ? Math.max(size - Number(last), 0) : Number(first);
  const end = first === '' || last === '' ? size : Math.min(Number(last) + 1, size);
  if (start >= end) return 'unsatisfiable';
  return { start, end: Math.min(end, start + LONGEST_RANGE) };
};
