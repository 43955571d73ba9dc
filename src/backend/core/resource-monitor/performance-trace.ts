/** How long requests, turns and connections took, and what crashed: names and figures, nothing of anybody's content. */
import { finite, oneOf, REFUSED, record, type TypeOf, text } from '@tevu/contracts/decoder-kit';
import { createTevuLogger } from '../logger.ts';
import { BoundedLog } from './bounded-log.ts';

const logger = createTevuLogger('performance-trace');

const MAX_TRACE_BYTES = 2_097_152;
const MAX_PENDING_RECORDS = 500;
const SUMMARY_ROWS = 200;

const traceRecord = record({
  kind: oneOf(['ipc', 'turn', 'crash', 'connect', 'exit']),
  name: text(Number.POSITIVE_INFINITY),
  durationMs: finite,
  outcome: text(Number.POSITIVE_INFINITY),
});
export interface ResourceTraceRecord extends TypeOf<typeof traceRecord> {}

export const parseLine = (line: string): ResourceTraceRecord | null => {
  try {
    const entry = traceRecord.read(JSON.parse(line));
    return entry === REFUSED ? null : entry;
  } catch {
    return null;
  }
};

export interface TraceSummaryRow {
  readonly kind: string;
  readonly name: string;
  readonly count: number;
  readonly outcomes: Readonly<Record<string, number>>;
  readonly p50Ms: number;
  readonly p95Ms: number;
  readonly maxMs: number;
}

const summarizeGroup = (group: readonly ResourceTraceRecord[]): TraceSummaryRow => {
  const { kind, name } = group[0]!;
  const times = group.map(({ durationMs }) => Math.round(durationMs * 10) / 10).sort((one, other) => one - other);
  const at = (fraction: number): number => times[Math.ceil(times.length * fraction) - 1]!;
  const outcomes = Object.entries(Object.groupBy(group, ({ outcome }) => outcome)).map(([outcome, rows]) => [
    outcome,
    rows!.length,
  ]);
  return {
    kind,
    name,
    count: group.length,
    outcomes: Object.fromEntries(outcomes),
    p50Ms: at(0.5),
    p95Ms: at(0.95),
    maxMs: at(1),
  };
};

export class PerformanceTrace {
  readonly #log: BoundedLog;
  #pending: ResourceTraceRecord[] = [];

  constructor(path: string) {
    this.#log = new BoundedLog(path, MAX_TRACE_BYTES);
  }

  record(entry: ResourceTraceRecord): void {
    this.#pending.push(entry);
    if (this.#pending.length >= MAX_PENDING_RECORDS) void this.flush();
  }

  /** Writes what was recorded. A full disk costs the trace, never its caller. */
  async flush(): Promise<void> {
    const records = this.#pending;
    if (records.length === 0) return;
    this.#pending = [];
    await this.#log.append(records).catch((error: unknown) => logger.warn('The performance trace could not be written.', error));
  }

  /** The most frequent names first. */
  async summarize(): Promise<TraceSummaryRow[]> {
    await this.flush();
    const records = (await this.#log.lines()).map(parseLine).filter((entry) => entry !== null);
    const groups = Map.groupBy(records, ({ kind, name }) => `${kind} ${name}`);
    const rows = Array.from(groups.values(), summarizeGroup);
    return rows.sort((one, other) => other.count - one.count).slice(0, SUMMARY_ROWS);
  }
}
