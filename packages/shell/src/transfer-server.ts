import { randomBytes } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { pipeline } from 'node:stream/promises';
import type { ByteSource } from './byte-source.ts';

/** How long an address waits for its one use. */
const UNUSED_MILLISECONDS = 60_000;

const BEGINNING_BYTES = 4096;

interface Answer {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  readonly source: ByteSource;
}
interface AddressOptions {
  readonly known?: Promise<void> | undefined;
  readonly failed?: (failure: Error) => void;
}
type Use = (request: IncomingMessage, response: ServerResponse) => Promise<void>;

/**
 * Carries large bodies between pages and the main process over loopback, streamed, so that they never pass the DevTools pipe as
 * text. Each address holds a fresh secret, works once and then is gone; anything else that asks gets nothing.
 */
export class TransferServer {
  readonly origin: string;
  readonly #server: Server;
  readonly #uses = new Map<string, { readonly method: string; readonly use: Use; expiry?: NodeJS.Timeout }>();

  private constructor(server: Server) {
    this.#server = server;
    this.origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    server.on('request', (request, response) => void this.#answer(request, response));
  }

  static async start(): Promise<TransferServer> {
    const server = createServer({ requestTimeout: 0 });
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(0, '127.0.0.1', resolve));
    server.unref();
    return new TransferServer(server);
  }

  /** An address from which these bytes can be fetched once. It waits from the moment on at which it is `known`. */
  offer({ status, headers, source }: Answer, known?: Promise<void>): string {
    const answer: Use = async (_request, response) => {
      response.writeHead(status, { ...headers, 'content-length': source.size });
      await pipeline(source.read(0, source.size), response);
    };
    return this.#address('GET', answer, { known });
  }

  /** An address from which a file begins to arrive that never ends. */
  offerEndless(): { readonly address: string; readonly end: () => void } {
    let open: ServerResponse | null = null;
    const address = this.#address('GET', async (_request, response) => {
      open = response;
      response.writeHead(200, { 'content-type': 'application/octet-stream' });
      // the browser looks at the beginning before it takes a file for one
      response.write(Buffer.alloc(BEGINNING_BYTES));
    });
    return { address, end: () => open?.destroy() };
  }

  /** An address that takes this many bytes once from pages of an origin, and the promise of them. */
  accept(size: number, origin: string, known?: Promise<void>): { readonly address: string; readonly bytes: Promise<Uint8Array> } {
    const { promise, resolve, reject } = Promise.withResolvers<Uint8Array>();
    promise.catch(() => {});
    const address = this.#address(
      'POST',
      async (request, response) => {
        const bytes = new Uint8Array(size);
        let length = 0;
        for await (const chunk of request as AsyncIterable<Buffer>) {
          if (length + chunk.length > size) throw new Error('A page sent more bytes than it had announced.');
          bytes.set(chunk, length);
          length += chunk.length;
        }
        if (length < size) throw new Error('A page sent fewer bytes than it had announced.');
        response.writeHead(204, { 'access-control-allow-origin': origin }).end();
        resolve(bytes);
      },
      { known, failed: reject },
    );
    return { address, bytes: promise };
  }

  stop(): void {
    for (const { expiry } of this.#uses.values()) clearTimeout(expiry);
    this.#uses.clear();
    this.#server.close();
    this.#server.closeAllConnections();
  }

  #address(method: string, use: Use, { known = Promise.resolve(), failed = () => {} }: AddressOptions = {}): string {
    const path = `/${randomBytes(24).toString('base64url')}`;
    const expire = () => {
      this.#uses.delete(path);
      failed(new Error('A page never used the address that it had asked for.'));
    };
    this.#uses.set(path, {
      method,
      use: (request, response) =>
        use(request, response).catch((failure: Error) => {
          failed(failure);
          response.destroy();
        }),
    });
    void known.then(() => {
      const entry = this.#uses.get(path);
      if (entry) entry.expiry = setTimeout(expire, UNUSED_MILLISECONDS).unref();
    });
    return `${this.origin}${path}`;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = request.url ?? '';
    const entry = this.#uses.get(path);
    if (!entry || entry.method !== request.method) {
      response.writeHead(404).end();
      return;
    }
    this.#uses.delete(path);
    clearTimeout(entry.expiry);
    await entry.use(request, response);
  }
}
