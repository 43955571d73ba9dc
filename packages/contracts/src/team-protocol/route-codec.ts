/** A request and its answer on their way: from the fields of a row to an address with a body, and back. */
import { type DynamicRecord, isDynamicRecord } from '../runtime-values.ts';
import { decodeAnswer, decodeRequest, encodeAnswer, encodeRequest, type Peer } from './codec.ts';
import type { RouteAnswer, RouteInput, RouteMethod, TeamRoute } from './routes/route.ts';
import type { RouteMatch } from './routes.ts';

/** The space in which a request acts. */
export const SPACE_FIELD = 'tevuSpaceId';

const bodyOf = (route: TeamRoute, input: unknown, peer: Peer): DynamicRecord | undefined => {
  const { released } = route.bodies;
  if (released) return released.request && encodeRequest(released.request, input, peer);
  return route.method === 'GET' ? undefined : isDynamicRecord(input) ? input : {};
};

const fieldOf = (input: unknown, name: string): string => {
  const value = isDynamicRecord(input) ? input[name] : undefined;
  if (typeof value !== 'string' || value === '') throw new Error(`Invalid ${name}.`);
  return encodeURIComponent(value);
};

export interface RouteRequest {
  readonly method: RouteMethod;
  /** Path and query. */
  readonly address: string;
  readonly body: DynamicRecord | undefined;
}

/** For a member. */
export const encodeRouteRequest = <Route extends TeamRoute>(
  route: Route,
  input: RouteInput<Route> | undefined,
  peer: Peer,
  spaceId: string | null = null,
): RouteRequest => {
  const path = route.path.replace(/\{(\w+)\}/g, (_, name: string) => fieldOf(input, name));
  const fields = Object.entries({
    ...route.bodies.query?.write(input),
    ...(route.space && spaceId !== null && { [SPACE_FIELD]: spaceId }),
  }).filter((entry): entry is [string, string] => entry[1] !== undefined);
  const query = new URLSearchParams(Object.fromEntries(fields)).toString();
  return { method: route.method, address: query ? `${path}?${query}` : path, body: bodyOf(route, input, peer) };
};

/** For a member: `value` is the parsed body of an answer that is no failure, undefined when there is none. */
export const decodeRouteAnswer = <Route extends TeamRoute>(
  route: Route,
  value: unknown,
  { version }: Peer,
): RouteAnswer<Route> => {
  const { answer, released } = route.bodies;
  if (released && value === undefined) return answer(released.answer && null) as RouteAnswer<Route>;
  const current = released?.answer ? decodeAnswer(released.answer, value, version) : value;
  return answer(current) as RouteAnswer<Route>;
};

/** For the host: all fields of a request, as the row's decoder takes them. */
export const decodeRouteRequest = (
  { route, parameters }: RouteMatch,
  query: { readonly get: (name: string) => string | null },
  body: DynamicRecord,
  peer: Peer,
): unknown => {
  const { request, released, query: fields } = route.bodies;
  const sent = released ? (released.request ? decodeRequest(released.request, body, peer) : {}) : body;
  return request({ ...sent, ...fields?.read((name) => query.get(name) ?? undefined), ...parameters });
};

/** For the host; undefined: there is no body. What the answer of a row does not name stays on this computer. */
export const encodeRouteAnswer = (route: TeamRoute, value: unknown, peer: Peer): unknown => {
  const { answer, released } = route.bodies;
  if (released) {
    const isEmpty = released.answer === undefined || value === null || value === undefined;
    return isEmpty ? undefined : encodeAnswer(released.answer, value, peer);
  }
  const projected = answer(value);
  return projected === undefined ? {} : projected;
};
