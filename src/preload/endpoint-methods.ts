/** Makes the methods that pages call from the rows of the endpoint table. */
import type { Decoder } from '@tevu/contracts/decoder-kit';
import {
  channelOf,
  decodeNothing,
  type Endpoint,
  type EndpointGroup,
  type EndpointScope,
  type EventEndpoint,
  eventMethod,
  type RequestEndpoint,
  type Wire,
} from '@tevu/contracts/ipc-endpoints/endpoint';
import type { PageTransport } from '@tevu/contracts/page-transport';
import type { ServerSelection } from './server-selection.ts';

type OpenRequest = RequestEndpoint<EndpointScope, Wire<unknown, unknown>>;
type OpenEvent = EventEndpoint<Decoder<unknown>>;
type Ask = (...args: readonly unknown[]) => Promise<unknown>;
type Listen = (listener: (value: unknown) => void) => () => void;
export type Method = Ask | Listen;

export interface MethodsContext {
  readonly transport: PageTransport;
  readonly selection: ServerSelection;
  /** Told what could not be read, never its content. */
  readonly report: (failure: Error) => void;
}

const isOpenRequest = (endpoint: Endpoint): endpoint is OpenRequest => endpoint.kind === 'request' && endpoint.wire !== undefined;
const isOpenEvent = (endpoint: Endpoint): endpoint is OpenEvent => endpoint.kind === 'event' && endpoint.wire !== undefined;

/** What travels for a call. A page that names no server means the one that it shows. */
const valuesOf = ({ scope, wire }: OpenRequest, selection: ServerSelection) => {
  const takesPayload = scope !== 'query' && wire.payload !== decodeNothing;
  return (...args: readonly unknown[]): readonly unknown[] | Promise<readonly unknown[]> => {
    const [payload, serverId = selection.serverId] = takesPayload ? args : [undefined, args[0]];
    if (scope === 'plain') return takesPayload ? [payload] : [];
    if (scope === 'implicit') return selection.expectedServerId().then((expected) => [payload, expected]);
    return [{ serverId, payload }];
  };
};

const requestMethod = (channel: string, endpoint: OpenRequest, { transport, selection }: MethodsContext): Ask => {
  const { answer: decode } = endpoint.wire;
  const values = valuesOf(endpoint, selection);
  const ask: Ask = async (...args) => {
    const answer = await transport.request(channel, ...(await values(...args)));
    return selection.adopt(decode, decode(answer));
  };
  return (...args) => selection.follow(channel, () => ask(...args));
};

/** Asks for a state until it is newer than the last event that could not be read. */
const rereader = (ask: Ask, deliver: (value: unknown) => void, fail: (failure: unknown) => void) => {
  let wanted = 0;
  let isReading = false;
  return async (): Promise<void> => {
    wanted += 1;
    if (isReading) return;
    isReading = true;
    for (let read = 0; read < wanted; ) {
      read = wanted;
      try {
        const value = await ask();
        // A request without an answer has the state sent as a new event.
        if (value !== undefined) deliver(value);
      } catch (failure) {
        fail(failure);
      }
    }
    isReading = false;
  };
};

const listenMethod = (channel: string, decode: Decoder<unknown>, reread: Ask | undefined, context: MethodsContext): Listen => {
  const { transport, selection, report } = context;
  // Each listener decodes for itself, so that none can change what another one holds.
  return (listener) => {
    const readAgain =
      reread &&
      rereader(reread, listener, (cause) => report(new Error(`The state behind ${channel} could not be read again.`, { cause })));
    return transport.listen(channel, (raw) => {
      let value: unknown;
      try {
        value = selection.adopt(decode, decode(raw));
      } catch (failure) {
        report(new Error(`An event of ${channel} could not be read: ${(failure as Error).message}`));
        void readAgain?.();
        return;
      }
      listener(value);
    });
  };
};

/** The methods of one group with their names: each request and event of it that has its decoders. */
export const endpointMethods = (group: string, endpoints: EndpointGroup, context: MethodsContext): [string, Method][] => {
  const requests = new Map<string, Ask>();
  const events: [string, Method][] = [];
  for (const [key, endpoint] of Object.entries(endpoints)) {
    if (isOpenRequest(endpoint)) requests.set(key, requestMethod(channelOf(group, key), endpoint, context));
  }
  for (const [key, endpoint] of Object.entries(endpoints)) {
    if (!isOpenEvent(endpoint)) continue;
    const { wire: decode, rereadBy } = endpoint;
    const channel = channelOf(group, key);
    if (rereadBy !== undefined && endpoints[rereadBy]?.kind !== 'request') {
      throw new Error(`The preload has no request to read ${channel} again.`);
    }
    events.push([eventMethod(key), listenMethod(channel, decode, requests.get(rereadBy ?? ''), context)]);
  }
  return [...requests, ...events];
};
