import type { SchemaMigration } from '../schema-migration.ts';

/** Insertion order counts. */
export const routineCheckHistory: SchemaMigration = {
  version: 54,
  tables: `
    CREATE TABLE IF NOT EXISTS routine_check_entries (
      entry_id TEXT PRIMARY KEY NOT NULL,
      routine_id TEXT NOT NULL REFERENCES projection_agent_routines (routine_id) ON DELETE CASCADE,
      -- Of the latest check that the entry stands for.
      at TEXT NOT NULL,
      result TEXT NOT NULL,
      -- How many equal checks in a row it stands for.
      count INTEGER NOT NULL DEFAULT 1,
      summary TEXT,
      error_json TEXT,
      run_id TEXT,
      deferred_until TEXT
    );
    CREATE INDEX IF NOT EXISTS routine_check_entries_recent ON routine_check_entries (routine_id, at);
  `,
};
