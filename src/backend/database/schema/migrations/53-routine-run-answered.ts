/*
 * Adds the answered column to both tables of routine runs.
 */
import type { SchemaMigration } from '../schema-migration.ts';
import { addMissingColumns } from '../table-changes.ts';

/** Whether the run gave an answer. */
export const routineRunAnswered: SchemaMigration = {
  version: 53,
  up: (connection) => {
    for (const table of ['projection_routine_runs', 'projection_channel_routine_runs']) {
      // SQLite adds a NOT NULL column only with a default that is not null; runs already stored
      // get 0.
      addMissingColumns(connection, table, ['answered INTEGER NOT NULL DEFAULT 0']);
    }
  },
};
