/**
 * Every request that a page can send to the main process, and every event that it receives, stands in one table:
 * one file per group, from which registration, bridge and types follow.
 *
 * A row begins as the bare facts. It opens with the decoders of what crosses the boundary, together with its handler
 * (an event: its sender): the type check then demands the handler, and the bridge offers the method.
 *
 *   listAgents: request('query', 'any', { payload: decodeNothing, answer: decodeAgentSummaries }),
 */
import type { Decoder } from '../decoder-kit.ts';

/**
 * plain: this installation answers. scoped: the page names a server, with a payload. query: it names a server only.
 * implicit: the active server answers, and refuses when it is no longer the one that the page shows.
 */
export type EndpointScope = 'plain' | 'scoped' | 'query' | 'implicit';

/** Pages of the application: every one, the main window or only its main frame, the owner's window, the overlays, the bridge itself. */
export type EndpointCaller = 'any' | 'main' | 'main-frame' | 'owner' | 'island' | 'dock' | 'rim' | 'help' | 'pip' | 'bridge';

export interface Wire<Payload, Answer> {
  readonly payload: Decoder<Payload>;
  readonly answer: Decoder<Answer>;
}

export interface RequestEndpoint<Scope extends EndpointScope = EndpointScope, W = unknown> {
  readonly kind: 'request';
  readonly scope: Scope;
  readonly callers: readonly EndpointCaller[];
  readonly wire: W;
}
export interface EventEndpoint<W = unknown> {
  readonly kind: 'event';
  readonly callers: readonly EndpointCaller[];
  readonly wire: W;
  /** The group's request that tells the same state. It is asked when an event arrives that nobody can read. */
  readonly rereadBy?: string;
}
export type Endpoint = RequestEndpoint | EventEndpoint;
export type EndpointGroup = Readonly<Record<string, Endpoint>>;

type Callers = EndpointCaller | readonly EndpointCaller[];
const callerList = (callers: Callers): readonly EndpointCaller[] => (typeof callers === 'string' ? [callers] : callers);

export function request<const Scope extends EndpointScope>(scope: Scope, callers: Callers): RequestEndpoint<Scope, undefined>;
export function request<const Scope extends EndpointScope, Payload, Answer>(
  scope: Scope,
  callers: Callers,
  wire: Wire<Payload, Answer>,
): RequestEndpoint<Scope, Wire<Payload, Answer>>;
export function request(scope: EndpointScope, callers: Callers, wire?: Wire<unknown, unknown>): RequestEndpoint {
  return { kind: 'request', scope, callers: callerList(callers), wire };
}

export function event(callers: Callers): EventEndpoint<undefined>;
export function event<Value>(callers: Callers, value: Decoder<Value>, rereadBy?: string): EventEndpoint<Decoder<Value>>;
export function event(callers: Callers, value?: Decoder<unknown>, rereadBy?: string): EventEndpoint {
  return { kind: 'event', callers: callerList(callers), wire: value, ...(rereadBy !== undefined && { rereadBy }) };
}

// biome-ignore lint/suspicious/noExplicitAny: any payload and answer make an open row
type OpenRequest = RequestEndpoint<EndpointScope, Wire<any, any>>;
// biome-ignore lint/suspicious/noExplicitAny: any value makes an open row
type OpenEvent = EventEndpoint<Decoder<any>>;
export type RequestKey<Group> = { [Key in keyof Group]: Group[Key] extends OpenRequest ? Key : never }[keyof Group] & string;
export type EventKey<Group> = { [Key in keyof Group]: Group[Key] extends OpenEvent ? Key : never }[keyof Group] & string;

export type PayloadOf<E> = E extends { wire: Wire<infer Payload, unknown> } ? Payload : never;
export type AnswerOf<E> = E extends { wire: Wire<unknown, infer Answer> } ? Answer : never;
export type EventValueOf<E> = E extends EventEndpoint<Decoder<infer Value>> ? Value : never;

/** What a page calls: the payload first when there is one, then the server that a scoped or query request may name. */
export type PageMethod<E> =
  E extends RequestEndpoint<infer Scope, Wire<infer Payload, infer Answer>>
    ? (
        ...args: [
          ...(Scope extends 'query' ? [] : [Payload] extends [undefined] ? [] : [payload: Payload]),
          ...(Scope extends 'scoped' | 'query' ? [serverId?: string] : []),
        ]
      ) => Promise<Answer>
    : never;

export const decodeNothing: Decoder<undefined> = () => undefined;

/** The one spelling of a channel. */
export const channelOf = (group: string, key: string): string => `${group}:${key}`;
/** `scopedEvent` is heard through `onScopedEvent`. */
export const eventMethod = <Key extends string>(key: Key): `on${Capitalize<Key>}` =>
  `on${key.charAt(0).toUpperCase()}${key.slice(1)}` as `on${Capitalize<Key>}`;
