import type { PageCrash } from '@tevu/shell/page';
import { createTevuLogger } from '../../backend/core/logger.ts';

const logger = createTevuLogger('windows');

export const MAX_RELOADS = 3;
/** A page that lived this long after it had loaded was well. */
const WELL_AFTER_MS = 60_000;

export interface PageRecoveryOptions {
  /** False while nothing should come back: the window is gone, or the application on its way out. */
  readonly canReload: () => boolean;
  readonly reload: () => void;
  readonly showFailure: () => void;
  readonly now?: () => number;
}

/** Brings the main window's page back when its process ends, unless it keeps ending. */
export class PageRecovery {
  readonly #options: PageRecoveryOptions;
  readonly #now: () => number;
  #exits = 0;
  #loadedAt: number | null = null;
  #isFailureShown = false;

  constructor(options: PageRecoveryOptions) {
    this.#options = options;
    this.#now = options.now ?? Date.now;
  }

  loaded(): void {
    this.#loadedAt = this.#now();
  }

  gone({ reason, exitCode }: PageCrash): void {
    if (reason === 'clean-exit' || !this.#options.canReload()) return;
    if (this.#loadedAt !== null && this.#now() - this.#loadedAt >= WELL_AFTER_MS) this.#exits = 0;
    this.#loadedAt = null;
    this.#exits += 1;
    const fields = { reason, exitCode, exits: this.#exits };
    if (this.#exits <= MAX_RELOADS) {
      logger.warn('The main window renderer stopped. It is reloaded.', fields);
      this.#options.reload();
      return;
    }
    logger.error('The main window renderer stopped again. It is not reloaded.', fields);
    if (this.#isFailureShown) return;
    this.#isFailureShown = true;
    this.#options.showFailure();
  }

  /** The person asks for the page after it was given up. */
  restart(): void {
    this.#isFailureShown = false;
    this.#exits = 0;
    this.#loadedAt = null;
    if (this.#options.canReload()) this.#options.reload();
  }
}
