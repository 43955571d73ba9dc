import type { SchemaMigration } from '../schema-migration.ts';
import { addMissingColumns } from '../table-changes.ts';

/** Null for a run that the schedule or a person started. */
export const routineRunSource: SchemaMigration = {
  version: 35,
  up: (connection) => {
    for (const table of ['projection_routine_runs', 'projection_channel_routine_runs']) {
      addMissingColumns(connection, table, ['run_source TEXT']);
    }
  },
};
