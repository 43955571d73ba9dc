import type { Connection } from '../connection.ts';

interface Resource {
  readonly kind: string;
  readonly table: string;
  readonly key: string;
}
interface OwnedResource extends Resource {
  /** The column that names the owner, and where the owner is found. */
  readonly ownerColumn: string;
  readonly ownerKind: string;
  readonly ownerTable: string;
  readonly ownerKey: string;
}

const AGENT: Resource = { kind: 'agent', table: 'projection_agents', key: 'agent_id' };
const CHANNEL: Resource = { kind: 'channel', table: 'projection_channels', key: 'channel_id' };

/** What a space owns by itself. */
export const ROOTS: readonly Resource[] = [AGENT, CHANNEL, { kind: 'workflow', table: 'workflows', key: 'workflow_id' }];

const ownedBy =
  (owner: Resource) =>
  (kind: string, table: string, key: string): OwnedResource => ({
    kind,
    table,
    key,
    ownerColumn: owner.key,
    ownerKind: owner.kind,
    ownerTable: owner.table,
    ownerKey: owner.key,
  });
const ofAgent = ownedBy(AGENT);
const ofChannel = ownedBy(CHANNEL);

/** What always lives in the space of its owner. */
export const OWNED_RESOURCES: readonly OwnedResource[] = [
  ofAgent('thread', 'projection_threads', 'thread_id'),
  ofAgent('agent-routine', 'projection_agent_routines', 'routine_id'),
  ofAgent('wait', 'agent_waits', 'wait_id'),
  ofChannel('channel-routine', 'projection_channel_routines', 'routine_id'),
  ofChannel('channel-memory', 'projection_channel_memories', 'memory_id'),
];

/** Shared things from before there were spaces; each is one resource with the id "legacy". */
export const LEGACY_HANDLES = ['sidebar-layout', 'shared-root', 'shared-tables', 'browser-session'] as const;

const TABLES = `
  CREATE TABLE IF NOT EXISTS spaces (
    id TEXT PRIMARY KEY NOT NULL,
    name TEXT NOT NULL,
    state TEXT NOT NULL,
    revision INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL,
    updated_at TEXT NOT NULL,
    archived_at TEXT,
    -- 1 on exactly one space.
    is_default INTEGER NOT NULL DEFAULT 0
  );
  CREATE UNIQUE INDEX IF NOT EXISTS spaces_default ON spaces (is_default) WHERE is_default = 1;

  CREATE TABLE IF NOT EXISTS space_creation_receipts (
    operation_id TEXT PRIMARY KEY NOT NULL,
    space_id TEXT NOT NULL REFERENCES spaces (id),
    input_name TEXT NOT NULL,
    principal_id TEXT NOT NULL
  );

  CREATE TABLE IF NOT EXISTS space_principal_orders (
    principal_id TEXT PRIMARY KEY NOT NULL,
    space_ids_json TEXT NOT NULL,
    revision INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS project_resource_ownership (
    kind TEXT NOT NULL,
    resource_id TEXT NOT NULL,
    space_id TEXT NOT NULL REFERENCES spaces (id),
    PRIMARY KEY (kind, resource_id)
  );
  CREATE INDEX IF NOT EXISTS resource_ownership_space ON project_resource_ownership (space_id, kind, resource_id);

  CREATE TABLE IF NOT EXISTS project_resource_repairs (
    -- A resource kind, or "table:" and a table name.
    kind TEXT NOT NULL,
    resource_id TEXT NOT NULL,
    reason TEXT NOT NULL,
    created_at TEXT NOT NULL,
    PRIMARY KEY (kind, resource_id)
  );
`;

// The tests for an existing row are spelled out, because a statement's own conflict clause overrides the one of a trigger.
const claimRoot = ({ kind, table, key }: Resource): string => `
  CREATE TRIGGER IF NOT EXISTS "own-${kind}" AFTER INSERT ON ${table} BEGIN
    INSERT INTO project_resource_ownership (kind, resource_id, space_id)
    SELECT '${kind}', new.${key}, id FROM spaces WHERE is_default = 1 AND NOT EXISTS
      (SELECT 1 FROM project_resource_ownership WHERE kind = '${kind}' AND resource_id = new.${key});
  END;
`;
const claimOwned = ({ kind, table, key, ownerColumn, ownerKind }: OwnedResource): string => `
  CREATE TRIGGER IF NOT EXISTS "own-${kind}" AFTER INSERT ON ${table} BEGIN
    INSERT INTO project_resource_ownership (kind, resource_id, space_id)
    SELECT '${kind}', new.${key}, coalesce(
      (SELECT space_id FROM project_resource_ownership WHERE kind = '${ownerKind}' AND resource_id = new.${ownerColumn}), id)
    FROM spaces WHERE is_default = 1 AND NOT EXISTS
      (SELECT 1 FROM project_resource_ownership WHERE kind = '${kind}' AND resource_id = new.${key});
  END;
`;
const release = ({ kind, table, key }: Resource): string => `
  CREATE TRIGGER IF NOT EXISTS "disown-${kind}" AFTER DELETE ON ${table} BEGIN
    DELETE FROM project_resource_ownership WHERE kind = '${kind}' AND resource_id = old.${key};
  END;
`;

/** Whatever is created without a claim of a space lands in the default space, or in the space of its owner. */
export const createSpaceTables = (connection: Connection): void => {
  connection.execute(TABLES);
  connection.execute(ROOTS.map(claimRoot).join(''));
  connection.execute(OWNED_RESOURCES.map(claimOwned).join(''));
  // Every roster write deletes and inserts all agents, so their rows must outlive that.
  connection.execute(
    [...ROOTS, ...OWNED_RESOURCES]
      .filter((resource) => resource !== AGENT)
      .map(release)
      .join(''),
  );
};
