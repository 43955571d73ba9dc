/*
 * Creates the records of webhook deliveries that came in and of texts that output steps sent out.
 * A receipt is unique by workflow, node and delivery, so a delivery that arrives twice cannot get
 * two. Its run_id is no foreign key, so the receipt outlives the run, whereas an output delivery
 * goes with its step.
 */
import type { SchemaMigration } from '../schema-migration.ts';

export const workflowDeliveries: SchemaMigration = {
  version: 42,
  tables: `
    CREATE TABLE IF NOT EXISTS workflow_webhook_receipts (
      receipt_id TEXT PRIMARY KEY NOT NULL,
      workflow_id TEXT NOT NULL REFERENCES workflows (workflow_id) ON DELETE CASCADE,
      node_id TEXT NOT NULL,
      delivery_id TEXT NOT NULL,
      status TEXT NOT NULL,
      reason TEXT,
      run_id TEXT,
      received_at TEXT NOT NULL,
      UNIQUE (workflow_id, node_id, delivery_id)
    );
    CREATE INDEX IF NOT EXISTS workflow_webhook_receipts_received ON workflow_webhook_receipts (received_at);

    -- What an output step posted to a place outside.
    CREATE TABLE IF NOT EXISTS workflow_output_deliveries (
      step_id TEXT PRIMARY KEY NOT NULL REFERENCES workflow_steps (step_id) ON DELETE CASCADE,
      connection_id TEXT NOT NULL,
      place_id TEXT NOT NULL,
      text TEXT NOT NULL,
      status TEXT NOT NULL,
      reason TEXT,
      sent_at TEXT,
      updated_at TEXT NOT NULL
    );
  `,
};
