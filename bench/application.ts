import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startApplication } from '../tests/support/application.ts';
import type { Scenario } from './scenario.ts';

const median = (figures: readonly number[]): number => figures.toSorted((one, other) => one - other)[figures.length >> 1]!;

/** From the command to the first frame with something to see, on a built tree. */
const firstPaint = async (): Promise<number> => {
  const userData = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  const run = async (): Promise<number> => {
    const begin = Date.now();
    await using application = await startApplication({ userData, command: ['npm', 'start', '--'] });
    const paintedAt = await application.waitFor(() =>
      application.page.evaluate<number>(
        `performance.timeOrigin + performance.getEntriesByName('first-contentful-paint')[0]?.startTime`,
      ),
    );
    // the sources changed since the last run, so this one also measured the build
    return application.output.includes('Building') ? run() : (paintedAt - begin) / 1000;
  };
  try {
    return median([await run(), await run(), await run()]);
  } finally {
    await rm(userData, { recursive: true, force: true });
  }
};

/** Through bridge, door and decoders, as a page asks. */
const pageRequest = async (): Promise<number> => {
  await using application = await startApplication();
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
  { name: 'the running application answers a page', limit: 5, unit: 'ms in the median', run: pageRequest },
];
