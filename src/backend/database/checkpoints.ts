import { Worker } from 'node:worker_threads';
import { createTevuLogger } from '../core/logger.ts';
import { databasePath } from './open-database.ts';

const logger = createTevuLogger('database');

/** Starts the thread that moves new writes into the database file. Without it the main loop does so itself, in larger steps. */
export const startCheckpoints = (userDataPath: string): Worker => {
  const worker = new Worker(new URL('./checkpoint-worker.ts', import.meta.url), { workerData: databasePath(userDataPath) });
  worker.on('error', (failure) => logger.warn('New writes are moved into the database file on the main loop.', failure));
  worker.unref();
  return worker;
};
