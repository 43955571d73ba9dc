import type { SchemaMigration } from '../schema-migration.ts';

export const customize: SchemaMigration = {
  version: 31,
  tables: `
    CREATE TABLE IF NOT EXISTS customize_state (
      id INTEGER PRIMARY KEY CHECK (id = 1),
      revision INTEGER NOT NULL CHECK (revision >= 0),
      schema_json TEXT NOT NULL CHECK (json_valid(schema_json))
    );

    CREATE TABLE IF NOT EXISTS customize_versions (
      version_id TEXT PRIMARY KEY NOT NULL,
      revision INTEGER NOT NULL CHECK (revision >= 0),
      kind TEXT NOT NULL CHECK (kind IN ('apply', 'manual', 'undo', 'restore', 'snapshot')),
      prompt TEXT,
      summary_json TEXT NOT NULL CHECK (json_valid(summary_json)),
      change_set_json TEXT CHECK (change_set_json IS NULL OR json_valid(change_set_json)),
      inverse_json TEXT CHECK (inverse_json IS NULL OR json_valid(inverse_json)),
      schema_json TEXT NOT NULL CHECK (json_valid(schema_json)),
      status TEXT NOT NULL DEFAULT 'applied' CHECK (status IN ('applied', 'undone')),
      created_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS customize_versions_recent ON customize_versions (created_at DESC);

    CREATE TABLE IF NOT EXISTS customize_trash (
      trash_id TEXT PRIMARY KEY NOT NULL,
      version_id TEXT NOT NULL,
      kind TEXT NOT NULL CHECK (kind IN ('entity', 'field', 'records')),
      entity TEXT NOT NULL,
      payload_json TEXT NOT NULL CHECK (json_valid(payload_json)),
      -- Where the rows wait, in agent-data.db.
      table_name TEXT,
      deleted_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS customize_trash_deleted ON customize_trash (deleted_at);
  `,
};
