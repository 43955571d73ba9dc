import { readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { sourceText } from '@tevu/i18n/source-text';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import type { Connection } from '../connection.ts';
import { databasePath, openConnection, openDatabase } from '../open-database.ts';
import { copyBeforeUpgrade } from '../upgrade-copy.ts';
import { type MigrationOptions, migrateTevuDatabase, type UpgradeProgress } from './migrate.ts';
import type { SchemaMigration } from './schema-migration.ts';

const NOTES: SchemaMigration = {
  version: 8,
  tables: `
    CREATE TABLE schema_migrations (version INTEGER PRIMARY KEY, applied_at TEXT);
    CREATE TABLE notes (id INTEGER PRIMARY KEY, parent INTEGER REFERENCES notes (id));
  `,
};
const step = (version: number, sql: string): SchemaMigration => ({ version, up: (connection) => connection.execute(sql) });

const open = async (folder?: string): Promise<Connection> => {
  const connection = openConnection(databasePath(folder ?? (await temporaryFolder())));
  onTestFinished(() => connection.close());
  return connection;
};
const versions = (connection: Connection): unknown[] =>
  connection.rows('SELECT version FROM schema_migrations').map(({ version }) => version);

test.each([
  [[8, 9, 10], [8, 9], 'version 10 is newer than this application supports (9)'],
  [[8, 10], [8, 9, 10], 'history is missing version 9'],
  [[8], [8, 10], 'must be contiguous from version 8; expected 9'],
])('a database with the versions %j is refused by an application with %j', async (applied, known, message) => {
  const connection = await open();
  migrateTevuDatabase(connection, { migrations: [NOTES] });
  for (const version of applied.slice(1)) connection.run(`INSERT INTO schema_migrations VALUES (?, '')`, version);
  const migrations = known.map((version) => (version === 8 ? NOTES : step(version, 'DROP TABLE notes')));
  expect(() => migrateTevuDatabase(connection, { migrations })).toThrow(message);
  expect(versions(connection)).toEqual(applied);
  expect(connection.rows('SELECT * FROM notes')).toEqual([]);
});

test('a step that breaks references leaves no trace, and old breaks are borne', async () => {
  const connection = await open();
  migrateTevuDatabase(connection, { migrations: [NOTES] });
  connection.execute('PRAGMA foreign_keys = OFF; INSERT INTO notes VALUES (1, 7); PRAGMA foreign_keys = ON;');
  const breaking: SchemaMigration = {
    version: 10,
    disableForeignKeys: true,
    up: (connection) => connection.execute('INSERT INTO notes VALUES (2, 8), (3, 8)'),
  };
  const options: MigrationOptions = { migrations: [NOTES, step(9, 'CREATE TABLE kept (id)'), breaking] };
  expect(() => migrateTevuDatabase(connection, options)).toThrow(
    expect.objectContaining({
      message: 'Tevu database migration to version 10 failed.',
      cause: new Error('Tevu database migration produced 2 foreign-key violation(s) in notes -> notes.'),
    }),
  );
  expect(versions(connection)).toEqual([8, 9]);
  expect(connection.rows('SELECT id FROM notes')).toHaveLength(1);
  expect(connection.row('PRAGMA foreign_keys')?.foreign_keys).toBe(1);
});

test('an upgrade begins with a copy, which a second try keeps unless the data has changed', async () => {
  const folder = await temporaryFolder();
  const connection = await open(folder);
  migrateTevuDatabase(connection, { migrations: [NOTES] });
  const backupsPath = join(folder, 'backups');
  const copy = join(backupsPath, 'tevu-v8-before-1.2.0_beta_2.db');
  const upgrade = (sql: string) => () =>
    migrateTevuDatabase(connection, {
      migrations: [NOTES, step(9, sql)],
      beforeUpgrade: (fromVersion) =>
        copyBeforeUpgrade(connection, {
          databasePath: databasePath(folder),
          backupsPath,
          fromVersion,
          appVersion: '1.2.0 beta/2',
        }),
    });
  const copiedNotes = () => {
    const copied = new DatabaseSync(copy, { readOnly: true });
    const notes = copied.prepare('SELECT id FROM notes').all();
    copied.close();
    return notes.length;
  };
  connection.run('INSERT INTO notes VALUES (1, NULL)');
  expect(upgrade('nonsense')).toThrow('version 9 failed');
  expect(copiedNotes()).toBe(1);
  expect(statSync(copy).mode & 0o777).toBe(0o600);

  const first = statSync(copy).ino;
  expect(upgrade('nonsense')).toThrow('version 9 failed');
  expect(statSync(copy).ino).toBe(first);

  connection.run('INSERT INTO notes VALUES (2, NULL)');
  upgrade('CREATE TABLE more (id)')();
  expect(copiedNotes()).toBe(2);
  expect(versions(connection)).toEqual([8, 9]);
});

test('only the newest copies are kept, and no upgrade starts without one', async () => {
  const folder = await temporaryFolder();
  const connection = await open(folder);
  const copyTo = (backupsPath: string, fromVersion: number) =>
    copyBeforeUpgrade(connection, { databasePath: databasePath(folder), backupsPath, fromVersion, appVersion: '1' });
  const backupsPath = join(folder, 'backups');
  for (const version of [1, 2, 3, 4, 5]) {
    copyTo(backupsPath, version);
    utimesSync(join(backupsPath, `tevu-v${version}-before-1.db`), version, version);
  }
  writeFileSync(join(backupsPath, 'my own copy.db'), '');
  copyTo(backupsPath, 6);
  expect(readdirSync(backupsPath).sort()).toEqual([
    'my own copy.db',
    'tevu-v4-before-1.db',
    'tevu-v5-before-1.db',
    'tevu-v6-before-1.db',
  ]);
  expect(() => copyTo(join(databasePath(folder), 'no folder'), 1)).toThrow('no folder');
});

test('a database is checked after an upgrade and when it was not closed', async () => {
  const userDataPath = await temporaryFolder();
  const stepsOf = (prepare: () => void = () => {}) => {
    prepare();
    const steps: UpgradeProgress['step'][] = [];
    openDatabase({ userDataPath }, ({ step }) => steps.push(step)).close();
    return steps;
  };
  const path = databasePath(userDataPath);
  stepsOf();
  expect(stepsOf()).toEqual([]);
  expect(stepsOf(() => writeFileSync(`${path}-wal`, ''))).toEqual(['check']);
  const content = readFileSync(path);
  content.fill(7, content.length - 4096 * 10);
  writeFileSync(path, content);
  expect(() => stepsOf(() => writeFileSync(`${path}-wal`, ''))).toThrow(sourceText('error.backend.databaseIntegrity'));
  expect(stepsOf, 'a second start').toThrow(sourceText('error.backend.databaseIntegrity'));
});
