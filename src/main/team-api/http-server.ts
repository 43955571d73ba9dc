/**
 * The team API over HTTP. It listens on this computer alone: members of other computers come through a tunnel that ends here. So any
 * page in any browser of this computer can reach it too, and is turned away first.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { requestCapabilityLimit } from '@tevu/contracts/team-protocol/capabilities';
import { encodeTeamError, type TeamErrorBody } from '@tevu/contracts/team-protocol/errors';
import { TEAM_HEADERS } from '@tevu/contracts/team-protocol/headers';
import { NARROW_CAPABILITIES, type TeamProtocolSupport } from '@tevu/contracts/team-protocol/support';
import { isTeamProtocolVersion, TEAM_PROTOCOL_RANGE, type TeamProtocolVersion } from '@tevu/contracts/team-protocol/versions';
import { sourceText } from '@tevu/i18n/source-text';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { httpErrorOf } from './failures.ts';
import { HttpError } from './http-error.ts';
import { isSentFile, type SentFile } from './sent-file.ts';
import type { TeamApi } from './team-api.ts';

const logger = createTevuLogger('team-api');

export const JSON_LIMIT = 2 * 2 ** 20;
const HOST_NAMES: readonly string[] = ['127.0.0.1', '[::1]', 'localhost'];

export interface TeamServerOptions {
  readonly api: Pick<TeamApi, 'answer' | 'capabilities'>;
  readonly appVersion: string;
  /** What becomes of a request to speak over a socket. */
  readonly upgrade: (request: IncomingMessage, socket: Duplex, head: Buffer) => void;
  readonly patience?: Patience;
}
/** In milliseconds. */
interface Patience {
  /** For a whole JSON body. A file may take as long as it likes while it moves. */
  readonly json: number;
  /** For a member who sends or takes nothing. */
  readonly silence: number;
}
const PATIENCE: Patience = { json: 30_000, silence: 30_000 };

const headerOf = (request: IncomingMessage, name: string): string | undefined => {
  const value = request.headers[name.toLowerCase()];
  return Array.isArray(value) ? value[0] : value;
};

/** Members are programs, never web pages. A page whose own name leads here sends no origin with a GET, but its name. */
export const assertNoWebPage = (request: IncomingMessage): void => {
  const name = request.headers.host?.replace(/:\d+$/, '').toLowerCase() ?? '';
  if (request.headers.origin !== undefined || !HOST_NAMES.includes(name)) {
    throw new HttpError(403, 'Web pages cannot use the team API.');
  }
};

const readJson = async ({ headers }: IncomingMessage, body: AsyncIterable<Buffer>): Promise<unknown> => {
  const tooLarge = new HttpError(413, sourceText('error.team.requestTooLarge'));
  if (Number(headers['content-length'] ?? 0) > JSON_LIMIT) throw tooLarge;
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of body) {
    size += chunk.length;
    if (size > JSON_LIMIT) throw tooLarge;
    chunks.push(chunk);
  }
  try {
    return size === 0 ? {} : JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(Buffer.concat(chunks)));
  } catch {
    throw new HttpError(400, 'A valid JSON object is required.');
  }
};

const within = async <Value>(ms: number, reading: Promise<Value>): Promise<Value> => {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(new HttpError(408, sourceText('error.team.requestFailed'))), ms);
  });
  try {
    return await Promise.race([reading, late]);
  } finally {
    clearTimeout(timer);
  }
};

export class TeamHttpServer {
  readonly #options: TeamServerOptions;
  readonly #patience: Patience;
  /** Connections on which it is this host's turn: an agent may think for minutes, and a file wait for its turn. */
  readonly #awaitingHost = new WeakSet<Duplex>();
  #server: Server | null = null;

  constructor(options: TeamServerOptions) {
    this.#options = options;
    this.#patience = options.patience ?? PATIENCE;
  }

  get port(): number | null {
    return (this.#server?.address() as AddressInfo | null)?.port ?? null;
  }

  /** Null: any free port. */
  async start(port: number | null): Promise<number> {
    const server = createServer({ requestTimeout: 0, headersTimeout: 10_000, maxHeaderSize: 32 * 1024 }, (request, response) => {
      this.#answer(request, response).catch((failure) => {
        logger.warn('An answer to a team member was not sent.', failure);
        response.destroy();
      });
    });
    // Counts from the last byte that moved, either way.
    server.setTimeout(this.#patience.silence, (socket) => {
      if (!this.#awaitingHost.has(socket)) socket.destroy();
    });
    server.on('upgrade', this.#options.upgrade);
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen({ host: '127.0.0.1', port: port ?? 0 }, resolve);
    });
    this.#server = server;
    return this.port!;
  }

  async stop(): Promise<void> {
    const server = this.#server;
    this.#server = null;
    if (server === null) return;
    const closed = new Promise<void>((resolve) => server.close(() => resolve()));
    server.closeAllConnections();
    await closed;
  }

  /** What the host says of itself. */
  support(limit: number): TeamProtocolSupport {
    const { api, appVersion } = this.#options;
    const platform = process.platform === 'win32' ? 'windows' : process.platform === 'darwin' ? 'darwin' : 'linux';
    return { appVersion, protocol: TEAM_PROTOCOL_RANGE, capabilities: [...api.capabilities].slice(0, limit), platform };
  }

  /** While the member sends a body, it is their turn. */
  async *#bodyOf(request: IncomingMessage): AsyncGenerator<Buffer> {
    this.#awaitingHost.delete(request.socket);
    // A reader that stops early still owes the member an answer.
    yield* request.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>;
    this.#awaitingHost.add(request.socket);
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    response.setHeader('Cache-Control', 'no-store');
    this.#awaitingHost.add(request.socket);
    try {
      assertNoWebPage(request);
      const peer = this.#peerOf(request);
      const url = new URL(request.url ?? '/', 'http://host');
      const answer = await this.#options.api.answer({
        ...peer,
        method: request.method ?? 'GET',
        path: url.pathname,
        query: url.searchParams,
        token: /^Bearer (\S+)$/i.exec(request.headers.authorization ?? '')?.[1] ?? null,
        source: request.socket.remoteAddress ?? 'local',
        body: () => within(this.#patience.json, readJson(request, this.#bodyOf(request))),
        upload: () => ({
          chunks: this.#bodyOf(request),
          mimeType: request.headers['content-type'] ?? 'application/octet-stream',
          size: /^\d+$/.test(request.headers['content-length'] ?? '') ? Number(request.headers['content-length']) : null,
        }),
      });
      this.#awaitingHost.delete(request.socket);
      if (isSentFile(answer.value)) await sendFile(response, answer.value);
      else sendJson(response, answer.status, answer.value);
    } catch (failure) {
      this.#refuse(request, response, failure);
    }
  }

  #refuse(request: IncomingMessage, response: ServerResponse, failure: unknown): void {
    this.#awaitingHost.delete(request.socket);
    // The member is gone.
    if (response.destroyed) return;
    if (response.headersSent) throw failure;
    const { status, message, code, details } = httpErrorOf(failure);
    const isAboutVersions = code !== undefined && code !== 'project_scope_update_required';
    const body: TeamErrorBody = {
      ...details,
      error: message,
      ...(code && { code }),
      ...(isAboutVersions && { host: this.support(NARROW_CAPABILITIES) }),
    };
    // What is left of the body would be read as the next request.
    if (!request.complete) response.setHeader('Connection', 'close');
    sendJson(response, status, encodeTeamError(body));
  }

  #peerOf(request: IncomingMessage): { readonly version: TeamProtocolVersion; readonly capabilities: ReadonlySet<string> } {
    const [protocol, appVersion] = [headerOf(request, TEAM_HEADERS.protocol), headerOf(request, TEAM_HEADERS.appVersion)];
    if (!protocol || !appVersion) {
      throw new HttpError(426, sourceText('error.team.clientUpdateRequired'), { code: 'client_update_required' });
    }
    const version = Number(protocol);
    const malformed = new HttpError(400, 'Invalid Team API protocol headers.', { code: 'protocol_error' });
    if (!Number.isInteger(version) || version < 1 || version > 65_535 || appVersion.length > 64) throw malformed;
    if (!isTeamProtocolVersion(version)) {
      const details = { client: { appVersion, protocol: version } };
      throw new HttpError(426, sourceText('error.team.hostUpdateRequired'), { code: 'host_update_required', details });
    }
    const named = headerOf(request, TEAM_HEADERS.capabilities)?.split(',') ?? [];
    const capabilities = new Set(named.map((name) => name.trim()).filter(Boolean));
    if (named.length > requestCapabilityLimit(version, capabilities)) throw malformed;
    return { version, capabilities };
  }
}

const sendJson = (response: ServerResponse, status: number, value: unknown): void => {
  response.statusCode = value === undefined ? 204 : status;
  if (value === undefined) {
    response.end();
    return;
  }
  response.setHeader('Content-Type', 'application/json; charset=utf-8');
  response.end(`${JSON.stringify(value)}\n`);
};

/** Opened before the answer begins, so that a file that is gone is still an error. */
const sendFile = async (response: ServerResponse, sent: SentFile): Promise<void> => {
  const { file, name, mimeType } = await sent.open();
  try {
    const { size } = await file.stat();
    response.writeHead(200, {
      'Content-Type': mimeType,
      'Content-Length': size,
      'Content-Disposition': `attachment; filename*=UTF-8''${encodeURIComponent(name.toWellFormed())}`,
      'X-Content-Type-Options': 'nosniff',
    });
    if (size === 0) {
      response.end();
      return;
    }
    const bytes = file.createReadStream({ end: size - 1, autoClose: false });
    await pipeline(bytes, response, { end: false });
    // Its length was promised, and a file that shrank meanwhile must not look whole.
    if (bytes.bytesRead < size) response.destroy();
    else response.end();
  } catch (failure) {
    // Whoever ends a download early may do that.
    if ((failure as NodeJS.ErrnoException).code !== 'ERR_STREAM_PREMATURE_CLOSE') throw failure;
  } finally {
    await file.close();
  }
};
