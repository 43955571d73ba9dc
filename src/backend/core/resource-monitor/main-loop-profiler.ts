import type { Profiler } from 'node:inspector';
import { Session } from 'node:inspector/promises';
import { Effect } from 'effect';
import { AnalyticsOperationFailure } from '../analytics-operation-failure.ts';
import { causeHelpers } from '../effect-boundary.ts';

/** Fine enough to name what blocks the loop for a fifth of a second, and cheap enough to run for a minute. */
const SAMPLING_INTERVAL_US = 10_000;
const PROFILE_START_INTERVAL_MS = 300_000;
const PROFILE_KEEP_INTERVAL_MS = 3_600_000;

const { io } = causeHelpers(AnalyticsOperationFailure);

/** Samples what the main loop runs, through the runtime's own inspector. */
export class MainLoopProfiler {
  #session: Session | null = null;

  get running(): boolean {
    return this.#session !== null;
  }

  start(): Effect.Effect<void, AnalyticsOperationFailure> {
    return io(async () => {
      if (this.#session) return;
      const session = new Session();
      this.#session = session;
      try {
        session.connect();
        await session.post('Profiler.enable');
        await session.post('Profiler.setSamplingInterval', { interval: SAMPLING_INTERVAL_US });
        await session.post('Profiler.start');
      } catch (error) {
        this.discard();
        throw error;
      }
    }).pipe(Effect.withSpan('MainLoopProfiler.start'));
  }

  /** Ends the profile and answers it. */
  stop(): Effect.Effect<Profiler.Profile | null, AnalyticsOperationFailure> {
    return io(async () => {
      if (!this.#session) return null;
      try {
        const { profile } = await this.#session.post('Profiler.stop');
        return profile;
      } finally {
        this.discard();
      }
    }).pipe(Effect.withSpan('MainLoopProfiler.stop'));
  }

  /** Closing the session ends the sampling. */
  discard(): void {
    const session = this.#session;
    this.#session = null;
    try {
      session?.disconnect();
    } catch {
      // A session that never connected is closed already.
    }
  }
}

export interface StallProfileState {
  readonly running: boolean;
  /** Whether the loop was blocked in the interval that has just ended. */
  readonly stalled: boolean;
  readonly now: number;
  readonly startedAt?: number | undefined;
  readonly keptAt?: number | undefined;
}

/** A stall arms the profiler for the next interval, and its profile is kept only when that one stalls too. */
export const stallProfileStep = ({
  running,
  stalled,
  now,
  startedAt,
  keptAt,
}: StallProfileState): 'keep' | 'drop' | 'none' | 'start' => {
  if (running) return stalled ? 'keep' : 'drop';
  const isRecent = (time: number | undefined, interval: number): boolean => time !== undefined && now - time < interval;
  if (!stalled || isRecent(startedAt, PROFILE_START_INTERVAL_MS) || isRecent(keptAt, PROFILE_KEEP_INTERVAL_MS)) return 'none';
  return 'start';
};
