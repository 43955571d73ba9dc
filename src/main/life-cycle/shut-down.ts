import { createTevuLogger } from '../../backend/core/logger.ts';

const logger = createTevuLogger('shut-down');

const DEADLINE_MS = 15_000;

export interface ShutDownOptions {
  /** What ends, in this order; each waits for the one before, whatever became of it. */
  readonly steps: readonly (() => unknown)[];
  readonly exit?: (status: number) => void;
}

/** The way out of the application. It is gone once: everybody who asks waits for the same end. */
export class ShutDown {
  readonly #steps: ShutDownOptions['steps'];
  readonly #exit: (status: number) => void;
  #status = 0;
  #ended: Promise<void> | null = null;
  #deadline: NodeJS.Timeout | undefined;

  constructor({ steps, exit = process.exit }: ShutDownOptions) {
    this.#steps = steps;
    this.#exit = exit;
  }

  get hasBegun(): boolean {
    return this.#ended !== null;
  }

  /**
   * Resolves when everything has ended but the process. Until `disarm`, a deadline ends the process if that takes too long:
   * whoever goes on afterwards, to replace the application's files for instance, disarms it first.
   */
  prepare(): Promise<void> {
    if (!this.#ended) {
      this.#deadline = setTimeout(() => {
        logger.error('The application did not end in time.');
        this.#exit(1);
      }, DEADLINE_MS);
      this.#ended = this.#runSteps();
    }
    return this.#ended;
  }

  disarm(): void {
    clearTimeout(this.#deadline);
  }

  /** A failure that is reported while the application already ends still decides its status. */
  async quit(status = 0): Promise<void> {
    this.#status ||= status;
    await this.prepare();
    this.#exit(this.#status);
  }

  async #runSteps(): Promise<void> {
    for (const step of this.#steps) {
      try {
        await step();
      } catch (failure) {
        logger.error('A step of the shut-down failed.', failure);
      }
    }
  }
}
