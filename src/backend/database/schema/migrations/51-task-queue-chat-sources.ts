import type { SchemaMigration } from '../schema-migration.ts';

/** The chat message from which a run was started. */
export const taskQueueChatSources: SchemaMigration = {
  version: 51,
  tables: `
    CREATE TABLE IF NOT EXISTS task_queue_run_chat_sources (
      run_id TEXT PRIMARY KEY NOT NULL REFERENCES task_queue_run_authors (run_id),
      agent_id TEXT NOT NULL,
      thread_id TEXT NOT NULL,
      turn_id TEXT NOT NULL,
      message_id TEXT NOT NULL,
      delivery_id TEXT NOT NULL,
      message_version TEXT NOT NULL
    );
  `,
};
