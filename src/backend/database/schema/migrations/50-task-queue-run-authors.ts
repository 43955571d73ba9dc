import type { SchemaMigration } from '../schema-migration.ts';

/** Who started a run, and from which state of the queue. */
export const taskQueueRunAuthors: SchemaMigration = {
  version: 50,
  tables: `
    CREATE TABLE IF NOT EXISTS task_queue_run_authors (
      run_id TEXT PRIMARY KEY NOT NULL REFERENCES task_queue_runs (run_id),
      receipt_key TEXT NOT NULL UNIQUE REFERENCES task_queue_start_receipts (receipt_key),
      version INTEGER NOT NULL CHECK (version = 1),
      host_id TEXT NOT NULL,
      space_id TEXT NOT NULL REFERENCES spaces (id),
      author_kind TEXT NOT NULL CHECK (author_kind IN ('desktopAccount', 'teamMember')),
      author_id TEXT NOT NULL,
      queue_id TEXT NOT NULL REFERENCES task_queues (queue_id),
      queue_revision INTEGER NOT NULL CHECK (queue_revision >= 0),
      executor_id TEXT NOT NULL,
      action_id TEXT NOT NULL
    );
  `,
};
