/*
 * Creates the table of workflow triggers with the time when each is next due, and a second table
 * with the webhook route of a node. Both use workflow and node as their key, and both go with the
 * workflow.
 */
import type { SchemaMigration } from '../schema-migration.ts';

/**
 * A search for next_due_at up to some time passes over nulls, so a trigger that is never due again
 * is not found. A route_id leads to one node at most, over all workflows.
 */
export const workflowTriggers: SchemaMigration = {
  version: 39,
  tables: `
    CREATE TABLE IF NOT EXISTS workflow_triggers (
      workflow_id TEXT NOT NULL REFERENCES workflows (workflow_id) ON DELETE CASCADE,
      node_id TEXT NOT NULL,
      kind TEXT NOT NULL,
      schedule_json TEXT,
      -- Null: the computer's own.
      timezone TEXT,
      -- Null: never again.
      next_due_at TEXT,
      updated_at TEXT NOT NULL,
      PRIMARY KEY (workflow_id, node_id)
    );
    CREATE INDEX IF NOT EXISTS workflow_triggers_due ON workflow_triggers (next_due_at);

    -- Refers to no trigger row, because each save writes those anew.
    CREATE TABLE IF NOT EXISTS workflow_trigger_webhooks (
      workflow_id TEXT NOT NULL REFERENCES workflows (workflow_id) ON DELETE CASCADE,
      node_id TEXT NOT NULL,
      route_id TEXT NOT NULL UNIQUE,
      secret_ciphertext TEXT NOT NULL,
      url TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      PRIMARY KEY (workflow_id, node_id)
    );
  `,
};
