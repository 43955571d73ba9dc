import { sourceText } from '@tevu/i18n/source-text';
import { createTevuLogger } from '../../core/logger.ts';
import type { Connection } from '../connection.ts';
import { assertForeignKeys, assertQuickCheck, type ForeignKeyViolations, readForeignKeyViolations } from './checks.ts';
import { BASELINE_SCHEMA_VERSION, MIGRATIONS } from './registry.ts';
import type { SchemaMigration } from './schema-migration.ts';

const logger = createTevuLogger('database');

/** What an upgrade is doing now: each of its steps can take long on a large database. */
export type UpgradeProgress =
  { readonly step: 'copy' | 'check' } | { readonly step: 'migrate'; readonly version: number; readonly latest: number };

export interface MigrationOptions {
  /** ISO-8601 in UTC; now when absent. */
  readonly appliedAt?: string;
  readonly defaultSpaceName?: string;
  /** Takes the copy from which an upgrade that went wrong can be undone; gets the version that was found. */
  readonly beforeUpgrade?: (version: number) => void;
  /** The application closed this database itself the last time. */
  readonly closedCleanly?: boolean;
  readonly onProgress?: (progress: UpgradeProgress) => void;
  readonly migrations?: readonly SchemaMigration[];
}

/** Brings the database to the schema of this build. Steps that have committed stay, whatever happens to the next. */
export const migrateTevuDatabase = (connection: Connection, options: MigrationOptions = {}): void => {
  const { onProgress = () => {}, migrations = MIGRATIONS } = options;
  const latest = migrations.at(-1)?.version ?? 0;
  validateMigrationRegistry(migrations);
  const migratedAt = options.appliedAt ?? new Date().toISOString();
  const spaceName = options.defaultSpaceName ?? sourceText('space.defaultName');
  if (!hasExistingSchema(connection)) {
    createLatestDatabase(connection, migrations, migratedAt, spaceName);
    assertQuickCheck(connection);
    return;
  }
  const versions = readAppliedVersions(connection);
  validateAppliedVersions(versions, latest);
  const current = versions.at(-1) ?? 0;
  const pending = migrations.filter(({ version }) => version > current);
  if (pending.length > 0) {
    onProgress({ step: 'copy' });
    options.beforeUpgrade?.(current);
    let violations = readForeignKeyViolations(connection);
    for (const migration of pending) {
      onProgress({ step: 'migrate', version: migration.version, latest });
      violations = runMigration(connection, migration, migratedAt, spaceName, violations);
    }
  }
  if (pending.length > 0 || options.closedCleanly !== true) {
    onProgress({ step: 'check' });
    assertQuickCheck(connection);
  }
};

const validateMigrationRegistry = (migrations: readonly SchemaMigration[]): void => {
  for (const [index, { version }] of migrations.entries()) {
    const expected = BASELINE_SCHEMA_VERSION + index;
    if (version !== expected) {
      throw new Error(
        `Tevu database migrations must be contiguous from version ${BASELINE_SCHEMA_VERSION}; expected ${expected}.`,
      );
    }
  }
};

const hasExistingSchema = (connection: Connection): boolean =>
  connection.row(`SELECT 1 FROM sqlite_schema WHERE type = 'table' LIMIT 1`) !== null;

const readAppliedVersions = (connection: Connection): number[] => {
  if (connection.row(`SELECT 1 FROM sqlite_schema WHERE name = 'schema_migrations'`) === null) return [];
  return connection.rows('SELECT version FROM schema_migrations ORDER BY version').map(({ version }) => {
    if (!Number.isInteger(version)) throw new Error('Tevu database contains an invalid schema migration version.');
    return Number(version);
  });
};

/** Versions below the baseline belong to older builds, which kept no complete list. */
const validateAppliedVersions = (versions: readonly number[], latest: number): void => {
  const newest = versions.at(-1) ?? 0;
  if (newest > latest) throw new Error(`Tevu database version ${newest} is newer than this application supports (${latest}).`);
  for (let version = BASELINE_SCHEMA_VERSION; version < newest; version += 1) {
    if (!versions.includes(version)) throw new Error(`Tevu database migration history is missing version ${version}.`);
  }
};

/** A new database goes through the same steps as an old one, so that both have the same schema. */
const createLatestDatabase = (
  connection: Connection,
  migrations: readonly SchemaMigration[],
  migratedAt: string,
  spaceName: string,
): void => {
  connection.transaction(() => {
    for (const migration of migrations) apply(connection, migration, migratedAt, spaceName);
    assertForeignKeys(connection, new Map());
  });
};

const apply = (connection: Connection, migration: SchemaMigration, migratedAt: string, spaceName: string): void => {
  if ('tables' in migration) connection.execute(migration.tables);
  else migration.up(connection, migratedAt, spaceName);
  connection.run('INSERT INTO schema_migrations (version, applied_at) VALUES (?, ?)', migration.version, migratedAt);
};

const runMigration = (
  connection: Connection,
  migration: SchemaMigration,
  migratedAt: string,
  spaceName: string,
  before: ForeignKeyViolations,
): ForeignKeyViolations => {
  const { disableForeignKeys, vacuumAfterCommit } = 'up' in migration ? migration : {};
  // SQLite ignores this switch inside a transaction.
  if (disableForeignKeys) connection.execute('PRAGMA foreign_keys = OFF');
  try {
    const violations = connection.transaction(() => {
      apply(connection, migration, migratedAt, spaceName);
      // New tables are empty, and the check reads every reference of the database.
      return 'tables' in migration ? before : assertForeignKeys(connection, before);
    });
    if (vacuumAfterCommit) compact(connection, migration.version);
    return violations;
  } catch (cause) {
    const message = `Tevu database migration to version ${migration.version} failed.`;
    logger.error(message, cause);
    throw new Error(message, { cause });
  } finally {
    if (disableForeignKeys) connection.execute('PRAGMA foreign_keys = ON');
  }
};

/** Gives freed space back to the disk. The step has committed, so a failure costs only that space. */
const compact = (connection: Connection, version: number): void => {
  try {
    const pages = connection.row(
      'SELECT freelist_count AS free, page_count AS total FROM pragma_freelist_count, pragma_page_count',
    );
    // The whole file is written anew, which is not worth it for little.
    if (pages === null || Number(pages.free) * 4 < Number(pages.total)) return;
    connection.execute('PRAGMA wal_checkpoint(TRUNCATE); VACUUM; PRAGMA wal_checkpoint(TRUNCATE);');
  } catch (failure) {
    logger.warn(`Tevu database migration to version ${version} succeeded, but VACUUM failed.`, failure);
  }
};
