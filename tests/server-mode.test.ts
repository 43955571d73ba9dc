/*
 * Runs the server script as a process of its own and talks to it in two ways: further runs of the
 * same script with extra words administer it, and a client joins over HTTP with the code that one
 * of those runs prints. At the end the server has to exit with 0 on SIGTERM.
 */
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import { expect, onTestFinished, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { TeamClient } from '../src/main/team-api/testing/team-client.ts';
import { eventually } from './support/eventually.ts';

const SCRIPT = join(import.meta.dirname, '../scripts/server.ts');
const run = promisify(execFile);

/**
 * Lets the system choose a port and releases it again for the server. It was free at that moment
 * but is not reserved.
 */
const freePort = async (): Promise<string> => {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  return String(port);
};

test('a server without a browser lets a computer in by a code, and ends when it is told to', async () => {
  const folder = await temporaryFolder();
  const port = await freePort();
  const environment = { ...process.env, TEVU_BROWSER: 'none', TEVU_CODEX_PATH: 'none', TEVU_TEAM_API_PORT: port };
  const command = [SCRIPT, '--user-data-dir', folder];
  const server = spawn(process.execPath, command, { env: environment, stdio: ['ignore', 'pipe', 'inherit'] });
  // Listens from the start, so that an early exit is not missed.
  const ended = new Promise<number | null>((resolve) => server.once('exit', resolve));
  // Matters when the test fails before its own SIGTERM; a process that has already ended is not
  // affected.
  onTestFinished(() => void server.kill('SIGKILL'));
  // Rejects when the script exits with an error, which makes the first status check try again.
  const administer = async (...words: string[]): Promise<string> =>
    (await run(process.execPath, [...command, ...words], { env: environment })).stdout;

  await eventually(async () => expect(await administer('status')).toContain('server: online'));
  const [code] = /tevu-direct-v1:\S+/.exec(await administer('pair')) ?? [];
  const laptop = await new TeamClient(`http://127.0.0.1:${port}`).join(code!, 'laptop');
  expect(await laptop.call(TEAM_API_ROUTES.agents.all)).toEqual([]);
  expect(await administer('devices')).toContain('laptop');
  server.kill('SIGTERM');
  expect(await ended).toBe(0);
});
