import { createTevuLogger } from '../../core/logger.ts';
import type { Connection } from '../connection.ts';
import { requiredNumberColumn } from '../rows.ts';
import { DamagedDatabaseError } from '../storage-failures.ts';

const logger = createTevuLogger('database');

/** How many references lead nowhere, by pair of tables. */
export type ForeignKeyViolations = ReadonlyMap<string, number>;

/** Compared by pair of tables, because a rebuild numbers rows and keys anew. */
export const readForeignKeyViolations = (connection: Connection): ForeignKeyViolations =>
  new Map(
    connection
      .rows(`SELECT "table", parent, count(*) AS count FROM pragma_foreign_key_check GROUP BY "table", parent`)
      .map((row) => [`${row.table} -> ${row.parent}`, requiredNumberColumn(row, 'count')]),
  );

/** Old violations are tolerated, new ones are not. Answers the counts for the next comparison. */
export const assertForeignKeys = (connection: Connection, before: ForeignKeyViolations): ForeignKeyViolations => {
  const now = readForeignKeyViolations(connection);
  const added = [...now]
    .map(([reference, count]) => ({ reference, count: count - (before.get(reference) ?? 0) }))
    .filter(({ count }) => count > 0);
  if (added.length === 0) return now;
  const total = added.reduce((sum, { count }) => sum + count, 0);
  const references = added.map(({ reference }) => reference).join(', ');
  throw new Error(`Tevu database migration produced ${total} foreign-key violation(s) in ${references}.`);
};

export const assertQuickCheck = (connection: Connection): void => {
  const problems = connection.rows('PRAGMA quick_check(20)').map((row) => row.quick_check);
  if (problems.length === 1 && problems[0] === 'ok') return;
  logger.error('The Tevu database failed its integrity check.', problems);
  throw new DamagedDatabaseError();
};
