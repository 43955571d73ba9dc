import type { SchemaMigration } from '../schema-migration.ts';

/** Input and output of tool steps with secrets masked, dropped by age and space. */
export const turnStepDetails: SchemaMigration = {
  version: 26,
  tables: `
    CREATE TABLE IF NOT EXISTS projection_turn_step_io (
      -- No reference: what a deleted thread leaves behind is swept later.
      thread_id TEXT NOT NULL,
      turn_id TEXT NOT NULL,
      item_id TEXT NOT NULL,
      tool_name TEXT NOT NULL,
      input_text TEXT,
      output_text TEXT,
      -- Size before the text was cut.
      input_total_bytes INTEGER NOT NULL,
      output_total_bytes INTEGER NOT NULL,
      exit_code INTEGER,
      secrets_masked INTEGER NOT NULL,
      state TEXT NOT NULL,
      created_at TEXT NOT NULL,
      PRIMARY KEY (thread_id, turn_id, item_id)
    );
    CREATE INDEX IF NOT EXISTS turn_step_io_time ON projection_turn_step_io (created_at);
  `,
};
