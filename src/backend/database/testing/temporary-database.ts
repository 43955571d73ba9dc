import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import { TevuDatabase } from '../tevu-database.ts';

let newDatabase: Buffer | null = null;

const newFolder = (): string => mkdtempSync(join(tmpdir(), 'tevu-database-'));

/** Made once: copying it is much faster. */
const createNewDatabase = (): Buffer => {
  const folder = newFolder();
  const database = new TevuDatabase({ userDataPath: folder });
  database.connection.row('SELECT 1');
  database.close();
  const content = readFileSync(join(folder, 'tevu.db'));
  rmSync(folder, { recursive: true });
  return content;
};

/** The real database, new and in a folder of its own, for one test. */
export const temporaryDatabase = (): TevuDatabase => {
  const folder = newFolder();
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  newDatabase ??= createNewDatabase();
  writeFileSync(join(folder, 'tevu.db'), newDatabase);
  const database = new TevuDatabase({ userDataPath: folder });
  onTestFinished(() => database.close());
  return database;
};
