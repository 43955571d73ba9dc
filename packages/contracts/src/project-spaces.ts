/** A server's work is divided into spaces; a member sees them in an order of their own. */
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  identifier,
  list,
  listing,
  literal,
  mapOf,
  nullable,
  oneOf,
  type Predicate,
  type Rule,
  record,
  spare,
  strictRecord,
  type TypeOf,
  time,
  visible,
} from './decoder-kit.ts';
import { isDynamicRecord } from './runtime-values.ts';

/** Active spaces of one server, and the length of a name. */
export const PROJECT_SPACE_LIMITS = { spaces: 100, name: 40 } as const;

const spaceRecord = record({
  id: identifier,
  name: visible(PROJECT_SPACE_LIMITS.name),
  revision: count,
  createdAt: time,
  updatedAt: time,
  archivedAt: nullable(time),
});
export interface Space extends TypeOf<typeof spaceRecord> {}
export const space: Rule<Space> = spaceRecord;
export const decodeSpace: Decoder<Space> = decoder(space, 'Invalid space.');

const badge = record({ spaceId: identifier, unread: count, needsYou: count });
export interface SpaceBadge extends TypeOf<typeof badge> {}
const snapshot = record({
  spaces: listing(space, 'space'),
  /** Goes back with a change of the order. */
  orderRevision: count,
  archived: listing(space, 'archived space'),
  badges: listing<SpaceBadge>(badge, 'space badge'),
  canManage: boolean,
  limit: count,
});
export interface ProjectSpacesSnapshot extends TypeOf<typeof snapshot> {}
export const decodeProjectSpacesSnapshot: Decoder<ProjectSpacesSnapshot> = decoder<ProjectSpacesSnapshot>(
  snapshot,
  'Invalid spaces.',
);

const spaceIds = list(identifier, PROJECT_SPACE_LIMITS.spaces);
const order = record({ spaceIds, revision: count });
export interface ProjectSpaceOrder extends TypeOf<typeof order> {}
export const decodeProjectSpaceOrder: Decoder<ProjectSpaceOrder> = decoder<ProjectSpaceOrder>(order, 'Invalid space order.');

export const PROJECT_SPACE_FAILURES = [
  'conflict',
  'limit',
  'not_found',
  'permission_denied',
  'invalid_input',
  'running_tasks',
  /** Something in the space waits, for a person or for a time. */
  'blocked',
  'update_required',
  'offline',
  'failed',
] as const;
export type ProjectSpaceFailure = (typeof PROJECT_SPACE_FAILURES)[number];
const failureName = oneOf(PROJECT_SPACE_FAILURES);
export const isProjectSpaceFailure: Predicate<ProjectSpaceFailure> = failureName.is;

/** What a page gets from every request about spaces: a failure has a name here, never a status of the transport. */
export type ProjectSpaceResult<Value> =
  | { ok: true; value: Value }
  /** `latestName`: a rename met this newer name. */
  | { ok: false; failure: ProjectSpaceFailure; latestName?: string };
const refusal = record({ ok: literal(false), failure: failureName, latestName: spare(anyText, 'latest space name') });
export const decodeProjectSpaceResult =
  <Value>(decodeValue: Decoder<Value>): Decoder<ProjectSpaceResult<Value>> =>
  (answer) =>
    isDynamicRecord(answer) && answer.ok === true
      ? { ok: true, value: decodeValue(answer.value) }
      : decoder(refusal, 'Invalid space result.')(answer);

const owners = record({ agents: mapOf(identifier), channels: mapOf(identifier) });
/** The space of each agent and channel, by their ids. */
export interface ProjectSpaceOwnership extends TypeOf<typeof owners> {}
export const decodeProjectSpaceOwnership: Decoder<ProjectSpaceOwnership> = decoder<ProjectSpaceOwnership>(
  owners,
  'Invalid space ownership.',
);

const impact = record({ runningTasks: count, activeRoutines: count });
/** What stops when a space goes into the archive. */
export interface ArchiveImpact extends TypeOf<typeof impact> {}
export const decodeArchiveImpact: Decoder<ArchiveImpact> = decoder<ArchiveImpact>(impact, 'Invalid archive impact.');

// Requests. A field too many refuses one, so that a newer page's wish is never half done.

const ask = <T>(rule: Rule<T>): Decoder<T> => decoder(rule, 'Invalid space request.');
const name = visible(PROJECT_SPACE_LIMITS.name);
const known = { spaceId: identifier, expectedRevision: count };

export interface SpaceRevision {
  spaceId: string;
  expectedRevision: number;
}
export const parseSpaceId: Decoder<{ spaceId: string }> = ask(strictRecord({ spaceId: identifier }));
/** Null while a page shows no space at all. */
export const parseShowSpace: Decoder<{ spaceId: string | null }> = ask(strictRecord({ spaceId: nullable(identifier) }));
export const parseCreateSpace: Decoder<{ name: string; operationId: string }> = ask(
  strictRecord({ name, operationId: identifier }),
);
export const parseRenameSpace: Decoder<SpaceRevision & { name: string }> = ask(strictRecord({ ...known, name }));
export const parseArchiveSpace: Decoder<SpaceRevision & { stopTasks: boolean }> = ask(
  strictRecord({ ...known, stopTasks: boolean }),
);
export const parseRestoreSpace: Decoder<SpaceRevision> = ask(strictRecord(known));
export const parseOrderSpaces: Decoder<{ spaceIds: string[]; expectedRevision: number }> = ask(
  strictRecord({ spaceIds, expectedRevision: count }),
);
export interface MoveSpaceResource {
  spaceId: string;
  kind: 'agent' | 'channel';
  resourceId: string;
}
export const parseMoveSpaceResource: Decoder<MoveSpaceResource> = ask(
  strictRecord({ spaceId: identifier, kind: oneOf(['agent', 'channel']), resourceId: identifier }),
);
