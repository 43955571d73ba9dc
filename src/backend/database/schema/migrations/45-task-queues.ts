/*
 * Creates task queues, each within a host and a space, and the items in them, which start out as
 * waiting. No reference here cascades: where foreign keys are enforced, a queue with items cannot
 * be deleted, nor a space with queues.
 */
import type { SchemaMigration } from '../schema-migration.ts';

export const taskQueues: SchemaMigration = {
  version: 45,
  tables: `
    CREATE TABLE IF NOT EXISTS task_queues (
      queue_id TEXT PRIMARY KEY NOT NULL,
      host_id TEXT NOT NULL,
      space_id TEXT NOT NULL REFERENCES spaces (id),
      -- The queue's name.
      patch_label TEXT NOT NULL,
      -- Only ever rises.
      revision INTEGER NOT NULL DEFAULT 0
    );
    CREATE INDEX IF NOT EXISTS task_queues_space ON task_queues (host_id, space_id);

    CREATE TABLE IF NOT EXISTS task_queue_items (
      item_id TEXT PRIMARY KEY NOT NULL,
      queue_id TEXT NOT NULL REFERENCES task_queues (queue_id),
      title TEXT NOT NULL,
      brief TEXT NOT NULL,
      state TEXT NOT NULL DEFAULT 'waiting'
    );
    CREATE INDEX IF NOT EXISTS task_queue_items_queue ON task_queue_items (queue_id);
  `,
};
