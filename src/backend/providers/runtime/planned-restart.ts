interface PlannedRestartOptions {
  readonly pollMs: number;
  /** Whether something runs on the program, or changes it. */
  readonly isBusy: () => boolean;
  /** Tells how it went. */
  readonly restart: (finish: (isDone: boolean) => void) => void;
  readonly changed: () => void;
}

/** A restart that a person asked for, and that waits until nothing runs on the program. */
export class PlannedRestart {
  readonly #options: PlannedRestartOptions;
  #isWanted = false;
  #isRunning = false;
  #poll: NodeJS.Timeout | undefined;

  constructor(options: PlannedRestartOptions) {
    this.#options = options;
  }

  get isWanted(): boolean {
    return this.#isWanted;
  }

  request(): void {
    this.#isWanted = true;
    this.#restartIfIdle();
    this.#options.changed();
  }

  cancel(): void {
    this.#isWanted = false;
    clearTimeout(this.#poll);
    this.#options.changed();
  }

  #restartIfIdle(): void {
    const { isBusy, pollMs, restart } = this.#options;
    clearTimeout(this.#poll);
    if (!this.#isWanted || this.#isRunning) return;
    if (isBusy()) {
      this.#poll = setTimeout(() => this.#restartIfIdle(), pollMs).unref();
      return;
    }
    this.#isRunning = true;
    restart((isDone) => {
      this.#isRunning = false;
      // Work that began meanwhile goes first.
      if (isDone || !isBusy()) this.cancel();
      else this.#restartIfIdle();
    });
  }
}
