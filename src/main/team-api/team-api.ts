/**
 * Where the requests of team members meet the services. Each request passes the same checks, in the order of `answer`; what a
 * request may do stands in its row, so a handler gets only what was allowed and decoded.
 */

import type { AgentAccessLevel } from '@tevu/contracts/agent-access';
import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { ROUTELESS_CAPABILITIES } from '@tevu/contracts/team-protocol/capabilities';
import type { Peer } from '@tevu/contracts/team-protocol/codec';
import { decodeRouteRequest, encodeRouteAnswer, SPACE_FIELD } from '@tevu/contracts/team-protocol/route-codec';
import {
  matchRoute,
  type RouteMatch,
  TEAM_API_ROUTES,
  type TeamApiGroup,
  type TeamApiRoutes,
} from '@tevu/contracts/team-protocol/routes';
import type { Download } from '@tevu/contracts/team-protocol/routes/bodies';
import type {
  FileUpload,
  FoundAgentsAccess,
  OpenAccess,
  RoleAccess,
  RouteAccess,
  RouteAnswer,
  RouteInput,
  TeamRoute,
} from '@tevu/contracts/team-protocol/routes/route';
import { errorMessage } from '@tevu/contracts/user-errors';
import type { SourceKey } from '@tevu/i18n/messages/en/source';
import { sourceText } from '@tevu/i18n/source-text';
import { mayAdminister } from '../../backend/core/caller.ts';
import { capabilityOf } from '../../backend/spaces/principal.ts';
import { ProjectSpaceError } from '../../backend/spaces/project-space-error.ts';
import type { ProjectSpaces } from '../../backend/spaces/project-spaces.ts';
import { reaches } from '../../backend/team/host/agent-access.ts';
import { type Result, settle } from '../ipc/requests.ts';
import type { SpaceCaller, Stranger, TeamCaller, TeamDoorkeeper, Upload, UploadCaller } from './callers.ts';
import { agentNotFound, HttpError } from './http-error.ts';
import { isSentFile, type SentFile } from './sent-file.ts';
import { visibleView } from './visible-view.ts';

type CallerOf<Route> =
  Route extends TeamRoute<unknown, unknown, infer Access, infer Space>
    ? Access extends OpenAccess
      ? Stranger
      : Route extends FileUpload
        ? UploadCaller
        : true extends Space
          ? SpaceCaller
          : TeamCaller
    : never;
type Output<Answer> = Result<[Answer] extends [undefined] ? void : Answer extends Download ? SentFile : Answer>;
/** Requests without fields reach their handler with the caller alone. */
type Handle<Route> = (
  ...args: [...([RouteInput<Route>] extends [undefined] ? [] : [input: RouteInput<Route>]), caller: CallerOf<Route>]
) => Output<RouteAnswer<Route>>;
/** Where a request names no agent itself, the handler's neighbour finds those that it touches; null: there is none any more. */
interface FindingHandler<Route> {
  readonly agentsOf: (input: RouteInput<Route>) => Result<readonly string[] | null>;
  readonly handle: Handle<Route>;
}
export type RouteHandler<Route> =
  Route extends TeamRoute<unknown, unknown, infer Access>
    ? Access extends FoundAgentsAccess
      ? FindingHandler<Route>
      : Handle<Route>
    : never;
export type GroupRouteHandlers<Group extends TeamApiGroup> = {
  readonly [Key in keyof TeamApiRoutes[Group]]: RouteHandler<TeamApiRoutes[Group][Key]>;
};

/** A request as it came, whichever way it took. */
export interface TeamRequest extends Peer {
  readonly method: string;
  /** Without the query. */
  readonly path: string;
  readonly query: URLSearchParams;
  readonly token: string | null;
  readonly source: string;
  /** The parsed body. It is read only once everything before it was allowed. */
  readonly body: () => Promise<unknown>;
  /** The body where it is a file. */
  readonly upload: () => Upload;
}
export interface TeamAnswer {
  readonly status: number;
  /** Undefined: no body. */
  readonly value: unknown;
}

interface AnyFindingHandler {
  readonly agentsOf: (input: unknown) => Result<readonly string[] | null>;
  readonly handle: AnyHandle;
}
type AnyHandle = (...args: unknown[]) => Result<unknown>;

export interface TeamApiServices {
  readonly teamDoorkeeper: TeamDoorkeeper;
  readonly spaces: ProjectSpaces;
}

const routesOf = (group: TeamApiGroup): Readonly<Record<string, TeamRoute>> => TEAM_API_ROUTES[group];
const notFound = () => new HttpError(404, sourceText('error.team.requestFailed'));
const invalidBody = () => new HttpError(400, 'A valid JSON object is required.');

/** A decoder's sentence never holds what it refused. */
export const decoded = <Value>(decode: () => Value): Value => {
  try {
    return decode();
  } catch (failure) {
    throw new HttpError(400, errorMessage(failure, 'Invalid request.'));
  }
};

const requireRole = (caller: TeamCaller, { role, refusal }: RoleAccess): void => {
  const passes = role === 'member' || (role === 'admin' ? mayAdminister(caller) : caller.role() === 'owner');
  if (!passes) throw new HttpError(403, sourceText(refusal as SourceKey));
};

/** Refuses in the same words whoever names an agent that is missing, hidden or elsewhere. */
export const requireAgent = (caller: TeamCaller | SpaceCaller, agentId: unknown, level: AgentAccessLevel): void => {
  if (!isString(agentId) || caller.hiddenAgentIds.has(agentId)) throw agentNotFound();
  if ('scope' in caller && !caller.scope.owns('agent', agentId)) throw agentNotFound();
  const given = caller.levelOf(agentId);
  if (given === 'none') throw agentNotFound();
  if (!reaches(given, level)) throw new HttpError(403, sourceText('error.team.agentLevelRequired'));
};

/** The agents of the request's space that the caller may know of. */
export const visibleAgentIds = ({ hiddenAgentIds, scope }: SpaceCaller): Set<string> =>
  new Set([...scope.resourceIds('agent')].filter((id) => !hiddenAgentIds.has(id)));

/** Also a request that is allowed for its sender's role alone names no agent that the sender cannot see. */
const requireNamedAgent = (caller: TeamCaller, input: unknown, access: RouteAccess): void => {
  const { key, level } = access.kind === 'agent' ? access : { key: 'agentId', level: 'view' as const };
  const agentId = isDynamicRecord(input) ? input[key] : undefined;
  if (access.kind === 'agent' || isString(agentId)) requireAgent(caller, agentId, level);
};

/** It only selects: whether the caller may act there is decided by who they are. Null: the one space that a host had once. */
const namedSpace = ({ capabilities, query }: TeamRequest): string | null => {
  const [spaceId, ...others] = query.getAll(SPACE_FIELD);
  if (spaceId === undefined) return null;
  if (!capabilities.has('project-space-scope-v1')) throw new ProjectSpaceError('update_required');
  if (others.length > 0 || !isIdentifier(spaceId)) throw new ProjectSpaceError('invalid_input');
  return spaceId;
};

const shownTo = (caller: Stranger | TeamCaller, value: unknown): unknown =>
  'hiddenAgentIds' in caller ? visibleView(value, caller.hiddenAgentIds, caller) : value;

export class TeamApi {
  readonly #services: () => TeamApiServices;
  readonly #handlers = new Map<TeamRoute, AnyHandle | AnyFindingHandler>();

  constructor(services: () => TeamApiServices) {
    this.#services = services;
  }

  /** Opens rows of a group. Those that nobody opens answer as if they did not exist. */
  serve<Group extends TeamApiGroup>(group: Group, handlers: Partial<GroupRouteHandlers<Group>>): void {
    const rows = routesOf(group);
    for (const [key, handler] of Object.entries(handlers)) {
      const route = rows[key];
      if (route === undefined || this.#handlers.has(route)) throw new Error(`No open team route for ${group}.${key}.`);
      this.#handlers.set(route, handler as AnyHandle | AnyFindingHandler);
    }
  }

  /** What the host announces: nothing of a row that nobody serves. */
  get capabilities(): ReadonlySet<string> {
    return new Set([...ROUTELESS_CAPABILITIES, ...[...this.#handlers.keys()].flatMap(({ offeredWith }) => offeredWith ?? [])]);
  }

  async answer(request: TeamRequest): Promise<TeamAnswer> {
    const match = matchRoute(request.method, request.path);
    if (match?.route.access.kind === 'open') {
      const { capabilities, source, version } = request;
      return this.#run(match, request, { capabilities, source, version });
    }

    const caller = request.token === null ? null : this.#services().teamDoorkeeper.admit(request.token, request);
    if (caller === null) throw new HttpError(401, sourceText('error.remote.teamSessionExpired'));
    if (match === null || !this.#handlers.has(match.route)) throw notFound();
    const { access, capability, space, unsupported } = match.route;
    if (capability !== null && !request.capabilities.has(capability))
      throw new HttpError(400, sourceText(unsupported as SourceKey));
    if (access.kind === 'role') requireRole(caller, access);
    const scope = space ? this.#services().spaces.capture(capabilityOf(caller), namedSpace(request)) : null;
    const spaceCaller = scope === null ? caller : ({ ...caller, scope } satisfies SpaceCaller);
    // Before the body is read: a stranger to the agent must not make the host take in a file.
    if (access.kind === 'agent' && access.key in match.parameters) {
      requireAgent(spaceCaller, match.parameters[access.key], access.level);
    }
    return this.#run(match, request, spaceCaller);
  }

  async #run(match: RouteMatch, request: TeamRequest, caller: Stranger | TeamCaller): Promise<TeamAnswer> {
    const { route } = match;
    const handler = this.#handlers.get(route);
    if (handler === undefined) throw notFound();
    const { access, method, status, upload } = route;
    // A file stays unread for its handler.
    const body = method === 'GET' || method === 'DELETE' || upload ? {} : await request.body();
    if (!isDynamicRecord(body)) throw invalidBody();
    const input = decoded(() => decodeRouteRequest(match, request.query, body, request));
    if ('sessionId' in caller) {
      requireNamedAgent(caller, input, access);
      if (access.kind === 'found-agents') await this.#requireFound(handler as AnyFindingHandler, input, caller, access.level);
    }
    const handle = typeof handler === 'function' ? handler : handler.handle;
    const given = upload ? { ...caller, upload: request.upload() } : caller;
    const value = await settle(input === undefined ? handle(given) : handle(input, given));
    if ('scope' in caller) (caller as SpaceCaller).scope.assertActive();
    const answer = isSentFile(value) ? value : encodeRouteAnswer(route, shownTo(caller, value), request);
    return { status: answer === undefined ? 204 : status, value: answer };
  }

  async #requireFound(handler: AnyFindingHandler, input: unknown, caller: TeamCaller, level: AgentAccessLevel): Promise<void> {
    const agentIds = (await settle(handler.agentsOf(input))) as readonly string[] | null;
    if (agentIds === null) throw agentNotFound();
    for (const agentId of agentIds) requireAgent(caller, agentId, level);
  }
}
