/** The figures of one day: how often each value was measured, the highest one, and what was counted. */
import { AGENT_PROVIDERS } from '@tevu/contracts/agents';
import { anyText, boolean, count, finite, mapOf, type Rule, record, type TypeOf } from '@tevu/contracts/decoder-kit';
import type { DeviceClass } from './device-class.ts';
import { GONE_REASONS, PROCESS_GROUPS } from './process-groups.ts';

const day = record({
  day: anyText,
  samples: count,
  /** Whether the processes below the agent programs could be read. */
  providerTreeSupported: boolean,
  histograms: mapOf(mapOf(count)),
  peaks: mapOf(finite),
  counters: mapOf(count),
});
export interface ResourceDayRecord extends TypeOf<typeof day> {}
export const resourceDayRecord: Rule<ResourceDayRecord> = day;

export const emptyDay = (name: string): ResourceDayRecord => ({
  day: name,
  samples: 0,
  providerTreeSupported: false,
  histograms: {},
  peaks: {},
  counters: {},
});

/** Two significant digits, so that a day of samples stays a short list. */
const coarse = (value: number): number => {
  const step = 10 ** Math.max(0, Math.floor(Math.log10(Math.max(value, 1))) - 1);
  return Math.round(value / step) * step;
};

export const measure = ({ histograms, peaks }: ResourceDayRecord, metric: string, value: number): void => {
  histograms[metric] ??= {};
  const histogram = histograms[metric];
  const step = coarse(value);
  histogram[step] = (histogram[step] ?? 0) + 1;
  peaks[metric] = Math.max(peaks[metric] ?? 0, value);
};
export const countUp = ({ counters }: ResourceDayRecord, counter: string, times = 1): void => {
  counters[counter] = (counters[counter] ?? 0) + times;
};

export const percentile = ({ histograms }: ResourceDayRecord, metric: string, fraction: number): number | undefined => {
  const steps = Object.entries(histograms[metric] ?? {})
    .map(([value, times]) => ({ value: Number(value), times }))
    .sort((one, other) => one.value - other.value);
  let left = Math.ceil(steps.reduce((total, { times }) => total + times, 0) * fraction);
  for (const { value, times } of steps) {
    left -= times;
    if (left <= 0) return value;
  }
  return steps.at(-1)?.value;
};

const PERCENTILE_METRICS = ['total_rss_mb', 'total_cpu_pct', 'main_loop_delay_ms', 'db_request_ms'];
const PEAK_METRICS = ['active_turn_count', 'browser_tab_count', 'provider_process_count'];
const COUNTERS = ['db_request_count', 'db_slow_request_count', 'renderer_gone_count', 'child_gone_count'];
const USAGE_OWNERS = [...PROCESS_GROUPS, ...AGENT_PROVIDERS.map((provider) => `provider_${provider}`)];

type Properties = Readonly<Record<string, string | number | boolean>>;

const round = (value: number | undefined): number | undefined => (value === undefined ? undefined : Math.round(value));

/** A closed day as one flat event. What was not measured is left out. */
export const resourceEventProperties = (record: ResourceDayRecord, device: DeviceClass): Properties => {
  const p95 = (metric: string): [string, number | undefined] => [`${metric}_p95`, round(percentile(record, metric, 0.95))];
  const highest = (metric: string): [string, number | undefined] => [`${metric}_max`, round(record.peaks[metric])];
  const properties: [string, string | number | boolean | undefined][] = [
    ...PERCENTILE_METRICS.flatMap((metric) => [p95(metric), highest(metric)]),
    ...COUNTERS.map((counter): [string, number] => [counter, record.counters[counter] ?? 0]),
    ...PEAK_METRICS.map(highest),
    ['ram_class', device.ramClass],
    ['cpu_class', device.cpuClass],
    ['arch', device.arch],
    ['host_kind', device.hostKind],
    ['provider_tree_supported', record.providerTreeSupported],
    ['sample_count', record.samples],
    ...USAGE_OWNERS.flatMap((owner) => [p95(`${owner}_rss_mb`), p95(`${owner}_cpu_pct`)]),
    ...GONE_REASONS.map((reason): [string, number | undefined] => [
      `gone_${reason}_count`,
      record.counters[`gone_${reason}_count`],
    ]),
  ];
  return Object.fromEntries(
    properties.filter((property): property is [string, string | number | boolean] => property[1] !== undefined),
  );
};

export interface ResourceDaySummary {
  readonly day: string;
  readonly samples: number;
  readonly providerTreeSupported: boolean;
  readonly metrics: Readonly<Record<string, { readonly p50: number; readonly p95: number; readonly max: number }>>;
  readonly counters: Readonly<Record<string, number>>;
}

/** The day as the diagnostics file shows it. */
export const summarizeDay = (record: ResourceDayRecord): ResourceDaySummary => {
  const metrics = Object.keys(record.histograms).sort();
  return {
    day: record.day,
    samples: record.samples,
    providerTreeSupported: record.providerTreeSupported,
    metrics: Object.fromEntries(
      metrics.map((metric) => [
        metric,
        {
          p50: percentile(record, metric, 0.5) ?? 0,
          p95: percentile(record, metric, 0.95) ?? 0,
          max: Math.round((record.peaks[metric] ?? 0) * 10) / 10,
        },
      ]),
    ),
    counters: { ...record.counters },
  };
};
