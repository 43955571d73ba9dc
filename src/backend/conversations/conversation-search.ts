import { Worker } from 'node:worker_threads';
import type { FileSearchPage, MessageSearchPage } from '@tevu/contracts/conversation-snapshot';
import { sourceText } from '@tevu/i18n/source-text';
import type { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import type { DatabaseCore } from '../database/database-core.ts';
import { databasePath } from '../database/open-database.ts';
import type { MessageSearchRequest, SearchRequest } from './search-queries.ts';

const { io } = causeHelpers(StoredStateFailure);

export type SearchJob = { readonly id: number } & (
  | { readonly kind: 'messages'; readonly request: MessageSearchRequest }
  | { readonly kind: 'files'; readonly request: SearchRequest }
);
export type SearchOutcome = { readonly id: number } & ({ readonly result: unknown } | { readonly failure: unknown });

/** The thread ends when nobody searched for this long. */
const IDLE_MS = 60_000;

interface Waiting {
  readonly resolve: (result: unknown) => void;
  readonly reject: (failure: unknown) => void;
}

/** Searches all that was ever said, in a thread of its own: it reads every message. */
export class ConversationSearch {
  readonly #database: DatabaseCore;
  readonly #waiting = new Map<number, Waiting>();
  #worker: Worker | null = null;
  #idleTimer: NodeJS.Timeout | null = null;
  #jobs = 0;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  searchConversationMessages(request: MessageSearchRequest): Effect.Effect<MessageSearchPage, StoredStateFailure> {
    return io(() => {
      if (request.query.trim() === '') throw new Error(sourceText('error.agent.searchQueryRequired'));
      return this.#run<MessageSearchPage>({ kind: 'messages', request });
    });
  }

  /** An empty query finds the newest files. */
  searchConversationFiles(request: SearchRequest): Effect.Effect<FileSearchPage, StoredStateFailure> {
    return io(() => this.#run<FileSearchPage>({ kind: 'files', request }));
  }

  dispose(): void {
    if (this.#idleTimer !== null) clearTimeout(this.#idleTimer);
    this.#end(new Error(sourceText('error.backend.shuttingDown')));
  }

  #run<Result>(job: Pick<SearchJob, 'kind' | 'request'>): Promise<Result> {
    const worker = this.#startedWorker();
    this.#jobs += 1;
    const id = this.#jobs;
    return new Promise<unknown>((resolve, reject) => {
      this.#waiting.set(id, { resolve, reject });
      worker.ref();
      worker.postMessage({ id, ...job });
    }) as Promise<Result>;
  }

  #startedWorker(): Worker {
    if (this.#idleTimer !== null) clearTimeout(this.#idleTimer);
    this.#idleTimer = setTimeout(() => this.#waiting.size === 0 && this.#end(), IDLE_MS).unref();
    if (this.#worker !== null) return this.#worker;
    // The file must exist, in the form of this build, before it is opened only to be read.
    this.#database.connection.row('SELECT 1');
    const worker = new Worker(new URL('./search-worker.ts', import.meta.url), {
      workerData: databasePath(this.#database.userDataPath),
    });
    worker.on('message', (outcome: SearchOutcome) => this.#settle(outcome));
    worker.on('error', (failure) => this.#end(failure));
    this.#worker = worker;
    return worker;
  }

  #settle(outcome: SearchOutcome): void {
    const waiting = this.#waiting.get(outcome.id);
    this.#waiting.delete(outcome.id);
    if (this.#waiting.size === 0) this.#worker?.unref();
    if ('failure' in outcome) waiting?.reject(outcome.failure);
    else waiting?.resolve(outcome.result);
  }

  #end(failure?: unknown): void {
    void this.#worker?.terminate();
    this.#worker = null;
    for (const { reject } of this.#waiting.values()) reject(failure);
    this.#waiting.clear();
  }
}
