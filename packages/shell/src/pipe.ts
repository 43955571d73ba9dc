import type { Readable, Writable } from 'node:stream';
import type { Commands, Events } from './protocol.ts';
import { Subscription } from './subscription.ts';

type CommandArguments<Method extends keyof Commands> = Commands[Method]['parameters'] extends undefined
  ? []
  : [parameters: Commands[Method]['parameters']];

interface PendingCall {
  readonly method: string;
  readonly session: DevToolsSession;
  readonly resolve: (result: never) => void;
  readonly reject: (failure: Error) => void;
}

/** The browser, or what was being called in it, went away before it answered. */
export class TargetGoneError extends Error {
  constructor(method: string) {
    super(`The browser ended ${method} without an answer.`);
    this.name = 'TargetGoneError';
  }
}

/** One conversation with the browser or with one of its pages. Calls to a page that goes away are rejected, never left open. */
export class DevToolsSession {
  readonly id: string | undefined;
  readonly #pipe: DevToolsPipe;
  readonly #events: { [Name in keyof Events]?: Subscription<Events[Name]> } = {};
  readonly #detached = new Subscription<void>();
  readonly onDetached = this.#detached.subscribe;

  constructor(pipe: DevToolsPipe, id: string | undefined) {
    this.#pipe = pipe;
    this.id = id;
  }

  send<Method extends keyof Commands>(
    method: Method,
    ...[parameters]: CommandArguments<Method>
  ): Promise<Commands[Method]['result']> {
    return this.#pipe.call(this, method, parameters);
  }

  on<Name extends keyof Events>(name: Name, listener: (event: Events[Name]) => void): () => void {
    const events: { [Each in Name]?: Subscription<Events[Each]> } = this.#events;
    events[name] ??= new Subscription<Events[Name]>();
    return events[name].subscribe(listener);
  }

  /** Another conversation with the same browser. */
  sibling(id: string): DevToolsSession {
    return this.#pipe.session(id);
  }

  /** For the pipe: an event of this session arrived. */
  receive<Name extends keyof Events>(name: Name, event: Events[Name]): void {
    const events: { [Each in Name]?: Subscription<Events[Each]> } = this.#events;
    events[name]?.tell(event);
  }

  /** For the pipe: no further event or answer will come. */
  end(): void {
    this.#detached.tell();
  }
}

/**
 * The DevTools protocol over two file descriptors: JSON messages, each ended by a zero byte. No port is open, so no other
 * program can take part. When the browser ends, every open call is rejected at once.
 */
export class DevToolsPipe {
  readonly browser = new DevToolsSession(this, undefined);
  readonly #output: Writable;
  readonly #sessions = new Map<string, DevToolsSession>();
  readonly #calls = new Map<number, PendingCall>();
  #lastCall = 0;
  #unfinished: Buffer[] = [];
  #closed = false;

  constructor(output: Writable, input: Readable) {
    this.#output = output;
    const close = () => this.#close();
    input.on('data', (chunk: Buffer) => this.#read(chunk));
    input.on('close', close).on('error', close);
    output.on('error', close);
  }

  get closed(): boolean {
    return this.#closed;
  }

  session(id: string): DevToolsSession {
    let session = this.#sessions.get(id);
    if (!session) {
      session = new DevToolsSession(this, id);
      this.#sessions.set(id, session);
    }
    return session;
  }

  call(session: DevToolsSession, method: string, parameters: unknown): Promise<never> {
    if (this.#closed || (session.id !== undefined && this.#sessions.get(session.id) !== session)) {
      return Promise.reject(new TargetGoneError(method));
    }
    const id = ++this.#lastCall;
    return new Promise((resolve, reject) => {
      this.#calls.set(id, { method, session, resolve, reject });
      this.#output.write(`${JSON.stringify({ id, method, params: parameters, sessionId: session.id })}\0`);
    });
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#unfinished.push(chunk.subarray(start, end));
      const whole = this.#unfinished.length === 1 ? this.#unfinished[0]! : Buffer.concat(this.#unfinished);
      this.#unfinished = [];
      start = end + 1;
      this.#receive(JSON.parse(whole.toString()));
    }
    if (start < chunk.length) this.#unfinished.push(chunk.subarray(start));
  }

  #receive(message: {
    id?: number;
    result?: never;
    error?: { message: string; data?: string };
    sessionId?: string;
    method?: keyof Events;
    params: never;
  }): void {
    if (message.id !== undefined) {
      const call = this.#calls.get(message.id);
      this.#calls.delete(message.id);
      if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message} ${message.error.data ?? ''}`.trim()));
      else call?.resolve(message.result!);
      return;
    }
    const session = message.sessionId === undefined ? this.browser : this.#sessions.get(message.sessionId);
    if (message.method === 'Target.detachedFromTarget') this.#detach(message.params as Events['Target.detachedFromTarget']);
    session?.receive(message.method!, message.params);
  }

  #detach({ sessionId: id }: Events['Target.detachedFromTarget']): void {
    const session = this.#sessions.get(id);
    if (!session) return;
    this.#sessions.delete(id);
    this.#rejectCalls((call) => call.session === session);
    session.end();
  }

  #close(): void {
    if (this.#closed) return;
    this.#closed = true;
    this.#rejectCalls(() => true);
    const sessions = [...this.#sessions.values()];
    this.#sessions.clear();
    for (const session of sessions) session.end();
    this.browser.end();
  }

  #rejectCalls(isLost: (call: PendingCall) => boolean): void {
    for (const [id, call] of this.#calls) {
      if (!isLost(call)) continue;
      this.#calls.delete(id);
      call.reject(new TargetGoneError(call.method));
    }
  }
}
