/**
 * Every request that a team's host answers is one row: its path, who may send it, and its bodies. Host and member read the same
 * row, so neither spells a path, checks a right or picks a codec by itself.
 *
 *   export const agentThreadsRoutes = family(
 *     { base: '/v1/agent-threads', capability: 'agent-threads-v1', unsupported: 'error.backend.threadRemoteUnsupported', space: true },
 *     { rename: post(onAgent('chat'), { request: decodeRename, answer: decodeNothing }) },
 *   );
 *
 * A row without a handler answers as if it did not exist, and its capability is not announced.
 */
import type { AgentAccessLevel } from '../../agent-access.ts';
import type { Decoder } from '../../decoder-kit.ts';
import type { TeamRole } from '../../team-members.ts';
import type { ReleasedAnswer, ReleasedRequest } from '../released/bodies.ts';

export type RouteMethod = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

export interface OpenAccess {
  readonly kind: 'open';
}
export interface RoleAccess {
  readonly kind: 'role';
  readonly role: TeamRole;
  /** The text of a refusal. */
  readonly refusal: string;
}
export interface AgentRowAccess<Key extends string = string> {
  readonly kind: 'agent';
  readonly level: AgentAccessLevel;
  /** Where the request names the agent. */
  readonly key: Key;
}
export interface FoundAgentsAccess {
  readonly kind: 'found-agents';
  readonly level: AgentAccessLevel;
}
export type RouteAccess = OpenAccess | RoleAccess | AgentRowAccess | FoundAgentsAccess;

/** Without a session: for those who are not members yet. The handler checks the secret that they bring. */
export const open: OpenAccess = { kind: 'open' };
/** For everybody whose role is this or a higher one. */
export const from = (role: TeamRole, refusal = 'error.team.adminRequired'): RoleAccess => ({ kind: 'role', role, refusal });
export const members: RoleAccess = from('member');
export const admins: RoleAccess = from('admin');
export const ownerOnly: RoleAccess = from('owner');
/** For members who may use the agent of the request at least this far. */
export function onAgent(level: AgentAccessLevel): AgentRowAccess<'agentId'>;
export function onAgent<const Key extends string>(level: AgentAccessLevel, key: Key): AgentRowAccess<Key>;
export function onAgent(level: AgentAccessLevel, key = 'agentId'): AgentRowAccess {
  return { kind: 'agent', level, key };
}
/** The same where the request names no agent itself: beside the handler stands a function that finds them. */
export const onFoundAgents = (level: AgentAccessLevel): FoundAgentsAccess => ({ kind: 'found-agents', level });

/** What a request names in its address, after the question mark. Numbers are whole. */
export interface QueryFields<Input> {
  write(input: Input): Readonly<Record<string, string | undefined>>;
  /** Gives the fields that the request decoder then checks. */
  read(field: (name: string) => string | undefined): Readonly<Record<string, unknown>>;
}

type Names = Readonly<Record<string, string>>;
/** The names in the address by those of the request's fields. */
export const queryFields = (texts: Names, numbers: Names = {}): QueryFields<unknown> => {
  const names = Object.entries({ ...texts, ...numbers });
  return {
    write: (input) => {
      const fields = input as Readonly<Record<string, unknown>>;
      return Object.fromEntries(
        names.flatMap(([key, name]) => (fields[key] === undefined || fields[key] === null ? [] : [[name, String(fields[key])]])),
      );
    },
    read: (field) =>
      Object.fromEntries(
        names.flatMap(([key, name]) => {
          const value = field(name);
          return value === undefined ? [] : [[key, Object.hasOwn(numbers, key) ? Number(value || Number.NaN) : value]];
        }),
      ),
  };
};

export interface RouteBodies<Input, Answer> {
  /** Reads the fields of path, query and body as one record. */
  readonly request: Decoder<Input>;
  readonly answer: Decoder<Answer>;
  readonly query?: QueryFields<NoInfer<Input>>;
  /**
   * For routes that every version has: the names of their released bodies. Without a request there is no body, without an answer
   * no value. Other routes have one form for all.
   */
  readonly released?: { readonly request?: ReleasedRequest; readonly answer?: ReleasedAnswer };
}

/** Its body is a file, and the type of the file stands in the header. */
export interface FileUpload {
  readonly upload: true;
}

export interface TeamRoute<
  Input = unknown,
  Answer = unknown,
  Access extends RouteAccess = RouteAccess,
  Space extends boolean = boolean,
> {
  readonly method: RouteMethod;
  /** With a name in braces for each segment that differs. */
  readonly path: string;
  /** Of an answer that is no failure. */
  readonly status: number;
  readonly access: Access;
  /** Whether the request acts in one space of the host. */
  readonly space: Space;
  /** The host answers only requests that announce it. */
  readonly capability: string | null;
  /** The member asks only a host that announces it. */
  readonly offeredWith: string | null;
  /** The text of a refusal for want of the capability. */
  readonly unsupported: string;
  readonly bodies: RouteBodies<Input, Answer>;
  readonly upload?: true;
}

interface RowOptions {
  /** Below the base of the family; without it, the row's key in kebab case. */
  readonly path?: string;
  readonly status?: number;
}
interface RouteRow<Input, Answer, Access extends RouteAccess> extends RowOptions {
  readonly method: RouteMethod;
  readonly access: Access;
  readonly bodies: RouteBodies<Input, Answer>;
}
// biome-ignore lint/suspicious/noExplicitAny: a family holds rows of every kind
type AnyRow = RouteRow<any, any, any>;

/** An agent row fails the type check when its requests do not name the agent. */
type InputFor<Access> = Access extends AgentRowAccess<infer Key> ? Readonly<Record<Key, string>> : unknown;

const row =
  (method: RouteMethod) =>
  <Access extends RouteAccess, Input extends InputFor<Access>, Answer>(
    access: Access,
    bodies: RouteBodies<Input, Answer>,
    { path, status = bodies.released && bodies.released.answer === undefined ? 204 : 200 }: RowOptions = {},
  ): RouteRow<Input, Answer, Access> => ({ method, access, bodies, status, ...(path !== undefined && { path }) });

const upload =
  (method: RouteMethod) =>
  <Access extends RouteAccess, Input extends InputFor<Access>, Answer>(
    access: Access,
    bodies: RouteBodies<Input, Answer>,
    options?: RowOptions,
  ): RouteRow<Input, Answer, Access> & FileUpload => ({ ...row(method)(access, bodies, options), upload: true });

export const get = row('GET');
export const post = row('POST');
export const postFile = upload('POST');
export const putFile = upload('PUT');
export const patch = row('PATCH');
export const remove = row('DELETE');

interface FamilyOptions<Space extends boolean> {
  readonly base: string;
  readonly space: Space;
  readonly capability?: string;
  /** For capabilities that the host announces but does not demand. */
  readonly offeredWith?: string;
  readonly unsupported?: string;
}
type RoutesOf<Rows, Space extends boolean> = {
  readonly [Key in keyof Rows]: Rows[Key] extends RouteRow<infer Input, infer Answer, infer Access>
    ? TeamRoute<Input, Answer, Access, Space> & (Rows[Key] extends FileUpload ? FileUpload : unknown)
    : never;
};

const kebabCase = (key: string): string => key.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`);

/** Rows of one subject. What the options say holds for each of them. */
export const family = <const Space extends boolean, const Rows extends Readonly<Record<string, AnyRow>>>(
  { base, space, capability, offeredWith = capability, unsupported = 'error.team.requestFailed' }: FamilyOptions<Space>,
  rows: Rows,
): RoutesOf<Rows, Space> =>
  Object.fromEntries(
    Object.entries(rows).map(([key, { path = `/${kebabCase(key)}`, ...rest }]) => [
      key,
      { ...rest, path: base + path, space, capability: capability ?? null, offeredWith: offeredWith ?? null, unsupported },
    ]),
  ) as unknown as RoutesOf<Rows, Space>;

export type RouteInput<Route> = Route extends TeamRoute<infer Input, unknown> ? Input : never;
export type RouteAnswer<Route> = Route extends TeamRoute<unknown, infer Answer> ? Answer : never;
