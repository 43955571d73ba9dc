import { monitorEventLoopDelay } from 'node:perf_hooks';
import { runCauseEffect } from '../effect-boundary.ts';
import { createTevuLogger } from '../logger.ts';
import type { BoundedLog } from './bounded-log.ts';
import { summarizeCpuProfile } from './cpu-profile.ts';
import { MainLoopProfiler, stallProfileStep } from './main-loop-profiler.ts';

const logger = createTevuLogger('stall-watch');

const STALL_MS = 200;

/**
 * Measures how long the main loop is blocked while agents work, and names what blocks it when it happens again and again. The
 * measurement wakes the process a hundred times a second, so it rests when they do.
 */
export class StallWatch {
  readonly #codeFolder: string;
  readonly #log: BoundedLog;
  readonly #delay = monitorEventLoopDelay({ resolution: 10 });
  readonly #profiler = new MainLoopProfiler();
  /** What was measured of this interval before the last rest, in nanoseconds. */
  #longest = 0;
  #startedAt: number | undefined;
  #keptAt: number | undefined;

  constructor(codeFolder: string, log: BoundedLog) {
    this.#codeFolder = codeFolder;
    this.#log = log;
  }

  /** Begins a new interval. */
  reset(): void {
    this.#profiler.discard();
    this.#longest = 0;
    this.#delay.reset();
  }

  measure(isWorking: boolean): void {
    this.#longest = Math.max(this.#longest, this.#delay.max);
    // Else the rest would count as one long stall.
    this.#delay.reset();
    if (isWorking) this.#delay.enable();
    else this.#delay.disable();
  }

  close(): void {
    this.#profiler.discard();
    this.#delay.disable();
  }

  /** Ends the interval: its longest delay in milliseconds. */
  async endInterval(now: number): Promise<number> {
    const delayMs = Math.max(this.#longest, this.#delay.max) / 1e6;
    this.#longest = 0;
    this.#delay.reset();
    const step = stallProfileStep({
      running: this.#profiler.running,
      stalled: delayMs >= STALL_MS,
      now,
      startedAt: this.#startedAt,
      keptAt: this.#keptAt,
    });
    if (step === 'drop') this.#profiler.discard();
    if (step === 'start') {
      this.#startedAt = now;
      await runCauseEffect(this.#profiler.start());
    }
    if (step === 'keep') await this.#keep(now, delayMs);
    return delayMs;
  }

  async #keep(now: number, delayMs: number): Promise<void> {
    const profile = await runCauseEffect(this.#profiler.stop());
    if (!profile) return;
    this.#keptAt = now;
    const stall = { delayMs: Math.round(delayMs), ...summarizeCpuProfile(profile, this.#codeFolder) };
    const [busiest] = stall.top;
    logger.warn('The main loop stalled.', { delayMs: stall.delayMs, busiest: busiest?.frame, calledBy: busiest?.stack });
    await this.#log.append([{ at: new Date().toISOString(), ...stall }]);
  }
}
