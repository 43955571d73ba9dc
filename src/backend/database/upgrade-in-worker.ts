import { existsSync, statSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { Worker } from 'node:worker_threads';
import { type DatabaseOptions, databasePath } from './open-database.ts';
import type { UpgradeProgress } from './schema/migrate.ts';
import { LATEST_SCHEMA_VERSION } from './schema/registry.ts';

/** Upgrading or checking a smaller file takes less time than a person notices. */
const LARGE_DATABASE_BYTES = 32 * 1024 * 1024;

/** Whether opening the database now would hold up the main loop: it is large, and must be upgraded or checked. */
export const takesLongToOpen = (userDataPath: string): boolean => {
  const path = databasePath(userDataPath);
  const size = statSync(path, { throwIfNoEntry: false })?.size ?? 0;
  if (size < LARGE_DATABASE_BYTES) return false;
  if (existsSync(`${path}-wal`)) return true;
  const database = new DatabaseSync(path);
  try {
    return database.prepare('SELECT max(version) AS version FROM schema_migrations').get()?.version !== LATEST_SCHEMA_VERSION;
  } catch {
    // A database from before there were versions, or a broken one.
    return true;
  } finally {
    database.close();
  }
};

/** Does the long work of an opening in a thread, so that the main loop can show how far it is. */
export const upgradeInWorker = (
  options: DatabaseOptions,
  onProgress: (progress: UpgradeProgress) => void,
  signal: AbortSignal,
): Promise<void> =>
  new Promise((resolve, reject) => {
    const worker = new Worker(new URL('./upgrade-worker.ts', import.meta.url), { workerData: options });
    signal.addEventListener('abort', () => worker.terminate());
    worker.on('message', onProgress);
    worker.on('error', reject);
    worker.on('exit', () => resolve());
  });
