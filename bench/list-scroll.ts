import { extname, join } from 'node:path';
import { type CDPSession, chromium, type Page } from 'playwright';
import { build, type Rollup } from 'vite';
import solid from 'vite-plugin-solid';
import type { Scenario } from './scenario.ts';

const site = 'http://gallery.invalid/';
const types: Readonly<Record<string, string>> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css' };

/** The gallery of the UI kit, built for use and served out of memory. */
const openGallery = async (page: Page, name: string): Promise<void> => {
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

interface TraceEvent {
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
const longestScript = (events: readonly TraceEvent[], thread: Pick<TraceEvent, 'pid' | 'tid'>): number => {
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

const trace = async (client: CDPSession, work: () => Promise<void>): Promise<readonly TraceEvent[]> => {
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

const scrollList = async (): Promise<number> => {
  const browser = await chromium.launch({ executablePath: process.env.TEVU_BROWSER });
  try {
    const page = await browser.newPage({ viewport: { width: 900, height: 760 } });
    await openGallery(page, 'long-lists');
    const client = await page.context().newCDPSession(page);
    const longest: number[] = [];
    for (let pass = 0; pass < 3; pass++) {
      const events = await trace(client, async () => {
        // First row by row, then so fast that every frame shows other rows.
        for (const [yDistance, speed] of [
          [-30_000, 15_000],
          [-400_000, 600_000],
          [430_000, 600_000],
        ] as const) {
          await client.send('Input.synthesizeScrollGesture', { x: 200, y: 400, yDistance, speed, gestureSourceType: 'mouse' });
        }
      });
      const scroll = events.find(({ name, args }) => name === 'EventDispatch' && args?.data?.type === 'scroll');
      if (!scroll) throw new Error('The list did not scroll');
      longest.push(longestScript(events, scroll));
    }
    // The middle one: a pass may meet a pause that another program on the computer caused.
    return longest.sort((a, b) => a - b)[1] ?? 0;
  } finally {
    await browser.close();
  }
};

export const scenarios: Scenario[] = [
  { name: 'a list of 10,000 rows scrolls, longest script of a frame', limit: 16, unit: 'ms', run: scrollList },
];
