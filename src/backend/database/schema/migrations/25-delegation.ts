import type { SchemaMigration } from '../schema-migration.ts';

/** Trees of work that agents hand to each other. */
export const delegation: SchemaMigration = {
  version: 25,
  tables: `
    CREATE TABLE IF NOT EXISTS delegation_budget_requests (
      request_id TEXT PRIMARY KEY NOT NULL,
      idempotency_key TEXT NOT NULL,
      root_message_id TEXT NOT NULL,
      agent_id TEXT NOT NULL,
      thread_id TEXT,
      status TEXT NOT NULL,
      request_json TEXT NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS delegation_requests_root ON delegation_budget_requests (root_message_id);
    CREATE INDEX IF NOT EXISTS delegation_requests_key ON delegation_budget_requests (idempotency_key);

    CREATE TABLE IF NOT EXISTS delegation_autonomous_roots (
      agent_id TEXT NOT NULL,
      turn_id TEXT NOT NULL,
      -- Stands for the message that a turn of its own accord never had.
      root_message_id TEXT NOT NULL UNIQUE,
      PRIMARY KEY (agent_id, turn_id)
    );

    CREATE TABLE IF NOT EXISTS delegation_events (
      event_id TEXT PRIMARY KEY NOT NULL,
      root_message_id TEXT NOT NULL,
      -- Null for a refused handoff.
      delivery_id TEXT,
      parent_delivery_id TEXT,
      agent_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      reason TEXT,
      created_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS delegation_events_root ON delegation_events (root_message_id, created_at);
    CREATE INDEX IF NOT EXISTS delegation_events_time ON delegation_events (created_at);

    CREATE TABLE IF NOT EXISTS delegation_cancelled_roots (
      -- A root message, or "message:" and a parent message.
      root_id TEXT PRIMARY KEY NOT NULL,
      cancelled_at TEXT NOT NULL
    );
  `,
};
