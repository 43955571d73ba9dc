import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, expect, test } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'tevu-lock-'));
const children: ChildProcess[] = [];
afterEach(async () => {
  const running = children.splice(0).filter(({ exitCode, signalCode }) => exitCode === null && signalCode === null);
  await Promise.all(running.map((child) => new Promise((resolve) => child.once('exit', resolve).kill('SIGTERM'))));
  rmSync(folder, { recursive: true, force: true });
});

const LAUNCHER = `
import { claimInstance } from ${JSON.stringify(fileURLToPath(new URL('./instance-lock.ts', import.meta.url)))};
const lock = await claimInstance(process.argv[1], { arguments: process.argv.slice(2), workingDirectory: process.cwd() });
console.log(lock ? 'owner' : 'handed over');
lock?.onLaunch((launch) => console.log(launch.arguments.join()));
if (lock) setInterval(() => {}, 1000);
process.once('SIGTERM', () => {
  lock.release();
  process.exit();
});
`;

/** One start of the application: the lines that it has written, and the promise of its next one. */
const launch = (place: string, link: string) => {
  const child = spawn(process.execPath, ['--input-type=module', '-e', LAUNCHER, place, link]);
  children.push(child);
  const lines: string[] = [];
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()));
  const wrote = Promise.withResolvers<void>();
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    lines.push(...text.trim().split('\n'));
    wrote.resolve();
  });
  return { child, lines, ended, wrote: wrote.promise };
};

test.each([
  ['a short folder', folder],
  ['a folder too deep for a socket', join(folder, 'deep'.repeat(40))],
])(
  'of many launches at once one owns %s and hears each other one once, also after its owner was killed',
  async (_name, place) => {
    const earlier = launch(place, 'tevu://earlier');
    await earlier.wrote;
    expect(earlier.lines).toEqual(['owner']);
    // Another user of the computer could hold a lock that they can read.
    if (process.platform !== 'win32') {
      for (const path of [place, join(place, 'instance-lock')]) expect(statSync(path).mode & 0o077).toBe(0);
    }
    earlier.child.kill('SIGKILL');
    await earlier.ended;

    const links = Array.from({ length: 10 }, (_, number) => `tevu://${number}`);
    const launches = links.map((link) => launch(place, link));
    await Promise.all(launches.map(({ wrote }) => wrote));
    const owners = launches.filter(({ lines }) => lines[0] === 'owner');
    expect(owners).toHaveLength(1);
    const [owner] = owners;
    await Promise.all(launches.filter((each) => each !== owner).map(({ ended }) => ended));
    const own = links[launches.indexOf(owner!)];
    await expect.poll(() => owner!.lines.slice(1).sort()).toEqual(links.filter((link) => link !== own));

    const last = launch(place, 'tevu://last');
    await last.ended;
    await expect.poll(() => owner!.lines.at(-1)).toBe('tevu://last');
  },
);
