import { chmodSync, closeSync, fsyncSync, mkdirSync, openSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { sourceText } from '@tevu/i18n/source-text';
import type { Connection } from './connection.ts';

const KEPT_COPIES = 3;
const COPY_NAME = /^tevu-v\d+-before-.+\.db$/;

interface UpgradeCopy {
  readonly databasePath: string;
  readonly backupsPath: string;
  readonly fromVersion: number;
  readonly appVersion: string;
}

const modifiedAt = (path: string): number => statSync(path, { throwIfNoEntry: false })?.mtimeMs ?? 0;

/**
 * Copies the database before an upgrade changes it, and keeps the newest few of these copies. An upgrade that failed is tried
 * again with the copy that it has, unless the data has changed since.
 */
export const copyBeforeUpgrade = (connection: Connection, copy: UpgradeCopy): void => {
  const { databasePath, backupsPath, fromVersion, appVersion } = copy;
  const safeVersion = appVersion.replaceAll(/[^A-Za-z0-9.+-]/g, '_');
  const target = join(backupsPath, `tevu-v${fromVersion}-before-${safeVersion}.db`);
  const partial = `${target}.partial`;
  try {
    // Moves every change into the file, so that its time tells the newest one.
    connection.execute('PRAGMA wal_checkpoint(TRUNCATE)');
    if (modifiedAt(target) >= modifiedAt(databasePath)) return;
    mkdirSync(backupsPath, { recursive: true, mode: 0o700 });
    rmSync(partial, { force: true });
    connection.run('VACUUM INTO ?', partial);
    chmodSync(partial, 0o600);
    flush(partial);
    renameSync(partial, target);
  } catch (cause) {
    try {
      rmSync(partial, { force: true });
    } catch {
      // The failure of the copy says more.
    }
    throw new Error(sourceText('error.backend.databaseBackupFailed', { path: target }), { cause });
  }
  deleteOldCopies(backupsPath);
};

const flush = (path: string): void => {
  const file = openSync(path, 'r+');
  try {
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
};

const deleteOldCopies = (folder: string): void => {
  const newestFirst = readdirSync(folder)
    .filter((name) => COPY_NAME.test(name))
    .map((name) => join(folder, name))
    .sort((one, other) => modifiedAt(other) - modifiedAt(one));
  for (const path of newestFirst.slice(KEPT_COPIES)) {
    try {
      rmSync(path, { force: true });
    } catch {
      // Another program holds it; the next upgrade tries again.
    }
  }
};
