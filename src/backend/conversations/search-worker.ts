import { parentPort, workerData } from 'node:worker_threads';
import type { SearchJob, SearchOutcome } from './conversation-search.ts';
import { openForSearch, searchFiles, searchMessages } from './search-queries.ts';

const path: string = workerData;
const connection = openForSearch(path);

const run = (job: SearchJob): SearchOutcome => {
  try {
    const result = job.kind === 'files' ? searchFiles(connection, job.request) : searchMessages(connection, job.request);
    return { id: job.id, result };
  } catch (failure) {
    return { id: job.id, failure };
  }
};

parentPort?.on('message', (job: SearchJob) => parentPort?.postMessage(run(job)));
