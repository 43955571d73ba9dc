/** The gallery of the UI kit in a browser, and how long its scripts take. */
import { extname, join } from 'node:path';
import type { CDPSession, Page } from 'playwright';
import { build, type Rollup } from 'vite';
import solid from 'vite-plugin-solid';

const site = 'http://gallery.invalid/';
const types: Readonly<Record<string, string>> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' };

/** The gallery of the UI kit, built for use and served out of memory. */
export const openGallery = async (page: Page, name: string): Promise<void> => {
  const { output } = (await build({
    configFile: false,
    root: join(import.meta.dirname, '..', 'packages/ui/gallery'),
    plugins: [solid()],
    logLevel: 'error',
    build: { write: false },
  })) as Rollup.RollupOutput;
  const files = new Map(output.map((file) => [file.fileName, file.type === 'chunk' ? file.code : file.source]));
  await page.route(`${site}**`, (route) => {
    const path = new URL(route.request().url()).pathname.slice(1) || 'index.html';
    const body = files.get(path);
    return body === undefined
      ? route.fulfill({ status: 404 })
      : route.fulfill({ body: Buffer.from(body), contentType: types[extname(path)] ?? 'application/octet-stream' });
  });
  await page.goto(`${site}?page=${name}&bare`);
  await page.locator('[data-ready]').waitFor();
};

export interface TraceEvent {
  readonly name: string;
  readonly pid: number;
  readonly tid: number;
  readonly ts: number;
  /** Like the time stamp and the duration of other events, but of the thread: other programs do not count. */
  readonly tts?: number;
  readonly tdur?: number;
  readonly args?: { readonly data?: { readonly type?: string } };
}

/** Whatever runs script: an event's handler, a timer, an animation frame, an observer, a promise's continuation. */
const scriptEvents = new Set([
  'FunctionCall',
  'EvaluateScript',
  'RunMicrotasks',
  'FireAnimationFrame',
  'TimerFire',
  'EventDispatch',
]);

/** The longest time that script took from one frame to the next, in milliseconds. */
export const longestScript = (events: readonly TraceEvent[], thread: Pick<TraceEvent, 'pid' | 'tid'>): number => {
  const own = events.filter(({ pid, tid }) => pid === thread.pid && tid === thread.tid).sort((a, b) => a.ts - b.ts);
  let longest = 0;
  let current = 0;
  let counted = 0;
  for (const { name, tts = 0, tdur = 0 } of own) {
    if (name === 'Commit') current = 0;
    if (!scriptEvents.has(name)) continue;
    // Calls lie inside each other: each moment counts once.
    current += Math.max(0, tts + tdur - Math.max(tts, counted));
    counted = Math.max(counted, tts + tdur);
    longest = Math.max(longest, current);
  }
  return longest / 1000;
};

export const trace = async (client: CDPSession, work: () => Promise<void>): Promise<readonly TraceEvent[]> => {
  const events: TraceEvent[] = [];
  const collect = ({ value }: { value: readonly object[] }) => void events.push(...(value as readonly TraceEvent[]));
  client.on('Tracing.dataCollected', collect);
  await client.send('Tracing.start', {
    transferMode: 'ReportEvents',
    traceConfig: {
      includedCategories: ['devtools.timeline', 'disabled-by-default-devtools.timeline', 'devtools.timeline.frame'],
    },
  });
  await work();
  const complete = new Promise((resolve) => client.once('Tracing.tracingComplete', resolve));
  await client.send('Tracing.end');
  await complete;
  client.off('Tracing.dataCollected', collect);
  return events;
};
