import type { SchemaMigration } from '../schema-migration.ts';

/** What a routine looks at before a scheduled run. */
export const routineChecks: SchemaMigration = {
  version: 36,
  tables: `
    CREATE TABLE IF NOT EXISTS routine_checks (
      routine_id TEXT PRIMARY KEY NOT NULL REFERENCES projection_agent_routines (routine_id) ON DELETE CASCADE,
      check_json TEXT NOT NULL,
      seen_json TEXT,
      pending_run_id TEXT,
      -- Becomes seen_json once the run that the news started has succeeded.
      pending_json TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS routine_checks_run ON routine_checks (pending_run_id);
  `,
};
