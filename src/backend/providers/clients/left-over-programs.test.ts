import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { eventually } from '../../../../tests/support/eventually.ts';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import { LeftOverPrograms } from './left-over-programs.ts';

/** A program that heeds no friendly signal. */
const startStubborn = async () => {
  const child = spawn('/bin/sh', ['-c', 'trap "" TERM; echo ready; while true; do sleep 0.1; done'], { detached: true });
  onTestFinished(() => void child.kill('SIGKILL'));
  await once(child.stdout, 'data');
  return child;
};

test.skipIf(process.platform === 'win32')('the next start ends the programs of an earlier run, and nothing else', async () => {
  const file = join(await temporaryFolder(), 'agent-programs.json');
  const [left, stranger] = [await startStubborn(), await startStubborn()];
  new LeftOverPrograms(file).remember(() => [left.pid!, stranger.pid!]);
  const stored = await eventually(async () => JSON.parse(await readFile(file, 'utf8')));
  expect(stored.programs).toHaveLength(2);
  // Another program has the id now.
  stored.programs[1].started = `${stored.programs[1].started}0`;
  await writeFile(file, JSON.stringify(stored));

  await new LeftOverPrograms(file).end();
  await eventually(() => expect(left.signalCode).toBe('SIGKILL'));
  expect(stranger.signalCode).toBeNull();
});
