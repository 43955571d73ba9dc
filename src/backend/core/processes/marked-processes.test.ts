import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { endMarkedProcesses, markedProcesses } from './marked-processes.ts';

it.runIf(process.platform === 'linux')('ends what left its group, heeds no request and has lost its parent', async () => {
  const mark = randomUUID();
  const stubborn = `trap '' TERM; while :; do sleep 0.1; done`;
  spawn('/bin/sh', ['-c', `setsid /bin/sh -c "$STUBBORN" >/dev/null 2>&1 & exit 0`], {
    env: { PATH: process.env.PATH, TEVU_TEST_MARK: mark, STUBBORN: stubborn },
    stdio: 'ignore',
  });
  const left = () => markedProcesses('TEVU_TEST_MARK', new Set([mark]));
  await expect.poll(async () => (await left()).map(({ commandLine }) => commandLine).join()).toContain('trap');
  expect(await markedProcesses('TEVU_TEST_MARK', new Set(['another']))).toEqual([]);
  expect(await endMarkedProcesses('TEVU_TEST_MARK', new Set([mark]))).toBe(true);
  await delay(200);
  expect(await left()).toEqual([]);
});
