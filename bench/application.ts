/*
 * Times real starts of the application and of a bare browser up to their first paint, and the
 * round trip of a small request from the page. Starts are timed from outside with the wall clock,
 * because the paint time is read in another process and both must share one scale. Single runs
 * vary, so medians are reported. Profiles live in temporary folders and are used again within one
 * measurement.
 */
import { spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { chromium } from 'playwright';
import { startApplication } from '../tests/support/application.ts';
import type { Scenario } from './scenario.ts';

/**
 * Sorts a copy and takes the middle: index 1 of three figures, index 3 of seven. An even count
 * gives the upper of the two in the middle, and there must be at least one figure.
 */
const median = (figures: readonly number[]): number => figures.toSorted((one, other) => one - other)[figures.length >> 1]!;

/**
 * Milliseconds since the epoch, so Date.now() can be subtracted. Before the first paint the entry
 * is missing and the sum is NaN, which is falsy and keeps the loop in startBrowser going.
 */
const PAINTED = `performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0]?.startTime`;

/** From the command to the first frame with something to see, on a built tree. */
const startTevu = async (userData: string): Promise<number> => {
  const begin = Date.now();
  await using application = await startApplication({ userData, command: ['npm', 'start', '--'] });
  const paintedAt = await application.waitFor(() => application.page.evaluate<number>(PAINTED));
  // the sources changed since the last run, so this one also measured the build
  return application.output.includes('Building') ? startTevu(userData) : (paintedAt - begin) / 1000;
};

/** The same for the browser alone, with a page of one word. */
const startBrowser = async (profile: string): Promise<number> => {
  // The profile is used for several runs, and the file of an earlier one would name a port that is
  // no longer open.
  await rm(join(profile, 'DevToolsActivePort'), { force: true });
  const begin = Date.now();
  const words = ['--headless=new', `--user-data-dir=${profile}`, '--remote-debugging-port=0', '--no-first-run'];
  // Chromium refuses to run as root with its sandbox. Windows has no getuid, hence the optional
  // call.
  const mayRun = process.getuid?.() === 0 ? ['--no-sandbox'] : [];
  const program = spawn(process.env.TEVU_BROWSER ?? '/usr/bin/chromium', [...words, ...mayRun, 'data:text/html,Tevu'], {
    stdio: 'ignore',
  });
  // Listens before the kill, so that the exit cannot be missed.
  const ended = new Promise((resolve) => program.once('exit', resolve));
  try {
    for (;;) {
      // The first line of the file is the port. Until the file exists, the port is an empty string
      // and the round ends in the pause.
      const [port] = (await readFile(join(profile, 'DevToolsActivePort'), 'utf8').catch(() => '')).split('\n');
      const browser = port ? await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => null) : null;
      const paintedAt = await browser?.contexts()[0]?.pages()[0]?.evaluate<number>(PAINTED);
      await browser?.close();
      if (paintedAt) return (paintedAt - begin) / 1000;
      await delay(20);
    }
  } finally {
    program.kill();
    await ended;
  }
};

/**
 * The await before measure matters: without it, the folder would be removed while the measurement
 * still runs.
 */
const inFolder = async <Figure>(measure: (folder: string) => Promise<Figure>): Promise<Figure> => {
  const folder = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  try {
    return await measure(folder);
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
};

const firstPaint = (): Promise<number> =>
  inFolder(async (userData) => median([await startTevu(userData), await startTevu(userData), await startTevu(userData)]));

/** In turns, so that whatever else the computer does slows both. */
const againstBrowser = (): Promise<number> =>
  inFolder(async (folder) => {
    const shares: number[] = [];
    // A start of 1.8 s against 0.9 s gives a share of 2. Both profiles are new only in the first
    // pair.
    for (let pair = 0; pair < 7; pair += 1) {
      const tevu = await startTevu(join(folder, 'tevu'));
      shares.push(tevu / (await startBrowser(join(folder, 'browser'))));
    }
    return median(shares);
  });

/** Through bridge, door and decoders, as a page asks. */
const pageRequest = async (): Promise<number> => {
  await using application = await startApplication();
  // The clock runs inside the page, so the way between Playwright and the page is not counted.
  const times = await application.page.evaluate<number[]>(`(async () => {
    const times = [];
    for (let turn = 0; turn < 1000; turn += 1) {
      const start = performance.now();
      await tevu.getAppInfo();
      times.push(performance.now() - start);
    }
    return times;
  })()`);
  return median(times);
};

export const scenarios: readonly Scenario[] = [
  { name: 'npm start shows the workspace', limit: 2, unit: 's', run: firstPaint },
  { name: 'that is as long as a bare browser takes', limit: 2, unit: 'times', run: againstBrowser },
  { name: 'the running application answers a page', limit: 5, unit: 'ms in the median', run: pageRequest },
];
