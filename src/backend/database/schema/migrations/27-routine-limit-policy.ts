import type { SchemaMigration } from '../schema-migration.ts';
import { addMissingColumns } from '../table-changes.ts';

/** What a run does when the usage limit is reached: wait or skip. */
export const routineLimitPolicy: SchemaMigration = {
  version: 27,
  up: (connection) => {
    for (const table of ['projection_agent_routines', 'projection_channel_routines']) {
      addMissingColumns(connection, table, [`limit_policy TEXT NOT NULL DEFAULT 'wait'`]);
    }
  },
};
