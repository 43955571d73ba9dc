/*
 * Creates the records of what an attempt waits for, of its first delivery, and of the threads that
 * belong to an item. An attempt has at most one wait and one first delivery.
 */
import type { SchemaMigration } from '../schema-migration.ts';

/**
 * The pair of item and executor is unique only where the executor is known: an item can have
 * several threads with a null executor, but one at most for each named executor.
 */
export const taskQueueWaits: SchemaMigration = {
  version: 47,
  tables: `
    CREATE TABLE IF NOT EXISTS task_queue_waits (
      wait_id TEXT PRIMARY KEY NOT NULL,
      attempt_id TEXT NOT NULL UNIQUE REFERENCES task_queue_attempts (attempt_id),
      original_delivery_id TEXT NOT NULL,
      source_kind TEXT NOT NULL,
      source_id TEXT NOT NULL,
      event_id TEXT,
      delivery_settled INTEGER NOT NULL DEFAULT 0,
      continuation_key TEXT
    );

    CREATE TABLE IF NOT EXISTS task_queue_initial_deliveries (
      attempt_id TEXT PRIMARY KEY NOT NULL REFERENCES task_queue_attempts (attempt_id),
      message_id TEXT NOT NULL UNIQUE,
      delivery_id TEXT NOT NULL UNIQUE
    );

    -- The thread may be deleted, so it is not referred to.
    CREATE TABLE IF NOT EXISTS task_queue_item_threads (
      item_id TEXT NOT NULL REFERENCES task_queue_items (item_id),
      thread_id TEXT NOT NULL,
      -- Null on links older than executors.
      executor_id TEXT,
      PRIMARY KEY (item_id, thread_id),
      UNIQUE (item_id, executor_id)
    );
  `,
};
