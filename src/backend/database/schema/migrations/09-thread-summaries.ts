import type { SchemaMigration } from '../schema-migration.ts';

/** Summaries of the older messages of a thread. */
export const threadSummaries: SchemaMigration = {
  version: 9,
  tables: `
    CREATE TABLE IF NOT EXISTS projection_thread_summaries (
      summary_id TEXT PRIMARY KEY NOT NULL,
      thread_id TEXT NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
      through_message_id TEXT,
      summary_text TEXT NOT NULL,
      estimated_tokens INTEGER NOT NULL,
      created_at TEXT NOT NULL,
      last_event_sequence INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS thread_summaries_latest ON projection_thread_summaries (thread_id, created_at);
  `,
};
