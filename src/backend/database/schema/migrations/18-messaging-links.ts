import type { SchemaMigration } from '../schema-migration.ts';

/** Links of messenger chats to the threads in which agents answer them. */
export const messagingLinks: SchemaMigration = {
  version: 18,
  tables: `
    CREATE TABLE IF NOT EXISTS projection_messaging_threads (
      link_id TEXT PRIMARY KEY NOT NULL,
      agent_id TEXT NOT NULL,
      thread_id TEXT NOT NULL UNIQUE REFERENCES projection_threads (thread_id)
    );
    CREATE INDEX IF NOT EXISTS messaging_threads_agent ON projection_messaging_threads (agent_id);

    CREATE TABLE IF NOT EXISTS projection_messaging_connections (
      connection_id TEXT PRIMARY KEY NOT NULL,
      orchestrator_agent_id TEXT
    );
  `,
};
