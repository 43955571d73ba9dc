/*
 * Creates receipts for starting a run, for commands to a run and for reviews of an attempt. The
 * key of a receipt can be stored only once, so a repeated operation meets the row of the first,
 * and payload_hash shows whether the content was the same.
 */
import type { SchemaMigration } from '../schema-migration.ts';

/**
 * A run has one start receipt at most but any number of control receipts. An attempt can be the
 * previous one of a single review.
 */
export const taskQueueReceipts: SchemaMigration = {
  version: 49,
  tables: `
    CREATE TABLE IF NOT EXISTS task_queue_start_receipts (
      receipt_key TEXT PRIMARY KEY NOT NULL,
      run_id TEXT NOT NULL UNIQUE REFERENCES task_queue_runs (run_id),
      payload_hash TEXT NOT NULL
    );

    CREATE TABLE IF NOT EXISTS task_queue_control_receipts (
      operation_id TEXT PRIMARY KEY NOT NULL,
      run_id TEXT NOT NULL REFERENCES task_queue_runs (run_id),
      -- The run state that the command led to.
      state TEXT NOT NULL,
      -- Tells a repeat from another command under the same id.
      payload_hash TEXT NOT NULL,
      answer_json TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS task_queue_control_run ON task_queue_control_receipts (run_id, state);

    CREATE TABLE IF NOT EXISTS task_queue_review_receipts (
      operation_id TEXT PRIMARY KEY NOT NULL,
      previous_attempt_id TEXT NOT NULL UNIQUE REFERENCES task_queue_attempts (attempt_id),
      payload_hash TEXT NOT NULL,
      answer_json TEXT NOT NULL
    );
  `,
};
