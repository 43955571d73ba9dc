/** A server's work is divided into spaces; a member sees them in an order of their own. */
import {
  boolean,
  count,
  type Decoder,
  decoder,
  identifier,
  list,
  listing,
  nullable,
  oneOf,
  type Predicate,
  type Rule,
  record,
  strictRecord,
  type TypeOf,
  time,
  visible,
} from './decoder-kit.ts';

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
  'update_required',
  'offline',
  'failed',
] as const;
export type ProjectSpaceFailure = (typeof PROJECT_SPACE_FAILURES)[number];
export const isProjectSpaceFailure: Predicate<ProjectSpaceFailure> = oneOf(PROJECT_SPACE_FAILURES).is;

// Requests. A field too many refuses one, so that a newer page's wish is never half done.

const ask = <T>(rule: Rule<T>): Decoder<T> => decoder(rule, 'Invalid space request.');
const name = visible(PROJECT_SPACE_LIMITS.name);
const known = { spaceId: identifier, expectedRevision: count };

export interface SpaceRevision {
  spaceId: string;
  expectedRevision: number;
}
export const parseSpaceId: Decoder<{ spaceId: string }> = ask(strictRecord({ spaceId: identifier }));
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
