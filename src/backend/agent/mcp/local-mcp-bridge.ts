/**
 * Serves the application's own tools as MCP servers on this computer's loopback interface. A token in the request says which
 * session of an agent program calls, so a tool always acts for the right agent.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { JSONRPCMessageSchema } from '@modelcontextprotocol/sdk/types.js';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { createTevuLogger } from '../../core/logger.ts';
import type { ToolResult } from '../../providers/clients/contract.ts';
import type { BridgedCall, BridgeRegistration, ToolBridge, ToolNamespace } from '../../providers/clients/tool-bridge.ts';

const logger = createTevuLogger('mcp-bridge');

const PATH = '/mcp';
const LONGEST_BODY = 1_000_000;
const CLOSED = 'The local Tevu MCP bridge closed.';
const PROTOCOL_VERSIONS = ['2025-11-25', '2025-06-18', '2025-03-26', '2024-11-05'];
/** Programs give up on a call that says nothing for a minute, while a person may think for hours. */
const FIRST_SIGN_MS = 10_000;
const SIGN_OF_LIFE_MS = 10_000;

interface Route {
  readonly namespace: ToolNamespace;
  readonly call: (call: BridgedCall) => Promise<ToolResult>;
  readonly running: Map<string, AbortController>;
}

class BadRequest extends Error {
  readonly status: number;
  constructor(message: string, status = 400) {
    super(message);
    this.status = status;
  }
}

export class LocalMcpBridge implements ToolBridge {
  readonly #routes = new Map<string, Route>();
  #listening: Promise<Server> | null = null;
  #isClosing = false;

  async register(
    namespaces: readonly ToolNamespace[],
    call: (call: BridgedCall) => Promise<ToolResult>,
  ): Promise<BridgeRegistration> {
    if (this.#isClosing) throw new Error(CLOSED);
    this.#listening ??= this.#listen();
    const server = await this.#listening;
    if (this.#isClosing) throw new Error(CLOSED);
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}${PATH}`;
    const tokens = namespaces.map((namespace) => {
      const token = randomBytes(32).toString('base64url');
      this.#routes.set(token, { namespace, call, running: new Map() });
      return token;
    });
    return {
      servers: namespaces.map(({ name }, index) => ({
        type: 'http',
        name,
        url,
        headers: [{ name: 'Authorization', value: `Bearer ${tokens[index]}` }],
      })),
      close: () => {
        for (const token of tokens) {
          for (const running of this.#routes.get(token)?.running.values() ?? []) running.abort();
          this.#routes.delete(token);
        }
      },
    };
  }

  async close(): Promise<void> {
    this.#isClosing = true;
    for (const { running } of this.#routes.values()) for (const call of running.values()) call.abort();
    this.#routes.clear();
    const server = await this.#listening?.catch(() => null);
    if (!server) return;
    await new Promise<void>((resolve) => {
      server.close(() => resolve());
      server.closeAllConnections();
    });
  }

  #listen(): Promise<Server> {
    const server = createServer((request, response) => {
      this.#answer(request, response).catch((failure: unknown) => {
        const status = failure instanceof BadRequest ? failure.status : 500;
        if (status === 500) logger.error('A request to the tools was not answered.', failure);
        const message = failure instanceof BadRequest ? failure.message : 'Internal error.';
        if (response.headersSent) response.destroy();
        else sendJson(response, status, { jsonrpc: '2.0', id: null, error: { code: -32_600, message } });
      });
    });
    return new Promise((resolve, reject) => {
      server.once('error', (failure) => {
        this.#listening = null;
        reject(failure);
      });
      server.listen(0, '127.0.0.1', () => resolve(server));
    });
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (!isFromHere(request)) throw new BadRequest('This address only serves programs on this computer.', 403);
    if (request.url?.split('?')[0] !== PATH) throw new BadRequest('There is nothing at this address.', 404);
    const route = this.#routeOf(request.headers.authorization);
    if (!route) throw new BadRequest('The token is not valid.', 401);
    if (request.method !== 'POST') {
      response.setHeader('Allow', 'POST');
      throw new BadRequest('Only POST is supported.', 405);
    }
    const body = await readBody(request);
    const messages = Array.isArray(body) ? body : body === undefined ? [] : [body];
    const gone = new AbortController();
    response.once('close', () => gone.abort());
    const answers = Promise.all(messages.map((message) => this.#handle(route, message, gone.signal))).then((all) =>
      all.filter((answer) => answer !== null),
    );
    const mayStream = request.headers.accept?.includes('text/event-stream') === true;
    const early = mayStream ? await within(answers, FIRST_SIGN_MS) : await answers;
    if (early) {
      if (early.length === 0) response.writeHead(202).end();
      else sendJson(response, 200, Array.isArray(body) ? early : early[0]);
      return;
    }
    await stream(response, messages, answers);
  }

  /** Compares with each token of the same length in constant time. */
  #routeOf(authorization = ''): Route | null {
    const given = Buffer.from(authorization.startsWith('Bearer ') ? authorization.slice(7) : '');
    let found: Route | null = null;
    for (const [token, route] of this.#routes) {
      const own = Buffer.from(token);
      if (own.length === given.length && timingSafeEqual(own, given)) found ??= route;
    }
    return found;
  }

  /** Null for a message that takes no answer. */
  async #handle(route: Route, message: DynamicRecord, gone: AbortSignal): Promise<object | null> {
    const { id, method } = message;
    const params = isDynamicRecord(message.params) ? message.params : {};
    if (method === 'notifications/cancelled') route.running.get(JSON.stringify(params.requestId))?.abort();
    if (id === undefined || !isString(method)) return null;
    const answer = (result: object) => ({ jsonrpc: '2.0', id, result });
    switch (method) {
      case 'initialize': {
        const { protocolVersion } = params;
        return answer({
          protocolVersion: PROTOCOL_VERSIONS.find((version) => version === protocolVersion) ?? PROTOCOL_VERSIONS[0],
          capabilities: { tools: {} },
          serverInfo: { name: route.namespace.name, version: '1.0.0' },
        });
      }
      case 'ping':
        return answer({});
      case 'tools/list':
        return answer({ tools: route.namespace.tools });
      case 'tools/call':
        return answer(await this.#call(route, id, params, gone));
      default:
        return { jsonrpc: '2.0', id, error: { code: -32_601, message: `Method not found: ${method}` } };
    }
  }

  async #call(route: Route, id: unknown, params: DynamicRecord, gone: AbortSignal): Promise<object> {
    const { namespace, call, running } = route;
    const key = JSON.stringify(id);
    const own = new AbortController();
    running.set(key, own);
    try {
      const result = await call({
        ...{ namespace: namespace.name, tool: String(params.name), arguments: params.arguments ?? {} },
        callId: `mcp-${randomBytes(12).toString('hex')}`,
        signal: AbortSignal.any([own.signal, gone]),
      });
      return { content: result.contentItems.map(contentOf), isError: !result.success };
    } catch (failure) {
      const text = failure instanceof Error ? failure.message : String(failure);
      return { content: [{ type: 'text', text }], isError: true };
    } finally {
      running.delete(key);
    }
  }
}

const contentOf = (item: ToolResult['contentItems'][number]): object => {
  if (item.type === 'inputText') return { type: 'text', text: item.text };
  const [, mimeType = 'image/png', data = ''] = /^data:([^;,]+);base64,(.*)$/s.exec(item.imageUrl) ?? [];
  return { type: 'image', mimeType, data };
};

/** A web page that had its name point to this computer names itself in one of these headers. */
const isFromHere = ({ headers: { host, origin } }: IncomingMessage): boolean => {
  const isLocal = (name: string) => ['127.0.0.1', 'localhost', '[::1]'].includes(name);
  if (!URL.canParse(`http://${host}`) || !isLocal(new URL(`http://${host}`).hostname)) return false;
  return origin === undefined || (URL.canParse(origin) && isLocal(new URL(origin).hostname));
};

const readBody = async (request: IncomingMessage): Promise<DynamicRecord | DynamicRecord[] | undefined> => {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size > LONGEST_BODY) throw new BadRequest('MCP request body is too large.', 413);
    chunks.push(chunk);
  }
  if (size === 0) return undefined;
  let body: unknown;
  try {
    body = JSON.parse(Buffer.concat(chunks).toString('utf8'));
  } catch {
    throw new BadRequest('Invalid MCP JSON-RPC message.');
  }
  const messages = Array.isArray(body) ? body : [body];
  if (!messages.every((message) => JSONRPCMessageSchema.safeParse(message).success)) {
    throw new BadRequest('Invalid MCP JSON-RPC message.');
  }
  return body as DynamicRecord | DynamicRecord[];
};

const sendJson = (response: ServerResponse, status: number, body: unknown): void => {
  response.writeHead(status, { 'Content-Type': 'application/json' }).end(JSON.stringify(body));
};

const within = async <Value>(work: Promise<Value>, milliseconds: number): Promise<Value | null> => {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<null>((resolve) => {
    timer = setTimeout(() => resolve(null), milliseconds);
  });
  try {
    return await Promise.race([work, late]);
  } finally {
    clearTimeout(timer);
  }
};

/** Answers as a stream of events, with signs of life until the answers are there. */
const stream = async (
  response: ServerResponse,
  messages: readonly DynamicRecord[],
  answers: Promise<object[]>,
): Promise<void> => {
  const send = (message: object) => response.write(`event: message\ndata: ${JSON.stringify(message)}\n\n`);
  const tokens = messages.flatMap(({ params }) => {
    const { _meta: meta } = isDynamicRecord(params) ? params : {};
    return isDynamicRecord(meta) && meta.progressToken !== undefined ? [meta.progressToken] : [];
  });
  response.writeHead(200, { 'Content-Type': 'text/event-stream', 'Cache-Control': 'no-cache' });
  let progress = 0;
  const sign = () => {
    progress += 1;
    response.write(': waiting\n\n');
    for (const progressToken of tokens) {
      send({ jsonrpc: '2.0', method: 'notifications/progress', params: { progressToken, progress } });
    }
  };
  sign();
  const timer = setInterval(sign, SIGN_OF_LIFE_MS);
  try {
    for (const answer of await answers) send(answer);
  } finally {
    clearInterval(timer);
    response.end();
  }
};
