import { createTevuLogger } from '../../core/logger.ts';

const logger = createTevuLogger('memory-hold');

const SAMPLE_INTERVAL_MS = 5000;
const MEGABYTE = 1024 ** 2;
/** About what a turn takes: its agent program, and what that starts. */
const TURN_BYTES = 512 * MEGABYTE;
/** Left to everything else; on a small computer a tenth of its memory. */
const MOST_RESERVED_BYTES = 1024 * MEGABYTE;
/** With room for so many more turns, nobody needs to count them. */
const PLENTY = 16;

export interface MemoryHoldOptions {
  readonly totalBytes: number;
  readonly freeBytes: () => Promise<number>;
  readonly runningTurns: () => number;
  /** Turns that had to wait may try again. */
  readonly onSample: () => void;
}

/** Keeps new turns from a computer that runs out of memory. Running ones go on, and one may always run. */
export class MemoryHold {
  readonly #options: MemoryHoldOptions;
  readonly #reservedBytes: number;
  #limit: number | null = null;
  #isScarce = false;
  #timer: NodeJS.Timeout | undefined;
  #sampling: Promise<void> = Promise.resolve();

  constructor(options: MemoryHoldOptions) {
    this.#options = options;
    this.#reservedBytes = Math.min(MOST_RESERVED_BYTES, options.totalBytes / 10);
  }

  /** Turns that may run at once on this computer; null for any number. */
  turnLimit(): number | null {
    return this.#limit;
  }

  async start(): Promise<void> {
    this.#timer = setInterval(() => {
      this.#sampling = this.#sampling.then(() => this.#sample());
    }, SAMPLE_INTERVAL_MS).unref();
    await this.#sample();
  }

  async dispose(): Promise<void> {
    clearInterval(this.#timer);
    await this.#sampling;
  }

  async #sample(): Promise<void> {
    const { freeBytes, onSample, runningTurns } = this.#options;
    try {
      const free = await freeBytes();
      const room = Math.max(0, Math.floor((free - this.#reservedBytes) / TURN_BYTES));
      this.#limit = room >= PLENTY ? null : Math.max(1, runningTurns() + room);
      if ((room === 0) !== this.#isScarce) {
        this.#isScarce = room === 0;
        const freeMegabytes = Math.round(free / MEGABYTE);
        if (this.#isScarce) logger.warn('Memory is scarce: new turns wait.', { freeMegabytes });
        else logger.info('There is memory for new turns again.', { freeMegabytes });
      }
    } catch (failure) {
      if (this.#limit !== null) logger.error('The free memory could not be read.', failure);
      this.#limit = null;
    }
    onSample();
  }
}
