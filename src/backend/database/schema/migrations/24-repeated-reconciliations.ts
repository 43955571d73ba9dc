import { deleteRepeatedMailboxReconciliations } from '../history-compaction.ts';
import type { SchemaMigration } from '../schema-migration.ts';

export const repeatedReconciliations: SchemaMigration = {
  version: 24,
  vacuumAfterCommit: true,
  up: deleteRepeatedMailboxReconciliations,
};
