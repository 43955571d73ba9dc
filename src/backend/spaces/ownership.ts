/** Which space a resource belongs to. Everything here is for inside the caller's own transaction. */
import type { Connection } from '../database/connection.ts';
import { requiredStringColumn } from '../database/rows.ts';
import { OWNED_RESOURCES } from '../database/schema/spaces.ts';

/** Held by a store from the request until its write, which fails when the space is gone by then. */
export interface SpaceWriteScope {
  readonly spaceId: string;
  /** Whether what the request was allowed at its start still holds. */
  readonly validate: () => boolean;
}

/** Before the first row of a new resource: one without a claim lands in the default space, or in that of its owner. */
export const claimSpaceOwner = (connection: Connection, scope: SpaceWriteScope, kind: string, resourceId: string): void => {
  const isActive = connection.row(`SELECT 1 FROM spaces WHERE id = ? AND state = 'active'`, scope.spaceId) !== null;
  if (!isActive || !scope.validate()) throw new Error('Space is unavailable.');
  connection.run(
    'INSERT INTO project_resource_ownership (kind, resource_id, space_id) VALUES (?, ?, ?)',
    kind,
    resourceId,
    scope.spaceId,
  );
};

export const spaceOwns = (connection: Connection, spaceId: string, kind: string, resourceId: string): boolean =>
  spaceOf(connection, kind, resourceId) === spaceId;

export const requireSpaceOwner = (connection: Connection, scope: SpaceWriteScope, kind: string, resourceId: string): void => {
  if (!scope.validate() || !spaceOwns(connection, scope.spaceId, kind, resourceId)) {
    throw new Error('Space resource is unavailable.');
  }
};

export const spaceOf = (connection: Connection, kind: string, resourceId: string): string | null => {
  const row = connection.row(
    'SELECT space_id FROM project_resource_ownership WHERE kind = ? AND resource_id = ?',
    kind,
    resourceId,
  );
  return row && requiredStringColumn(row, 'space_id');
};

export const resourceIdsOf = (connection: Connection, spaceId: string, kind: string): string[] =>
  connection
    .rows('SELECT resource_id FROM project_resource_ownership WHERE space_id = ? AND kind = ? ORDER BY rowid', spaceId, kind)
    .map((row) => requiredStringColumn(row, 'resource_id'));

/** The space of each resource of that kind, by its id. */
export const ownersOf = (connection: Connection, kind: string): Record<string, string> =>
  Object.fromEntries(
    connection
      .rows('SELECT resource_id, space_id FROM project_resource_ownership WHERE kind = ?', kind)
      .map((row) => [requiredStringColumn(row, 'resource_id'), requiredStringColumn(row, 'space_id')]),
  );

interface Move {
  readonly kind: 'agent' | 'channel';
  readonly resourceId: string;
  readonly from: string;
  readonly to: string;
}
/** With everything that belongs to it. */
export const moveToSpace = (connection: Connection, { kind, resourceId, from, to }: Move): void => {
  const move = 'UPDATE project_resource_ownership SET space_id = :to WHERE space_id = :from AND kind = :kind AND resource_id';
  connection.run(`${move} = :resourceId`, { kind, resourceId, from, to });
  for (const { kind: owned, table, key, ownerColumn } of OWNED_RESOURCES.filter(({ ownerKind }) => ownerKind === kind)) {
    const owns = `IN (SELECT ${key} FROM ${table} WHERE ${ownerColumn} = :resourceId)`;
    connection.run(`${move} ${owns}`, { kind: owned, resourceId, from, to });
  }
};

/** In an archived space nothing starts. */
export const agentSpaceArchived = (connection: Connection, agentId: string): boolean =>
  connection.row(
    `SELECT 1 FROM project_resource_ownership JOIN spaces ON spaces.id = space_id
     WHERE kind = 'agent' AND resource_id = ? AND state = 'archived'`,
    agentId,
  ) !== null;

export const archivedSpaceResourceIds = (connection: Connection, kind: 'agent' | 'channel'): ReadonlySet<string> =>
  new Set(
    connection
      .rows(
        `SELECT resource_id FROM project_resource_ownership JOIN spaces ON spaces.id = space_id
         WHERE kind = ? AND state = 'archived'`,
        kind,
      )
      .map((row) => requiredStringColumn(row, 'resource_id')),
  );
