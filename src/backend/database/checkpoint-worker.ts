/**
 * Moves new writes from the log into the database file. That waits for the disk, which the main loop must not do while
 * agents stream. The connection closes each time, so that the one of the main loop closes last and leaves a clean end.
 */
import { statSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { workerData } from 'node:worker_threads';

const INTERVAL_MS = 500;
const PASSES = 10;
const WORTHWHILE_BYTES = 2 * 1024 * 1024;

const path: string = workerData;

setInterval(() => {
  const size = statSync(`${path}-wal`, { throwIfNoEntry: false })?.size ?? 0;
  if (size < WORTHWHILE_BYTES) return;
  const database = new DatabaseSync(path);
  const checkpoint = database.prepare('PRAGMA wal_checkpoint(PASSIVE)');
  // The log starts again from its beginning only when a pass has caught up with the writes made meanwhile.
  let moved: unknown = null;
  for (let pass = 0; pass < PASSES; pass += 1) {
    const { checkpointed } = checkpoint.get() ?? {};
    if (checkpointed === moved) break;
    moved = checkpointed;
  }
  database.close();
}, INTERVAL_MS);
