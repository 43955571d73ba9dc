import { readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { beforeEach, expect, test, vi } from 'vitest';
import { runCauseEffect } from '../effect-boundary.ts';
import { temporaryFolder } from '../testing/temporary-folder.ts';
import { BoundedLog } from './bounded-log.ts';
import { PerformanceTrace, parseLine } from './performance-trace.ts';
import { type GoneProcess, ResourceMonitor, type ResourceSources } from './resource-monitor.ts';

let userDataPath: string;
beforeEach(async () => {
  userDataPath = await temporaryFolder();
});
const read = (name: string): Promise<string> => readFile(join(userDataPath, name), 'utf8');

let tellGone: (kind: GoneProcess, reason: string) => void;
const sources: ResourceSources = {
  shellProcesses: async () => [],
  browserTabPids: () => new Set(),
  agentPrograms: () => new Map(),
  activeTurns: () => 3,
  browserTabs: () => 0,
  onWork: (listener) => {
    listener(true);
    return () => {};
  },
  onProcessGone: (listener) => {
    tellGone = listener;
    return () => {};
  },
  onSuspend: () => () => {},
  onResume: () => () => {},
};
const start = (onClosedDay = () => {}): ResourceMonitor => {
  const trace = new PerformanceTrace(join(userDataPath, 'logs', 'trace.jsonl'));
  const codeFolder = join(import.meta.dirname, '..');
  const monitor = new ResourceMonitor({ userDataPath, codeFolder, isServer: false, trace, sources, sampleIntervalMs: 100 });
  monitor.start(onClosedDay);
  return monitor;
};

test('a main loop that blocks in interval after interval gets the guilty function named, without any path', async () => {
  const monitor = start();
  const blockMainLoop = (): void => {
    const end = performance.now() + 250;
    while (performance.now() < end) Math.sqrt(end);
  };
  const profiles = await vi.waitFor(
    async () => {
      blockMainLoop();
      await sleep(20);
      return await read('logs/stall-profiles.jsonl');
    },
    { timeout: 20_000, interval: 1 },
  );
  await runCauseEffect(monitor.close());
  expect(profiles).toMatch(/\bblockMainLoop app:resource-monitor\.test\.ts:\d+/);
  expect(profiles).not.toContain(join(import.meta.dirname, '..', '..'));
});

test('a day that closed while the application was off waits until somebody takes it', async () => {
  const day = {
    day: '2025-03-01',
    samples: 4,
    providerTreeSupported: true,
    histograms: {},
    peaks: {},
    counters: { gone_oom_count: 2 },
  };
  const histograms = { total_rss_mb: { 10: 1, 20: 1, 30: 2 } };
  const current = { ...day, histograms, peaks: { total_rss_mb: 31.26 } };
  await writeFile(
    join(userDataPath, 'resource-summary.json'),
    JSON.stringify({ version: 1, current, previous: null, previousHandled: true }),
  );
  const closed = await new Promise<ResourceMonitor>((resolve) => {
    const monitor = start(() => resolve(monitor));
  });
  expect(closed.previousDay()).toMatchObject({
    day: '2025-03-01',
    properties: { total_rss_mb_p95: 30, total_rss_mb_max: 31, gone_oom_count: 2, renderer_gone_count: 0, sample_count: 4 },
  });
  expect(closed.previousDay()?.properties).not.toHaveProperty('total_cpu_pct_p95');
  expect(closed.diagnostics().previous?.metrics).toEqual({ total_rss_mb: { p50: 20, p95: 30, max: 31.3 } });
  await runCauseEffect(closed.clearPreviousDay('2025-03-01'));
  await runCauseEffect(closed.close());
  expect(closed.previousDay()).toBeNull();
  expect(JSON.parse(await read('resource-summary.json'))).toMatchObject({ version: 1, previous: current, previousHandled: true });
});

test('samples, crashes and database requests are counted, and saved at the end', async () => {
  const monitor = start();
  monitor.recordDatabaseRequest(70);
  tellGone('renderer', 'oom');
  tellGone('renderer', 'clean-exit');
  await vi.waitFor(() => expect(monitor.diagnostics().current.samples).toBeGreaterThan(1), { timeout: 20_000 });
  await runCauseEffect(monitor.close());
  const { current } = JSON.parse(await read('resource-summary.json')) as {
    current: { counters: object; peaks: Record<string, number> };
  };
  expect(current.counters).toEqual({ renderer_gone_count: 1, gone_oom_count: 1, db_request_count: 1, db_slow_request_count: 1 });
  expect(current.peaks).toMatchObject({ active_turn_count: 3, db_request_ms: 70 });
  expect(current.peaks.total_rss_mb).toBeGreaterThan(10);
  expect(current.peaks.main_rss_mb).toBe(current.peaks.total_rss_mb);
});

test('a monitor that is closed before it has loaded keeps the saved days', async () => {
  const saved = JSON.stringify({ version: 1, kept: true });
  await writeFile(join(userDataPath, 'resource-summary.json'), saved);
  await runCauseEffect(start().close());
  expect(await read('resource-summary.json')).toBe(saved);
});

test('the trace sums up what was recorded', async () => {
  const trace = new PerformanceTrace(join(userDataPath, 'trace.jsonl'));
  for (let durationMs = 1; durationMs <= 20; durationMs++)
    trace.record({ kind: 'ipc', name: 'agent:list', durationMs, outcome: 'ok' });
  trace.record({ kind: 'exit', name: 'codex', durationMs: 5, outcome: 'killed' });
  const rows = await trace.summarize();
  expect(rows).toEqual([
    { kind: 'ipc', name: 'agent:list', count: 20, outcomes: { ok: 20 }, p50Ms: 10, p95Ms: 19, maxMs: 20 },
    { kind: 'exit', name: 'codex', count: 1, outcomes: { killed: 1 }, p50Ms: 5, p95Ms: 5, maxMs: 5 },
  ]);
});

test.each([
  ['{"kind":"ipc","name":"a","durationMs":1,"outcome":"ok","more":2}', { kind: 'ipc', name: 'a', durationMs: 1, outcome: 'ok' }],
  ['{"kind":"ipc","name":"a","durationMs":"1","outcome":"ok"}', null],
  ['{"kind":"other","name":"a","durationMs":1,"outcome":"ok"}', null],
  ['{"kind"', null],
  ['', null],
])('trace line %s', (line, expected) => expect(parseLine(line)).toEqual(expected));

test('a log keeps its newest lines within its limit', async () => {
  const path = join(userDataPath, 'short.jsonl');
  const log = new BoundedLog(path, 1000);
  await Promise.all(Array.from({ length: 200 }, (_, line) => log.append([{ line }])));
  const lines = (await log.lines()).filter((line) => line !== '').map((line) => (JSON.parse(line) as { line: number }).line);
  expect((await stat(path)).size).toBeLessThanOrEqual(1000);
  expect(lines).toEqual(Array.from({ length: lines.length }, (_, index) => 200 - lines.length + index));
  expect(lines.length).toBeGreaterThan(20);
});
