import type { SchemaMigration } from '../schema-migration.ts';

/** The time at which this version was applied is the start of the usage count. */
export const agentUsage: SchemaMigration = {
  version: 15,
  tables: `
    -- Insertion order counts. Rows are never deleted.
    CREATE TABLE IF NOT EXISTS agent_usage_records (
      agent_id TEXT NOT NULL,
      session_id TEXT NOT NULL,
      turn_id TEXT NOT NULL,
      provider TEXT NOT NULL,
      model TEXT NOT NULL,
      tokens_json TEXT NOT NULL,
      -- Null: the model has no known price.
      estimated_cost_usd REAL,
      cost_basis_json TEXT,
      occurred_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS agent_usage_date ON agent_usage_records (agent_id, occurred_at);
    CREATE INDEX IF NOT EXISTS agent_usage_time ON agent_usage_records (occurred_at);

    CREATE TABLE IF NOT EXISTS agent_usage_activity (
      agent_id TEXT NOT NULL,
      activity_id TEXT NOT NULL,
      -- Empty for messages.
      session_id TEXT NOT NULL,
      -- Empty outside a turn.
      turn_id TEXT NOT NULL,
      provider TEXT NOT NULL,
      model TEXT NOT NULL,
      kind TEXT NOT NULL,
      occurred_at TEXT NOT NULL,
      PRIMARY KEY (agent_id, activity_id)
    );
    CREATE INDEX IF NOT EXISTS agent_usage_activity_time ON agent_usage_activity (occurred_at);
  `,
};
