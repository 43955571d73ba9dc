import type { SchemaMigration } from '../schema-migration.ts';

export const agentWaits: SchemaMigration = {
  version: 22,
  tables: `
    CREATE TABLE IF NOT EXISTS agent_waits (
      wait_id TEXT PRIMARY KEY NOT NULL,
      agent_id TEXT NOT NULL,
      note TEXT NOT NULL,
      request_delivery_id TEXT NOT NULL,
      request_text TEXT NOT NULL,
      -- Null: any routine run of the agent wakes it.
      routine_id TEXT,
      created_at TEXT NOT NULL,
      woken_at TEXT,
      wake_delivery_id TEXT
    );
    CREATE INDEX IF NOT EXISTS agent_waits_agent ON agent_waits (agent_id);
    CREATE INDEX IF NOT EXISTS agent_waits_wake ON agent_waits (wake_delivery_id);
  `,
};
