import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { sourceText } from '@tevu/i18n/source-text';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../core/testing/temporary-folder.ts';
import { DatabaseCore } from './database-core.ts';
import { databasePath } from './open-database.ts';

const damaged = sourceText('error.backend.databaseIntegrity');
const WRITE = `INSERT INTO file_deletion_outbox (id, path, event_type, created_at) VALUES (?, '', '', '')`;
const openIn = (userDataPath: string, onDamage = () => {}) =>
  new DatabaseCore({ userDataPath }, { onRequest: () => {}, onDamage });

test('damage that shows during use ends all writing, is told once, and makes the next start check the file', async () => {
  const folder = await temporaryFolder();
  const before = openIn(folder);
  const page = Number(before.connection.row(`SELECT rootpage FROM sqlite_schema WHERE name = 'projection_threads'`)?.rootpage);
  before.close();
  const content = readFileSync(databasePath(folder));
  content.fill(7, (page - 1) * 4096, page * 4096);
  writeFileSync(databasePath(folder), content);

  let told = 0;
  const database = openIn(folder, () => (told += 1));
  const readThreads = () => database.connection.rows('SELECT * FROM projection_threads');
  expect(readThreads).toThrow(damaged);
  expect(readThreads).toThrow(damaged);
  expect(() => database.connection.run(WRITE, 'a')).toThrow(damaged);
  expect(() => database.transaction(() => {})).toThrow(damaged);
  expect(database.connection.row('SELECT count(*) AS count FROM schema_migrations')?.count).toBeGreaterThan(0);
  expect(told).toBe(1);
  database.close();
  expect(() => openIn(folder).connection).toThrow(damaged);
});

test('an empty file is a new database only where nothing was used yet', async () => {
  const folder = await temporaryFolder();
  const open = () => {
    writeFileSync(databasePath(folder), '');
    const database = openIn(folder);
    database.connection.row('SELECT 1');
    database.close();
  };
  open();
  writeFileSync(join(folder, 'local-account.json'), '{}');
  expect(open).toThrow(damaged);
  expect(readFileSync(databasePath(folder))).toHaveLength(0);
});

test('a full disk is called by its name, and writing goes on when there is room', async () => {
  const { connection } = openIn(await temporaryFolder());
  const write = () => connection.run(WRITE, 'a'.repeat(100_000));
  connection.row('PRAGMA max_page_count = 1');
  expect(write).toThrow(sourceText('error.kind.storage'));
  connection.row('PRAGMA max_page_count = 100000');
  expect(write).not.toThrow();
});
