import type { ProviderId } from '@tevu/contracts/agents';
import { createTevuLogger } from '../../core/logger.ts';
import type { ModelLink } from './model-link.ts';
import type { ProviderTiming } from './runtime-timing.ts';

const logger = createTevuLogger('provider-runtime');

interface ScheduleOptions {
  readonly provider: ProviderId;
  readonly link: ModelLink;
  readonly timing: Pick<ProviderTiming, 'retryDelaysMs' | 'startFailureLimit'>;
  readonly restart: () => void;
}

/** When a program that failed is tried again: later and later, then only when somebody needs it, and in the end only by a person. */
export class RestartSchedule {
  readonly #options: ScheduleOptions;
  #failuresInARow = 0;
  #next: NodeJS.Timeout | null = null;
  #isPaused = false;

  constructor(options: ScheduleOptions) {
    this.#options = options;
  }

  /** The next try comes by itself. */
  get isDue(): boolean {
    return this.#next !== null;
  }
  get hasFailed(): boolean {
    return this.#failuresInARow > 0;
  }
  /** Only a person starts it now. */
  get isExhausted(): boolean {
    return this.#failuresInARow >= this.#options.timing.startFailureLimit;
  }
  /** A person stopped the automatic restarts. */
  get isPaused(): boolean {
    return this.#isPaused;
  }

  failed(failure: Error): void {
    const { provider, link, timing, restart } = this.#options;
    const { retryDelaysMs, startFailureLimit } = timing;
    const attempt = ++this.#failuresInARow;
    if (attempt === startFailureLimit) logger.warn('A provider is no longer started.', { provider, failures: attempt });
    const delay = retryDelaysMs[attempt - 1];
    if (delay === undefined || this.#isPaused) {
      link.stopped(failure);
      return;
    }
    link.restarting(failure, attempt, retryDelaysMs.length, delay);
    this.cancel();
    this.#next = setTimeout(() => {
      this.#next = null;
      restart();
    }, delay).unref();
  }

  cancel(): void {
    if (this.#next) clearTimeout(this.#next);
    this.#next = null;
  }

  /** The program ran soundly, or a person wants another try. */
  forgetFailures(): void {
    this.#failuresInARow = 0;
    this.cancel();
  }

  pause(): void {
    this.#isPaused = true;
    this.cancel();
  }
  resume(): void {
    this.#isPaused = false;
    this.forgetFailures();
  }
}
