/*
 * Creates the tables for the runs of a workflow and for the steps that belong to them. A step
 * refers to its workflow and, unless it ran alone, also to its run; deleting either one takes the
 * step along. The two partial indexes hold only open rows, so finding unfinished work stays quick
 * however long the history grows.
 */
import type { SchemaMigration } from '../schema-migration.ts';

/**
 * SQLite treats nulls as distinct in a UNIQUE constraint: a second run of a workflow with the key
 * 'a' is refused, while runs without a key never clash. AUTOINCREMENT does not give the sequence
 * of a deleted step to a new one. SQLite uses a partial index only if the query's own condition
 * implies the index's, so a new open status has to be added to both.
 */
export const workflowRuns: SchemaMigration = {
  version: 41,
  tables: `
    CREATE TABLE IF NOT EXISTS workflow_runs (
      run_id TEXT PRIMARY KEY NOT NULL,
      workflow_id TEXT NOT NULL REFERENCES workflows (workflow_id) ON DELETE CASCADE,
      number INTEGER NOT NULL,
      trigger_node_id TEXT,
      from_node_id TEXT,
      source TEXT NOT NULL,
      scheduled_for TEXT,
      idempotency_key TEXT,
      graph_revision INTEGER NOT NULL,
      -- The run follows this copy, whatever becomes of the workflow.
      graph_json TEXT NOT NULL,
      payload TEXT,
      status TEXT NOT NULL,
      error TEXT,
      started_at TEXT NOT NULL,
      ended_at TEXT,
      updated_at TEXT NOT NULL,
      UNIQUE (workflow_id, idempotency_key),
      UNIQUE (workflow_id, number)
    );
    CREATE INDEX IF NOT EXISTS workflow_runs_recent ON workflow_runs (workflow_id, started_at DESC, run_id DESC);
    CREATE INDEX IF NOT EXISTS workflow_runs_open
      ON workflow_runs (workflow_id) WHERE status IN ('running', 'approval', 'stopping');

    CREATE TABLE IF NOT EXISTS workflow_steps (
      sequence INTEGER PRIMARY KEY AUTOINCREMENT,
      step_id TEXT NOT NULL UNIQUE,
      workflow_id TEXT NOT NULL REFERENCES workflows (workflow_id) ON DELETE CASCADE,
      -- Null: the step ran alone.
      run_id TEXT REFERENCES workflow_runs (run_id) ON DELETE CASCADE,
      node_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      attempt INTEGER NOT NULL,
      request_id TEXT NOT NULL,
      agent_id TEXT,
      status TEXT NOT NULL,
      delivery_id TEXT,
      turn_id TEXT,
      input TEXT NOT NULL,
      output TEXT,
      branch TEXT,
      error TEXT,
      started_at TEXT,
      ended_at TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      UNIQUE (workflow_id, request_id)
    );
    CREATE INDEX IF NOT EXISTS workflow_steps_run ON workflow_steps (run_id, node_id);
    CREATE INDEX IF NOT EXISTS workflow_steps_recent ON workflow_steps (workflow_id, created_at);
    CREATE INDEX IF NOT EXISTS workflow_steps_delivery ON workflow_steps (delivery_id);
    CREATE INDEX IF NOT EXISTS workflow_steps_open
      ON workflow_steps (workflow_id) WHERE status IN ('running', 'approval');
  `,
};
