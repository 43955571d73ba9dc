/** The door through which the person who runs a server administers it: a socket that nobody but its own user and root can open. */
import { chmod, lstat, rm } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { dirname } from 'node:path';
import { errorMessage } from '@tevu/contracts/user-errors';
import { isMissingFileError } from '../../backend/core/atomic-files.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';

const logger = createTevuLogger('server-control');
const LARGEST_BODY = 16 * 1024;

/** Keys with their values, one a line. */
export type ControlLines = Readonly<Record<string, string | number | null>>;
export type ControlRoutes = Readonly<Record<string, (fields: URLSearchParams) => ControlLines | Promise<ControlLines>>>;

export class ControlRefusal extends Error {
  override readonly name = 'ControlRefusal';
  readonly status: number;
  readonly code: string;
  constructor(status: number, code: string, message = '') {
    super(message);
    this.status = status;
    this.code = code;
  }
}

const readForm = async (request: IncomingMessage): Promise<URLSearchParams> => {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > LARGEST_BODY) throw new ControlRefusal(413, 'too_large');
    chunks.push(chunk);
  }
  return new URLSearchParams(Buffer.concat(chunks).toString('utf8'));
};

const write = (response: ServerResponse, status: number, lines: ControlLines): void => {
  const text = Object.entries(lines).map(([key, value]) => `${key}=${String(value ?? '').replaceAll(/\s+/g, ' ')}\n`);
  response.writeHead(status, {
    'content-type': 'text/plain; charset=utf-8',
    'cache-control': 'no-store',
    ...(status === 413 && { connection: 'close' }),
  });
  response.end(text.join(''));
};

/** Only its own user may reach the folder, or anybody could put another socket in its place. */
const makeRoom = async (path: string): Promise<void> => {
  const folder = await lstat(dirname(path));
  const isPrivate = folder.isDirectory() && folder.uid === process.getuid?.() && (folder.mode & 0o077) === 0;
  if (!isPrivate) throw new Error('The server runtime directory must be a private directory of the service user.');
  try {
    const found = await lstat(path);
    if (!found.isSocket()) throw new Error('The control socket path holds another file.');
    await rm(path);
  } catch (failure) {
    if (!isMissingFileError(failure)) throw failure;
  }
};

export class ControlSocket {
  readonly #path: string;
  readonly #routes: ControlRoutes;
  #server: Server | null = null;

  /** Each route by its method and path, such as "GET /v1/status". */
  constructor(path: string, routes: ControlRoutes) {
    this.#path = path;
    this.#routes = routes;
  }

  async start(): Promise<void> {
    await makeRoom(this.#path);
    const server = createServer((request, response) => void this.#answer(request, response));
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(this.#path, resolve));
    this.#server = server;
    await chmod(this.#path, 0o600);
  }

  async stop(): Promise<void> {
    const server = this.#server;
    this.#server = null;
    if (server === null) return;
    const closed = new Promise<void>((resolve) => server.close(() => resolve()));
    server.closeAllConnections();
    await closed;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const route = this.#routes[`${request.method} ${new URL(request.url ?? '/', 'http://server').pathname}`];
      const fields = await readForm(request);
      if (route === undefined) throw new ControlRefusal(404, 'not_found');
      write(response, 200, await route(fields));
    } catch (failure) {
      if (response.destroyed) return;
      if (failure instanceof ControlRefusal) {
        write(response, failure.status, { code: failure.code, ...(failure.message && { message: failure.message }) });
        return;
      }
      logger.warn('A server control request failed.', failure);
      write(response, 400, { code: 'failed', message: errorMessage(failure, '') });
    }
  }
}
