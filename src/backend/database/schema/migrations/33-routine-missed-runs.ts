import type { SchemaMigration } from '../schema-migration.ts';
import { addMissingColumns } from '../table-changes.ts';

/** What becomes of runs that fell due while the application was closed: skip them, or run once. */
export const routineMissedRuns: SchemaMigration = {
  version: 33,
  up: (connection) => {
    for (const table of ['projection_agent_routines', 'projection_channel_routines']) {
      addMissingColumns(connection, table, [`missed_policy TEXT NOT NULL DEFAULT 'skip'`]);
    }
    for (const table of ['projection_routine_runs', 'projection_channel_routine_runs']) {
      addMissingColumns(connection, table, ['missed_count INTEGER', 'missed_until TEXT']);
    }
  },
};
