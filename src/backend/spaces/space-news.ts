import { isDeepStrictEqual } from 'node:util';
import { createTevuLogger } from '../core/logger.ts';

const logger = createTevuLogger('space-news');

/** At once after a quiet time, and no more often than this while much happens. */
const PAUSE_MS = 1000;

export interface SpaceNewsOptions {
  /** Everything that people see of the spaces. */
  readonly read: () => unknown;
  readonly tell: () => void;
}

/** Finds out when people see something else of the spaces than before: a name, who is where, or news in one that they do not look at. */
export class SpaceNews {
  readonly #options: SpaceNewsOptions;
  #last: unknown;
  #timer: NodeJS.Timeout | undefined;
  #isWanted = false;

  constructor(options: SpaceNewsOptions) {
    this.#options = options;
  }

  /** Something has happened that may show. */
  look(): void {
    this.#isWanted = true;
    this.#timer ??= setTimeout(() => this.#compare(), 0).unref();
  }

  stop(): void {
    clearTimeout(this.#timer);
  }

  #compare(): void {
    this.#timer = undefined;
    if (!this.#isWanted) return;
    this.#isWanted = false;
    this.#timer = setTimeout(() => this.#compare(), PAUSE_MS).unref();
    try {
      const current = this.#options.read();
      const isNew = !isDeepStrictEqual(current, this.#last);
      this.#last = current;
      if (isNew) this.#options.tell();
    } catch (failure) {
      logger.error('The spaces could not be read.', failure);
    }
  }
}
