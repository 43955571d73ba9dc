import { createTevuLogger } from '../../backend/core/logger.ts';

const logger = createTevuLogger('shut-down');

/**
 * What ends first at quit: whoever lets work in from outside, then those who do the work, then the programs and connections that
 * they used, then what keeps their results.
 */
export const TEARDOWN_ORDER = {
  /** Servers that others reach, and whatever else starts work by itself: timers, webhooks, watchers. */
  host: 100,
  agents: 200,
  /** Child processes: agent programs, terminals, speech. */
  programs: 300,
  /** Sessions with joined servers and services on the network. */
  connections: 400,
  stores: 500,
  database: 600,
} as const;

interface Step {
  readonly order: number;
  readonly label: string;
  readonly end: () => unknown;
}

/** Everything that must end before the process does. Whoever starts a timer, a child or a socket adds its end at once. */
export class Teardown {
  readonly #steps: Step[] = [];
  #run: Promise<void> | null = null;

  /** The label completes the sentence "Ending … failed." Of steps with the same order the newest ends first. */
  push(order: keyof typeof TEARDOWN_ORDER | number, label: string, end: () => unknown): void {
    this.#steps.unshift({ order: typeof order === 'number' ? order : TEARDOWN_ORDER[order], label, end });
  }

  /** Runs once, one step after the other, whatever fails. Everybody who asks waits for the same end. */
  runAll(): Promise<void> {
    this.#run ??= this.#runSteps();
    return this.#run;
  }

  async #runSteps(): Promise<void> {
    for (const { label, end } of this.#steps.toSorted((one, other) => one.order - other.order)) {
      try {
        await end();
      } catch (failure) {
        logger.error(`Ending ${label} failed.`, failure);
      }
    }
  }
}
