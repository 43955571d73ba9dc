import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type ShellOptions, startShell } from './shell.ts';

const APP = 'https://app.tevu-app.internal';
let profile: string;
const children: ChildProcess[] = [];
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'tevu-end-'));
});
afterEach(() => {
  for (const child of children.splice(0)) child.kill('SIGKILL');
  rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
});

const options = (): ShellOptions => ({
  browser: process.env.TEVU_BROWSER ?? '/usr/bin/chromium',
  profile,
  headless: true,
  windowClass: 'Tevu',
  pageOrigins: [APP],
  pageScript: '',
  onRequest: () => {},
  onLeave: () => {},
});

/** Empty for a process that has ended. */
const readProcessFile = (id: number, name: string): string => {
  try {
    return readFileSync(`/proc/${id}/${name}`, 'utf8');
  } catch {
    return '';
  }
};
const isOwnChild = (id: number): boolean => readProcessFile(id, 'status').includes(`\nPPid:\t${process.pid}\n`);
/** Every process of the browser that runs on the profile. */
const browserProcesses = (): number[] =>
  readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .map(Number)
    .filter((id) => readProcessFile(id, 'cmdline').includes(`--user-data-dir=${profile}`));

/** An application that shows a window and ends in order when it is told to. */
const OWNER = `
import { startShell } from ${JSON.stringify(fileURLToPath(new URL('./shell.ts', import.meta.url)))};
const shell = await startShell({ ...JSON.parse(process.argv[1]), onRequest: () => {}, onLeave: () => {} });
shell.schemes.handle(${JSON.stringify(APP)}, () => ({ headers: { 'content-type': 'text/html' }, body: 'x' }));
const window = await shell.windows.open({ bounds: { width: 400, height: 300 } });
await window.load(${JSON.stringify(`${APP}/`)});
process.once('SIGTERM', () => shell.stop());
console.log('ready');
`;
const startOwner = async () => {
  const owner = spawn(process.execPath, ['--input-type=module', '-e', OWNER, JSON.stringify(options())], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  children.push(owner);
  const ended = new Promise<number | null>((resolve) => owner.once('exit', resolve));
  await new Promise((resolve) => owner.stdout!.once('data', resolve));
  return { owner, ended };
};

test.runIf(process.platform === 'linux')('a killed browser rejects at once what waits for it', async () => {
  const shell = await startShell(options());
  const window = await shell.windows.open({ bounds: { width: 400, height: 300 } });
  const waiting = window.run(() => new Promise(() => {}), null);
  const closed = new Promise<void>(window.onClosed);
  // Not the lowest id: ids begin anew when they run out.
  process.kill(browserProcesses().find(isOwnChild)!, 'SIGKILL');
  await expect(waiting).rejects.toThrow('without an answer');
  await closed;
  expect(await shell.ended).toMatchObject({ isExpected: false, signal: 'SIGKILL' });
  await expect(shell.windows.open({ bounds: { width: 400, height: 300 } })).rejects.toThrow();
  await shell.stop();
});

test.runIf(process.platform === 'linux')('the browser ends with its application, however that ends', async () => {
  const killed = await startOwner();
  expect(browserProcesses()).not.toEqual([]);
  killed.owner.kill('SIGKILL');
  // at once, while the earlier browser still holds the profile
  const told = await startOwner();
  told.owner.kill('SIGTERM');
  expect(await told.ended).toBe(0);
  await expect.poll(browserProcesses).toEqual([]);
});

test('a browser program that is not there is named', async () => {
  await expect(startShell({ ...options(), browser: '/nowhere/browser' })).rejects.toThrow('/nowhere/browser did not start');
});
