import { Worker } from 'node:worker_threads';
import { createTevuLogger, followRegisteredSecrets } from '../../core/logger.ts';
import type { KeptText, ReadText } from './step-text.ts';

const logger = createTevuLogger('turn-steps');
/** A text that takes longer is not kept at all. */
const PATIENCE_MS = 30_000;

export type MaskingMessage =
  { readonly secrets: readonly string[] } | { readonly id: number; readonly texts: readonly ReadText[] };
export interface MaskingOutcome {
  readonly id: number;
  readonly texts: readonly KeptText[];
}

/** Takes secrets out of long texts in a thread of its own, so that nothing else waits for it. */
export class StepMasker {
  readonly #waiting = new Map<number, (texts: readonly KeptText[] | null) => void>();
  #worker: Worker | null = null;
  #watch: NodeJS.Timeout | null = null;
  #forgetSecrets = (): void => {};
  #lastId = 0;

  /** Null when the texts could not be masked: then nothing of them may be kept. */
  mask(texts: readonly ReadText[]): Promise<readonly KeptText[] | null> {
    const id = ++this.#lastId;
    return new Promise((resolve) => {
      this.#waiting.set(id, resolve);
      this.#started().postMessage({ id, texts } satisfies MaskingMessage);
      this.#watch ??= this.#watchOver();
    });
  }

  dispose(): void {
    this.#end();
  }

  #started(): Worker {
    if (this.#worker !== null) return this.#worker;
    const worker = new Worker(new URL('./masking-worker.ts', import.meta.url));
    worker.unref();
    worker.on('message', ({ id, texts }: MaskingOutcome) => this.#settle(id, texts));
    worker.on('error', (failure) => {
      logger.warn('The thread that masks step details has failed.', failure);
      this.#end();
    });
    this.#worker = worker;
    // What is registered now arrives there before any text.
    this.#forgetSecrets = followRegisteredSecrets((secrets) => worker.postMessage({ secrets } satisfies MaskingMessage));
    return worker;
  }

  #settle(id: number, texts: readonly KeptText[]): void {
    this.#waiting.get(id)?.(texts);
    this.#waiting.delete(id);
    if (this.#watch !== null) clearTimeout(this.#watch);
    this.#watch = this.#waiting.size === 0 ? null : this.#watchOver();
  }

  /** Begins anew with every answer: it fires when one text holds up all others. */
  #watchOver(): NodeJS.Timeout {
    return setTimeout(() => {
      logger.warn('Masking step details took too long.', { waiting: this.#waiting.size });
      this.#end();
    }, PATIENCE_MS).unref();
  }

  #end(): void {
    if (this.#watch !== null) clearTimeout(this.#watch);
    this.#watch = null;
    this.#forgetSecrets();
    void this.#worker?.terminate();
    this.#worker = null;
    for (const resolve of this.#waiting.values()) resolve(null);
    this.#waiting.clear();
  }
}
