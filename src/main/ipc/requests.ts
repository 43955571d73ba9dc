/**
 * The one door between pages and services. A request passes, in this order: is it one of our pages, do we still serve,
 * may this window call the method, does the page still show the active server, does the payload decode; then the
 * handler runs. A refused sender never has its payload read.
 */

import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import { IPC_ENDPOINTS, type IpcEndpoints, type IpcGroup } from '@tevu/contracts/ipc-endpoints';
import {
  type AnswerOf,
  channelOf,
  type Endpoint,
  type EndpointCaller,
  type PayloadOf,
  type RequestEndpoint,
  type RequestKey,
  type Wire,
} from '@tevu/contracts/ipc-endpoints/endpoint';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { carryReference } from '@tevu/contracts/user-errors';
import { Effect } from 'effect';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';

/** Who sent a request, as the browser process reports it and never as the page says. */
export interface RequestSender<Window = unknown> {
  readonly window: Window;
  readonly isMainFrame: boolean;
  readonly origin: string;
}

/** What a handler may return. */
export type Result<T> = T | Effect.Effect<T, unknown> | Promise<T | Effect.Effect<T, unknown>>;
type Input<E> = [PayloadOf<E>] extends [undefined] ? [] : [payload: PayloadOf<E>];
/** A handler without an answer may leave out the return. */
type Output<E> = Result<[AnswerOf<E>] extends [undefined] ? void : AnswerOf<E>>;

/** A plain function, or one for this computer and one for a joined server. The sender comes last. */
export type Handler<E, Window> =
  E extends RequestEndpoint<'plain', unknown>
    ? (...args: [...Input<E>, sender: RequestSender<Window>]) => Output<E>
    : {
        readonly local: (...args: [...Input<E>, sender: RequestSender<Window>]) => Output<E>;
        readonly remote: (...args: [...Input<E>, serverId: string, sender: RequestSender<Window>]) => Output<E>;
      };
/** Exactly the open requests of a group: a missing handler, and one without decoders, fail the type check. */
export type GroupHandlers<Group, Window = unknown> = { readonly [Key in RequestKey<Group>]: Handler<Group[Key], Window> };

interface Call {
  readonly endpoint: RequestEndpoint;
  readonly wire: Wire<unknown, unknown>;
  readonly handler: unknown;
}
type AnyHandler = (...args: unknown[]) => Result<unknown>;
type AnyBranches = { readonly local: AnyHandler; readonly remote: AnyHandler };

export type CallObserver = (call: {
  readonly name: string;
  readonly durationMs: number;
  readonly outcome: 'ok' | 'error';
}) => void;

export interface RequestDoorOptions<Window> {
  readonly isTrusted: (sender: RequestSender<Window>) => boolean;
  /** Which kinds of page the sender's window counts as; "any" need not be listed. */
  readonly callersOf: (window: Window) => readonly EndpointCaller[];
  /** The server that the window shows: the active one, or a chat window's own. */
  readonly shownServerId: (window: Window) => string;
  readonly observe?: CallObserver;
}

const NEVER_ANSWERED = new Promise<never>(() => {});
const isOpen = (endpoint: Endpoint): endpoint is RequestEndpoint<never, Wire<unknown, unknown>> =>
  endpoint.kind === 'request' && endpoint.wire !== undefined;

export class RequestDoor<Window> {
  readonly #options: RequestDoorOptions<Window>;
  readonly #calls = new Map<string, Call>();
  #stopped = false;

  constructor(options: RequestDoorOptions<Window>) {
    this.#options = options;
  }

  register<Group extends IpcGroup>(group: Group, handlers: GroupHandlers<IpcEndpoints[Group], Window>): void {
    const endpoints: Readonly<Record<string, Endpoint>> = IPC_ENDPOINTS[group];
    for (const [key, handler] of Object.entries(handlers)) {
      const endpoint = endpoints[key];
      const channel = channelOf(group, key);
      if (!endpoint || !isOpen(endpoint) || this.#calls.has(channel)) throw new Error(`No open request for ${channel}.`);
      this.#calls.set(channel, { endpoint, wire: endpoint.wire, handler });
    }
  }

  /** Fails when a page could call a method that nobody answers. Runs once, after every group is registered. */
  assertComplete(): void {
    const missing = Object.entries(IPC_ENDPOINTS).flatMap(([group, endpoints]) =>
      Object.entries(endpoints as Readonly<Record<string, Endpoint>>)
        .filter(([key, endpoint]) => isOpen(endpoint) && !this.#calls.has(channelOf(group, key)))
        .map(([key]) => channelOf(group, key)),
    );
    if (missing.length > 0) throw new Error(`Requests without a handler: ${missing.join(', ')}.`);
  }

  /** From here on every request of a page stays unanswered: the application is on its way out. */
  stop(): void {
    this.#stopped = true;
  }

  async answer(sender: RequestSender<Window>, channel: string, values: readonly unknown[]): Promise<unknown> {
    if (!this.#options.isTrusted(sender)) throw new Error('Rejected IPC request from an untrusted renderer.');
    if (this.#stopped) return NEVER_ANSWERED;
    const call = this.#calls.get(channel);
    if (!call) throw new Error('Rejected IPC request without a handler.');
    const { observe } = this.#options;
    const start = observe ? performance.now() : 0;
    let outcome: 'ok' | 'error' = 'error';
    try {
      const answer = await this.#run(call, sender, values);
      outcome = 'ok';
      return answer;
    } catch (error) {
      throw carryReference(error);
    } finally {
      observe?.({ name: channel, durationMs: performance.now() - start, outcome });
    }
  }

  async #run(
    { endpoint, wire, handler }: Call,
    sender: RequestSender<Window>,
    [value, expected]: readonly unknown[],
  ): Promise<unknown> {
    this.#authorise(endpoint.callers, sender);
    if (endpoint.scope === 'plain') return settle((handler as AnyHandler)(...input(wire.payload(value)), sender));
    const branches = handler as AnyBranches;
    const { serverId, payload } =
      endpoint.scope === 'implicit'
        ? { serverId: this.#expectedServer(sender.window, expected), payload: value }
        : scopedRequest(value);
    const args = input(wire.payload(payload));
    return settle(serverId === LOCAL_SERVER_ID ? branches.local(...args, sender) : branches.remote(...args, serverId, sender));
  }

  #authorise(allowed: readonly EndpointCaller[], sender: RequestSender<Window>): void {
    if (allowed.includes('any') || allowed.includes('bridge')) return;
    const callers = this.#options.callersOf(sender.window);
    const passes = allowed.some((caller) =>
      caller === 'main-frame' ? callers.includes('main') && sender.isMainFrame : callers.includes(caller),
    );
    if (!passes) throw new Error('Rejected IPC request from another window.');
  }

  /** A page that has seen another server than the one that its window shows now must not reach the new one by accident. */
  #expectedServer(window: Window, expected: unknown): string {
    const shown = this.#options.shownServerId(window);
    if (expected !== undefined && expected !== shown)
      throw new Error('Rejected IPC request for a server that is no longer active.');
    return shown;
  }
}

/** Requests without a payload reach their handler with the sender alone. */
const input = (payload: unknown): unknown[] => (payload === undefined ? [] : [payload]);

const scopedRequest = (value: unknown): { serverId: string; payload: unknown } => {
  if (!isDynamicRecord(value) || !isIdentifier(value.serverId)) throw new Error('Invalid server request.');
  return { serverId: value.serverId, payload: value.payload };
};

/** The value of a handler's result, once it is there. */
export const settle = (result: Result<unknown>): unknown => {
  if (Effect.isEffect(result)) return runCauseEffect(result as Effect.Effect<unknown, unknown>);
  return result instanceof Promise ? result.then(settle) : result;
};
