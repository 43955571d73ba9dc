/**
 * Moves new writes from the log into the database file. That waits for the disk, which the main loop must not do while
 * agents stream. The connection closes each time, so that the one of the main loop closes last and leaves a clean end.
 */
import { statSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';
import { workerData } from 'node:worker_threads';

const INTERVAL_MS = 500;
/** While nothing is written. */
const REST_INTERVAL_MS = 5000;
const PASSES = 10;
const WORTHWHILE_BYTES = 2 * 1024 * 1024;

const path: string = workerData;

/** When the log was written to last, and when it was last found to be all in the database. */
let writtenAt = 0;
let movedAt = 0;

const look = (): void => {
  const log = statSync(`${path}-wal`, { throwIfNoEntry: false });
  const isAtRest = log === undefined || log.mtimeMs === writtenAt;
  writtenAt = log?.mtimeMs ?? 0;
  setTimeout(look, isAtRest ? REST_INTERVAL_MS : INTERVAL_MS);
  if (log === undefined || log.size < WORTHWHILE_BYTES || writtenAt === movedAt) return;
  if (checkpoint()) movedAt = writtenAt;
};

/** Whether everything was moved. */
const checkpoint = (): boolean => {
  const database = new DatabaseSync(path);
  const pass = database.prepare('PRAGMA wal_checkpoint(PASSIVE)');
  // The log starts again from its beginning only when a pass has caught up with the writes made meanwhile.
  let moved: unknown = null;
  let isWhole = false;
  for (let passes = 0; passes < PASSES; passes += 1) {
    const { log, checkpointed } = pass.get() ?? {};
    if (checkpointed === moved) break;
    moved = checkpointed;
    isWhole = log === checkpointed;
  }
  database.close();
  return isWhole;
};

look();
