import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { setTimeout as delay } from 'node:timers/promises';
import type { Scenario } from '../../../bench/scenario.ts';
import type { PageWindow } from '../src/page-window.ts';
import { type PageRequest, type Shell, startShell } from '../src/shell.ts';

const ORIGIN = 'https://app.tevu-app.internal';
const KILOBYTE = 'x'.repeat(1000);
const MEGABYTE = 1_048_576;

/** Runs what it is told to and reports what it found. */
const PAGE_SCRIPT = `
const events = [];
tevuTransport.listen('event', (number) => events.push(number));
tevuTransport.listen('run', async (scenario) => {
  if (scenario === 'requests') {
    const times = [];
    for (let turn = 0; turn < 2000; turn++) {
      const start = performance.now();
      await tevuTransport.request('echo', '${KILOBYTE}');
      times.push(performance.now() - start);
    }
    await tevuTransport.request('report', times.sort((a, b) => a - b)[1000]);
  } else if (scenario === 'events') await tevuTransport.request('report', events.splice(0));
  else await tevuTransport.request('echo', await tevuTransport.request('bytes'));
});`;

export interface ShellFigures {
  readonly startMilliseconds: number;
  readonly windowMilliseconds: number;
  /** A request of 1 KB with an answer of 1 KB. */
  readonly requestMedianMilliseconds: number;
  /** A thousand events a second to three windows: whether each got all of them, in order, and the longest stall meanwhile. */
  readonly areEventsComplete: boolean;
  readonly eventStallMilliseconds: number;
  /** 50 MB from the main process to a page and back. */
  readonly transferMilliseconds: number;
  readonly transferStallMilliseconds: number;
  /** Memory that twenty such transfers leave behind. */
  readonly transferGrowthMegabytes: number;
}

/** Measures the desktop shell with a browser of its own, headless. */
export const measureShell = async (browser: string): Promise<ShellFigures> => {
  const profile = mkdtempSync(join(tmpdir(), 'tevu-shell-speed-'));
  const bytes = new Uint8Array(50 * MEGABYTE);
  let report: (value: unknown) => void = () => {};
  const answer = ({ channel, values }: PageRequest): unknown => {
    if (channel === 'bytes') return bytes;
    if (channel === 'report' || values[0] instanceof Uint8Array) report(values[0]);
    return channel === 'echo' && typeof values[0] === 'string' ? values[0] : undefined;
  };
  const run = (window: PageWindow, scenario: string) =>
    new Promise<unknown>((resolve) => {
      report = resolve;
      window.emit('run', scenario);
    });

  const start = performance.now();
  const shell = await startShell({
    browser,
    profile,
    headless: true,
    windowClass: 'Tevu',
    pageOrigins: [ORIGIN],
    pageScript: PAGE_SCRIPT,
    onRequest: answer,
    onLeave: () => {},
  });
  try {
    const startMilliseconds = performance.now() - start;
    shell.schemes.handle(ORIGIN, () => ({
      headers: { 'content-type': 'text/html' },
      body: '<!doctype html><title>Speed</title>',
    }));
    const windowStart = performance.now();
    const window = await openWindow(shell);
    const windowMilliseconds = performance.now() - windowStart;
    const others = [await openWindow(shell), await openWindow(shell)];

    const requestMedianMilliseconds = (await run(window, 'requests')) as number;

    const windows = [window, ...others];
    const eventStallMilliseconds = await longestStall(() => emitForSeconds(windows, 3));
    const received: unknown[] = [];
    for (const each of windows) received.push(await run(each, 'events'));
    const areEventsComplete = received.every(
      (numbers) => Array.isArray(numbers) && numbers.length === 3000 && numbers.every((number, index) => number === index),
    );

    const once = () => run(window, 'transfer');
    await once();
    const transferStart = performance.now();
    const transferStallMilliseconds = await longestStall(once);
    const transferMilliseconds = performance.now() - transferStart;
    const before = process.memoryUsage.rss();
    for (let turn = 0; turn < 20; turn++) await once();
    const transferGrowthMegabytes = (process.memoryUsage.rss() - before) / MEGABYTE;

    return {
      startMilliseconds,
      windowMilliseconds,
      requestMedianMilliseconds,
      areEventsComplete,
      eventStallMilliseconds,
      transferMilliseconds,
      transferStallMilliseconds,
      transferGrowthMegabytes,
    };
  } finally {
    await shell.stop();
    rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
  }
};

const openWindow = async (shell: Shell): Promise<PageWindow> => {
  const window = await shell.windows.open({ bounds: { width: 800, height: 600 } });
  await window.load(`${ORIGIN}/`);
  return window;
};

const emitForSeconds = async (windows: readonly PageWindow[], seconds: number): Promise<void> => {
  const start = performance.now();
  for (let number = 0; number < seconds * 1000; number++) {
    for (const window of windows) window.emit('event', number, KILOBYTE);
    const wait = start + number - performance.now();
    if (wait > 1) await delay(wait);
  }
};

const longestStall = async (work: () => Promise<unknown>): Promise<number> => {
  const stalls = monitorEventLoopDelay({ resolution: 1 });
  stalls.enable();
  await work();
  stalls.disable();
  return stalls.max / 1e6;
};

let measured: Promise<ShellFigures> | null = null;
const figure = (read: (figures: ShellFigures) => number) => async () => {
  measured ??= measureShell(process.env.TEVU_BROWSER ?? 'chromium');
  return read(await measured);
};

export const scenarios: Scenario[] = [
  {
    name: 'answering a page request of 1 KB',
    limit: 5,
    unit: 'ms in the median',
    run: figure((figures) => figures.requestMedianMilliseconds),
  },
  {
    name: 'sending a thousand events a second to three windows, all in order',
    limit: 50,
    unit: 'ms of stall at worst',
    run: figure(({ areEventsComplete, eventStallMilliseconds }) => {
      if (!areEventsComplete) throw new Error('Events were lost or out of order.');
      return eventStallMilliseconds;
    }),
  },
  {
    name: 'carrying 50 MB to a page and back',
    limit: 50,
    unit: 'ms of stall at worst',
    run: figure((figures) => figures.transferStallMilliseconds),
  },
  {
    name: 'memory left behind by twenty such journeys',
    limit: 60,
    unit: 'MB',
    run: figure((figures) => figures.transferGrowthMegabytes),
  },
];
