/*
 * Creates the runs of a task queue, the items that each run takes on, and the attempts at those
 * items. Rows have to be written in that order, because each table refers to the one before it.
 */
import type { SchemaMigration } from '../schema-migration.ts';

/**
 * An attempt refers to run and item as a pair: one for run r1 and item i2 is refused until that
 * pair is in task_queue_run_items. The pair is not unique among attempts, so an item can be tried
 * several times in one run.
 */
export const taskQueueRuns: SchemaMigration = {
  version: 46,
  tables: `
    CREATE TABLE IF NOT EXISTS task_queue_runs (
      run_id TEXT PRIMARY KEY NOT NULL,
      queue_id TEXT NOT NULL REFERENCES task_queues (queue_id),
      executor_id TEXT NOT NULL,
      -- The person for whom it works.
      principal_id TEXT NOT NULL,
      state TEXT NOT NULL DEFAULT 'running',
      pause_requested INTEGER NOT NULL DEFAULT 0
    );
    CREATE INDEX IF NOT EXISTS task_queue_runs_queue ON task_queue_runs (queue_id);

    CREATE TABLE IF NOT EXISTS task_queue_run_items (
      run_id TEXT NOT NULL REFERENCES task_queue_runs (run_id),
      item_id TEXT NOT NULL REFERENCES task_queue_items (item_id),
      position INTEGER NOT NULL,
      PRIMARY KEY (run_id, item_id)
    );

    CREATE TABLE IF NOT EXISTS task_queue_attempts (
      attempt_id TEXT PRIMARY KEY NOT NULL,
      run_id TEXT NOT NULL,
      item_id TEXT NOT NULL,
      state TEXT NOT NULL DEFAULT 'in_flight',
      terminal_outcome TEXT,
      advance_json TEXT,
      stop_json TEXT,
      FOREIGN KEY (run_id, item_id) REFERENCES task_queue_run_items (run_id, item_id)
    );
    CREATE INDEX IF NOT EXISTS task_queue_attempts_run ON task_queue_attempts (run_id, item_id);
    CREATE INDEX IF NOT EXISTS task_queue_attempts_item ON task_queue_attempts (item_id);
  `,
};
