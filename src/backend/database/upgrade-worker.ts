/** The thread of `upgradeInWorker`: opens the database, which upgrades and checks it, and closes it again. */
import { parentPort, workerData } from 'node:worker_threads';
import { openDatabase } from './open-database.ts';

openDatabase(workerData, (progress) => parentPort?.postMessage(progress)).close();
