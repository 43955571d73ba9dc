/*
 * Adds four columns for the order of messages, runs refreshThreadOrder for each thread, and then
 * builds the index over them.
 */
import { refreshThreadOrder } from '../../message-order.ts';
import { requiredStringColumn } from '../../rows.ts';
import type { SchemaMigration } from '../schema-migration.ts';
import { addMissingColumns } from '../table-changes.ts';

/** Each message keeps its place in the shown conversation, so that pages are read through an index. */
export const messageOrder: SchemaMigration = {
  version: 40,
  up: (connection) => {
    addMissingColumns(connection, 'projection_thread_messages', [
      'group_id TEXT',
      'group_start TEXT',
      'group_first INTEGER',
      'turn_rank INTEGER',
    ]);
    // The columns have to be there before a thread is put in order.
    for (const row of connection.rows('SELECT thread_id FROM projection_threads')) {
      refreshThreadOrder(connection, requiredStringColumn(row, 'thread_id'));
    }
    // Built after the loop, so that it need not be kept up to date while threads are put in order.
    connection.execute(`
      CREATE INDEX IF NOT EXISTS thread_messages_order ON projection_thread_messages
        (thread_id, group_start, group_first, group_id, turn_rank, created_at, ordinal, message_id);
    `);
  },
};
