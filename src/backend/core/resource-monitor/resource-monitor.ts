/** How much this installation uses and where it stalls, kept on this computer: coarse figures by day, and two short logs. */
import { availableParallelism, totalmem } from 'node:os';
import { join } from 'node:path';
import { boolean, nullable, REFUSED, record, type TypeOf } from '@tevu/contracts/decoder-kit';
import { Effect } from 'effect';
import { AnalyticsOperationFailure } from '../analytics-operation-failure.ts';
import { causeHelpers, runCauseEffect } from '../effect-boundary.ts';
import { createTevuLogger } from '../logger.ts';
import { PreferenceFile } from '../preference-file.ts';
import { BoundedLog } from './bounded-log.ts';
import { type DeviceClass, deviceClass } from './device-class.ts';
import type { PerformanceTrace } from './performance-trace.ts';
import { type GoneReason, goneReason } from './process-groups.ts';
import { countUp, emptyDay, measure, resourceDayRecord, resourceEventProperties, summarizeDay } from './resource-day.ts';
import { StallWatch } from './stall-watch.ts';
import { type ProcessSources, UsageSampler } from './usage-sampler.ts';

const logger = createTevuLogger('resource-monitor');
const { rewrap } = causeHelpers(AnalyticsOperationFailure);

const SAMPLE_INTERVAL_MS = 60_000;
/** To list all processes is work by itself: while no agent works, only every tenth sample is taken. */
const SAMPLES_AT_REST = 10;
const PERSIST_INTERVAL_MS = 600_000;
const SLOW_DATABASE_REQUEST_MS = 50;
const MAX_PENDING_GONE = 100;
const MAX_SAMPLES_BYTES = 1_048_576;
const MAX_STALL_PROFILES_BYTES = 524_288;

export type GoneProcess = 'renderer' | 'child';
type Stop = () => void;

/** What only other parts of the application can tell. */
export interface ResourceSources extends ProcessSources {
  readonly activeTurns: () => number;
  readonly browserTabs: () => number;
  /** Tells at once whether any agent works, and whenever that changes. */
  readonly onWork: (listener: (isWorking: boolean) => void) => Stop;
  readonly onProcessGone: (listener: (kind: GoneProcess, reason: string) => void) => Stop;
  readonly onSuspend: (listener: () => void) => Stop;
  readonly onResume: (listener: () => void) => Stop;
}

export interface ResourceMonitorOptions {
  readonly userDataPath: string;
  /** The folder of the application's own code, the only one of which a stall profile names files. */
  readonly codeFolder: string;
  readonly isServer: boolean;
  readonly trace: PerformanceTrace;
  readonly sources: ResourceSources;
  readonly sampleIntervalMs?: number;
}

const resourceDays = record({ current: resourceDayRecord, previous: nullable(resourceDayRecord), previousHandled: boolean });
type ResourceDays = TypeOf<typeof resourceDays>;

const today = (): string => {
  const now = new Date();
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) => String(part).padStart(2, '0')).join('-');
};

export class ResourceMonitor {
  readonly #options: ResourceMonitorOptions;
  readonly #device: DeviceClass;
  readonly #file: PreferenceFile<ResourceDays>;
  readonly #samples: BoundedLog;
  readonly #stalls: StallWatch;
  readonly #usage: UsageSampler;
  readonly #stops: Stop[] = [];
  #state: 'created' | 'loading' | 'sampling' | 'closed' = 'created';
  #days: ResourceDays = { current: emptyDay(today()), previous: null, previousHandled: true };
  #onClosedDay: () => void = () => {};
  #isBusy = false;
  #isWorking = false;
  #skipped = 0;
  #persistedAt = Number.NEGATIVE_INFINITY;
  #gone: { readonly kind: GoneProcess; readonly reason: GoneReason }[] = [];

  constructor(options: ResourceMonitorOptions) {
    const { userDataPath, codeFolder, isServer, sources } = options;
    const logFile = (name: string, maximumBytes: number) => new BoundedLog(join(userDataPath, 'logs', name), maximumBytes);
    this.#options = options;
    this.#device = deviceClass({
      totalMemoryBytes: totalmem(),
      cpuCount: availableParallelism(),
      arch: process.arch,
      server: isServer,
    });
    this.#file = new PreferenceFile({
      path: join(userDataPath, 'resource-summary.json'),
      name: 'ResourceMonitor',
      defaultValue: this.#days,
      decode: (value) => {
        const days = resourceDays.read(value);
        return days === REFUSED ? null : days;
      },
    });
    this.#samples = logFile('resource-samples.jsonl', MAX_SAMPLES_BYTES);
    this.#stalls = new StallWatch(codeFolder, logFile('stall-profiles.jsonl', MAX_STALL_PROFILES_BYTES));
    this.#usage = new UsageSampler(sources);
  }

  /** The callback runs whenever a closed day waits to be sent, and once when the saved days are loaded. */
  start(onClosedDay: () => void): void {
    if (this.#state !== 'created') return;
    this.#state = 'loading';
    this.#onClosedDay = onClosedDay;
    const { onProcessGone, onSuspend, onResume, onWork } = this.#options.sources;
    this.#stops.push(
      onWork((isWorking) => {
        this.#isWorking = isWorking;
        this.#stalls.measure(isWorking);
      }),
      onProcessGone((kind, reason) => this.#processGone(kind, reason)),
      // A computer that slept was neither busy nor blocked.
      onSuspend(() => this.#beginInterval()),
      onResume(() => this.#beginInterval()),
    );
    void this.#load();
  }

  async #load(): Promise<void> {
    await runCauseEffect(this.#file.load()).catch((error: unknown) =>
      logger.warn('The resource summary could not be read.', error),
    );
    if (this.#state !== 'loading') return;
    this.#state = 'sampling';
    this.#days = this.#file.get();
    this.#beginInterval();
    const timer = setInterval(() => void this.#tick(), this.#options.sampleIntervalMs ?? SAMPLE_INTERVAL_MS);
    timer.unref();
    this.#stops.push(() => clearInterval(timer));
    if (!this.#closeDay()) this.#onClosedDay();
  }

  #beginInterval(): void {
    this.#stalls.reset();
    this.#usage.reset();
  }

  #processGone(kind: GoneProcess, name: string): void {
    const reason = goneReason(name);
    if (!reason) return;
    this.#options.trace.record({ kind: 'crash', name: `${kind}_gone`, durationMs: 0, outcome: reason });
    void this.#options.trace.flush();
    if (this.#gone.length < MAX_PENDING_GONE) this.#gone.push({ kind, reason });
  }

  recordDatabaseRequest(durationMs: number): void {
    const { current } = this.#days;
    measure(current, 'db_request_ms', durationMs);
    countUp(current, 'db_request_count');
    if (durationMs >= SLOW_DATABASE_REQUEST_MS) countUp(current, 'db_slow_request_count');
  }

  async #tick(): Promise<void> {
    this.#skipped += 1;
    if (this.#isBusy || (!this.#isWorking && this.#skipped < SAMPLES_AT_REST)) return;
    this.#skipped = 0;
    this.#isBusy = true;
    try {
      await this.#sample();
    } catch (error) {
      logger.warn('A resource sample failed.', error);
    } finally {
      this.#isBusy = false;
    }
  }

  async #sample(): Promise<void> {
    const now = performance.now();
    const { trace, sources } = this.#options;
    const delayMs = await this.#stalls.endInterval(now);
    const usage = await this.#usage.sample(now);
    if (this.#state === 'closed') return;
    this.#closeDay();
    const { current } = this.#days;
    const figures = {
      ...usage.figures,
      main_loop_delay_ms: delayMs,
      active_turn_count: sources.activeTurns(),
      browser_tab_count: sources.browserTabs(),
    };
    for (const [metric, value] of Object.entries(figures)) measure(current, metric, value);
    for (const { kind, reason } of this.#gone.splice(0)) {
      countUp(current, `${kind}_gone_count`);
      countUp(current, `gone_${reason}_count`);
    }
    current.samples++;
    current.providerTreeSupported = usage.providerTreeSupported;
    const rounded = Object.entries(figures).map(([metric, value]) => [metric, Math.round(value * 10) / 10]);
    await this.#samples.append([{ at: new Date().toISOString(), ...Object.fromEntries(rounded) }]);
    await trace.flush();
    if (now - this.#persistedAt >= PERSIST_INTERVAL_MS) await runCauseEffect(this.#persist());
  }

  /** Whether a new day has begun. */
  #closeDay(): boolean {
    const day = today();
    if (this.#days.current.day === day) return false;
    this.#days = { current: emptyDay(day), previous: this.#days.current, previousHandled: false };
    this.#persistedAt = Number.NEGATIVE_INFINITY;
    this.#onClosedDay();
    return true;
  }

  /** The last closed day that nobody has taken yet, as the properties of its event. */
  previousDay(): { readonly day: string; readonly properties: ReturnType<typeof resourceEventProperties> } | null {
    const { previous, previousHandled } = this.#days;
    return previous && !previousHandled
      ? { day: previous.day, properties: resourceEventProperties(previous, this.#device) }
      : null;
  }

  clearPreviousDay(day: string): Effect.Effect<void, AnalyticsOperationFailure> {
    return Effect.suspend(() => {
      if (this.#days.previous?.day !== day) return Effect.void;
      this.#days.previousHandled = true;
      return this.#persist();
    });
  }

  /** What the diagnostics file shows. */
  diagnostics() {
    const { current, previous } = this.#days;
    return { device: this.#device, current: summarizeDay(current), previous: previous && summarizeDay(previous) };
  }

  #persist(): Effect.Effect<void, AnalyticsOperationFailure> {
    this.#persistedAt = performance.now();
    return Effect.asVoid(rewrap(this.#file.update(() => ({ ...this.#days }))));
  }

  /** Ends the sampling and saves the day. */
  close(): Effect.Effect<void, AnalyticsOperationFailure> {
    return Effect.suspend(() => {
      const isLoaded = this.#state === 'sampling';
      this.#state = 'closed';
      for (const stop of this.#stops.splice(0)) stop();
      this.#stalls.close();
      return isLoaded ? this.#persist() : Effect.void;
    });
  }
}
