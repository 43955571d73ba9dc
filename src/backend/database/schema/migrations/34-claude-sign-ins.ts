import type { SchemaMigration } from '../schema-migration.ts';
import { addMissingColumns } from '../table-changes.ts';

export const claudeSignIns: SchemaMigration = {
  version: 34,
  up: (connection) =>
    addMissingColumns(connection, 'claude_proxy_policies', [
      `signin_attempts TEXT NOT NULL DEFAULT '[]'
         CHECK (json_valid(signin_attempts) AND json_type(signin_attempts) = 'array')`,
    ]),
};
