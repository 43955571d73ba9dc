/** How long before a routine the computer must stay awake, and how long after it began. */
const LEAD_MS = 60_000;
/** Timers cannot wait longer. */
const LONGEST_DELAY_MS = 2_147_483_647;

export interface KeepAwakeOptions {
  /** Whether the person wants it now. */
  readonly enabled: () => boolean;
  /** Of the next run of a routine, in milliseconds; null when none is planned. */
  readonly nextRoutineAt: () => number | null;
  readonly turnRunning: () => boolean;
  readonly start: () => void;
  readonly stop: () => void;
  readonly log: (message: string) => void;
  readonly now?: () => number;
}

/** Keeps the computer from sleeping while agents work, or are about to. */
export class KeepAwake {
  readonly #options: KeepAwakeOptions;
  #isHolding = false;
  #routine: NodeJS.Timeout | undefined;

  constructor(options: KeepAwakeOptions) {
    this.#options = options;
  }

  get holding(): boolean {
    return this.#isHolding;
  }

  /** Whenever one of its answers may have changed. */
  sync(): void {
    const { enabled, nextRoutineAt, turnRunning, now = Date.now } = this.#options;
    clearTimeout(this.#routine);
    const isWanted = enabled();
    const routineAt = isWanted ? nextRoutineAt() : null;
    const wait = routineAt === null ? null : routineAt - now();
    const isNear = wait !== null && Math.abs(wait) <= LEAD_MS;
    this.#hold(isWanted && (turnRunning() || isNear));
    if (wait !== null && wait > LEAD_MS) {
      this.#routine = setTimeout(() => this.sync(), Math.min(wait - LEAD_MS, LONGEST_DELAY_MS)).unref();
    }
  }

  dispose(): void {
    clearTimeout(this.#routine);
    this.#hold(false);
  }

  #hold(isWanted: boolean): void {
    if (isWanted === this.#isHolding) return;
    this.#isHolding = isWanted;
    const { start, stop, log } = this.#options;
    if (isWanted) start();
    else stop();
    log(isWanted ? 'Keeping this computer awake while agents work.' : 'Letting this computer sleep.');
  }
}
