import type { SchemaMigration } from '../schema-migration.ts';

/** Side threads (tasks) of agents, beside their rows in projection_threads. */
export const agentThreads: SchemaMigration = {
  version: 21,
  tables: `
    CREATE TABLE IF NOT EXISTS projection_agent_threads (
      thread_id TEXT PRIMARY KEY NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
      agent_id TEXT NOT NULL,
      -- Set only on threads taken over from the older task store.
      legacy_task_id TEXT,
      origin TEXT NOT NULL,
      title TEXT NOT NULL,
      title_source TEXT NOT NULL,
      outcome TEXT,
      error TEXT,
      created_at TEXT NOT NULL,
      -- Moves when a turn starts.
      updated_at TEXT NOT NULL,
      archived_at TEXT,
      last_event_sequence INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS agent_threads_agent ON projection_agent_threads (agent_id);
    CREATE INDEX IF NOT EXISTS agent_threads_legacy ON projection_agent_threads (legacy_task_id);
  `,
};
