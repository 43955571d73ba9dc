import { existsSync, readFileSync } from 'node:fs';

/** Measures how long a person had time to answer: sleep of the computer counts, a change of its time of day does not. */
export interface AutoPickClock {
  /** Milliseconds from any fixed moment. */
  readonly now: () => number;
  /** The time of day, for people. */
  readonly wallNow: () => number;
}

const LINUX_UPTIME = '/proc/uptime';

export const systemClock: AutoPickClock = {
  // The clock of the process stands still on Linux while the computer sleeps; that of the system does not.
  now: existsSync(LINUX_UPTIME) ? () => Number.parseFloat(readFileSync(LINUX_UPTIME, 'utf8')) * 1000 : () => performance.now(),
  wallNow: () => Date.now(),
};
