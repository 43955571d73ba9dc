/*
 * Brings an existing database under one default space. It first makes sure that the space tables
 * and the space exist, then enters that space as the owner of the legacy handles, the root
 * resources and the resources whose owner is found. Ownership that is already recorded stays,
 * because each insert passes over conflicts. What lacks its owner, or breaks a foreign key, goes
 * into the repairs table.
 */
import { randomUUID } from 'node:crypto';
import type { Connection } from '../../connection.ts';
import { requiredStringColumn } from '../../rows.ts';
import type { SchemaMigration } from '../schema-migration.ts';
import { createSpaceTables, LEGACY_HANDLES, OWNED_RESOURCES, ROOTS } from '../spaces.ts';

/** Makes the default space and gives it everything that belongs to no space. Orphans are noted down, never deleted. */
export const defaultSpace: SchemaMigration = {
  version: 56,
  up: (connection, migratedAt, defaultSpaceName) => {
    createSpaceTables(connection);
    const spaceId = defaultSpaceId(connection, migratedAt, defaultSpaceName);
    for (const handle of LEGACY_HANDLES) {
      connection.run(
        `INSERT INTO project_resource_ownership (kind, resource_id, space_id) VALUES (?, 'legacy', ?) ON CONFLICT DO NOTHING`,
        handle,
        spaceId,
      );
    }
    // Names of tables and columns cannot be bound as parameters, so they are put into the SQL from
    // the imported lists. WHERE true is needed: without it SQLite would read ON CONFLICT as the ON
    // of a join.
    for (const { kind, table, key } of ROOTS) {
      connection.run(
        `INSERT INTO project_resource_ownership (kind, resource_id, space_id)
         SELECT ?, ${key}, ? FROM ${table} WHERE true ON CONFLICT DO NOTHING`,
        kind,
        spaceId,
      );
    }
    // Both statements test the same set of owners. A row with the owner a1 goes to the space if a1
    // is in the owner table; otherwise it is noted as missing-owner.
    for (const { kind, table, key, ownerColumn, ownerTable, ownerKey } of OWNED_RESOURCES) {
      const owners = `(SELECT ${ownerKey} FROM ${ownerTable})`;
      connection.run(
        `INSERT INTO project_resource_ownership (kind, resource_id, space_id)
         SELECT ?, ${key}, ? FROM ${table} WHERE ${ownerColumn} IN ${owners} ON CONFLICT DO NOTHING`,
        kind,
        spaceId,
      );
      connection.run(
        `INSERT INTO project_resource_repairs (kind, resource_id, reason, created_at)
         SELECT ?, ${key}, 'missing-owner', ? FROM ${table} WHERE ${ownerColumn} NOT IN ${owners} ON CONFLICT DO NOTHING`,
        kind,
        migratedAt,
      );
    }
    // The check yields a row for each broken reference. Row 12 of a table t becomes the kind
    // 'table:t' with the id '12'; the column name is quoted because table is an SQL keyword.
    connection.run(
      `INSERT INTO project_resource_repairs (kind, resource_id, reason, created_at)
       SELECT 'table:' || "table", CAST(rowid AS TEXT), 'foreign-key', ? FROM pragma_foreign_key_check
       WHERE true ON CONFLICT DO NOTHING`,
      migratedAt,
    );
  },
};

/**
 * Gives the id of the default space. One that exists is taken as it is, with its own name, so that
 * no second default is made.
 */
const defaultSpaceId = (connection: Connection, migratedAt: string, name: string): string => {
  const existing = connection.row('SELECT id FROM spaces WHERE is_default = 1');
  if (existing !== null) return requiredStringColumn(existing, 'id');
  const id = randomUUID();
  connection.run(
    `INSERT INTO spaces (id, name, state, revision, created_at, updated_at, archived_at, is_default)
     VALUES (:id, :name, 'active', 0, :migratedAt, :migratedAt, NULL, 1)`,
    { id, name, migratedAt },
  );
  return id;
};
