/*
 * Installs each of the listed programs, runs it with `--version` in a fresh home folder, and
 * expects the version number it prints to be part of the path of its executable.
 */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { installRealProgram, REAL_PROGRAMS } from './support/real-programs.ts';

test.each(REAL_PROGRAMS)('%s is there, and starts', async (name) => {
  const executable = await installRealProgram(name);
  const home = await temporaryFolder();
  const { stdout } = await promisify(execFile)(executable, ['--version'], { env: { ...process.env, HOME: home } });
  expect(executable).toContain(/\d+\.\d+\.\d+/.exec(stdout)![0]);
});
