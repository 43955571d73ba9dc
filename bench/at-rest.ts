/** What Tevu takes while nobody works with it: a window in focus, and twenty agents that have nothing to do. */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { AgentUnderTest } from '../tests/support/agent-under-test.ts';
import { startApplication } from '../tests/support/application.ts';
import { Screen } from '../tests/support/screen.ts';
import type { Scenario } from './scenario.ts';

const AGENTS = 20;
const MEASURED_SECONDS = 30;
/** After that, nothing of the start is left to do. */
const SETTLED_MS = 20_000;
/**
 * The processor times in the stat files of Linux are counted in these ticks.
 */
const TICKS_PER_SECOND = 100;

interface Rest {
  readonly corePercent: number;
  readonly wakeUps: number;
}

/**
 * The program name stands in brackets and may itself contain spaces, so the split begins after the
 * last closing one. Index 0 is then the state, 1 the parent, 11 the user time and 12 the system
 * time.
 */
const fieldsOf = async (id: number): Promise<string[]> =>
  (await readFile(`/proc/${id}/stat`, 'utf8')).split(') ').at(-1)!.split(' ');

/** The process with all that it has started. */
const familyOf = async (id: number): Promise<number[]> => {
  // Names that are not numbers become NaN and fail the comparison, which leaves the processes.
  const ids = (await readdir('/proc')).map(Number).filter((each) => each > 0);
  const parents = new Map<number, number>();
  for (const each of ids) {
    // A process can end between the listing and the reading; it is then left out.
    const fields = await fieldsOf(each).catch(() => null);
    if (fields) parents.set(each, Number(fields[1]));
  }
  const family = new Set([id]);
  // Goes round until a pass adds nobody, as a child may be listed before its parent. With 30 under
  // 20 and 20 under 10, a search from 10 that meets 30 first adds 20 in the first pass, 30 in the
  // second and nothing in the third.
  for (let size = 0; size < family.size; ) {
    size = family.size;
    for (const [child, parent] of parents) if (family.has(parent)) family.add(child);
  }
  return [...family];
};

/**
 * User and system time together. A process that has ended counts as 0.
 */
const ticksOf = async (ids: readonly number[]): Promise<number> => {
  const each = ids.map(async (id) => {
    const fields = await fieldsOf(id).catch(() => []);
    return Number(fields[11] ?? 0) + Number(fields[12] ?? 0);
  });
  return (await Promise.all(each)).reduce((sum, ticks) => sum + ticks, 0);
};

/** How often its threads have gone to sleep, which is as often as something woke them. */
const sleepsOf = async (id: number): Promise<number> => {
  // The status of the process itself covers only its main thread, so the threads are read one by
  // one and summed.
  const threads = await readdir(`/proc/${id}/task`);
  const each = threads.map(async (thread) => {
    const status = await readFile(`/proc/${id}/task/${thread}/status`, 'utf8').catch(() => '');
    return Number(/^voluntary_ctxt_switches:\s+(\d+)/m.exec(status)?.[1] ?? 0);
  });
  return (await Promise.all(each)).reduce((sum, sleeps) => sum + sleeps, 0);
};

const measureRest = async (): Promise<Rest> => {
  const userData = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  let application: ChildProcess | null = null;
  try {
    await using screen = await Screen.open();
    // The block closes the first application before the second one starts on the same folder,
    // where it finds the agents.
    {
      await using first = await startApplication({ userData });
      for (let number = 0; number < AGENTS; number += 1) await AgentUnderTest.create(first, `Agent ${number}`);
    }
    // A debugger that is attached would keep the browser busy.
    const environment = { ...process.env, TEVU_BROWSER: '/usr/bin/chromium', TEVU_CODEX_PATH: 'none', ...screen.environment };
    const start = join(import.meta.dirname, '../scripts/start.ts');
    application = spawn(process.execPath, [start, '--user-data-dir', userData], { stdio: 'ignore', env: environment });
    await screen.control('search', '--sync', '--onlyvisible', '--class', 'tevu');
    await delay(SETTLED_MS);
    // The family is fixed here, so both readings cover the same processes. The wake-ups are read
    // for the started process alone.
    const family = await familyOf(application.pid!);
    const [ticks, sleeps] = [await ticksOf(family), await sleepsOf(application.pid!)];
    await delay(MEASURED_SECONDS * 1000);
    // 15 more ticks are 0.15 s of work in 30 s, which is 0.5 % of a core. 300 more sleeps are 10 a
    // second.
    return {
      corePercent: (((await ticksOf(family)) - ticks) / TICKS_PER_SECOND / MEASURED_SECONDS) * 100,
      wakeUps: ((await sleepsOf(application.pid!)) - sleeps) / MEASURED_SECONDS,
    };
  } finally {
    // The wait happens only if the signal could be sent. For a process that never started or has
    // already ended, it would have no end.
    const ended = new Promise((resolve) => application?.once('exit', resolve));
    if (application?.kill('SIGTERM')) await ended;
    await rm(userData, { recursive: true, force: true, maxRetries: 5 });
  }
};
/**
 * Keeps the promise and not the result, so both scenarios share one run of the measurement, and
 * also its failure.
 */
let measured: Promise<Rest> | null = null;
const rest = (): Promise<Rest> => {
  measured ??= measureRest();
  return measured;
};

export const scenarios: readonly Scenario[] = [
  {
    name: 'with 20 agents at rest and the window in focus, all processes together take',
    limit: 1,
    unit: '% of a core',
    run: async () => (await rest()).corePercent,
  },
  {
    name: 'meanwhile something wakes the main process',
    limit: 20,
    unit: 'times a second',
    run: async () => (await rest()).wakeUps,
  },
];
