import type { SchemaMigration } from '../schema-migration.ts';

/** The delivery that continues an attempt which waited for an event. */
export const taskQueueContinuations: SchemaMigration = {
  version: 48,
  tables: `
    CREATE TABLE IF NOT EXISTS task_queue_continuation_deliveries (
      attempt_id TEXT PRIMARY KEY NOT NULL,
      message_id TEXT NOT NULL UNIQUE,
      delivery_id TEXT NOT NULL UNIQUE,
      FOREIGN KEY (attempt_id) REFERENCES task_queue_waits (attempt_id),
      FOREIGN KEY (attempt_id) REFERENCES task_queue_initial_deliveries (attempt_id)
    );
  `,
};
