/*
 * Tests the test command from outside: it writes small test files into a temporary folder, starts
 * test.ts on them as a separate process, and judges by the exit status and the printed text.
 */
import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';

/**
 * The second run is a new process that remembers nothing, so isFirstRun leaves a mark on disk, one
 * for each name, to let a test fail once and then pass.
 */
const FILES = {
  'steady.test.js': `test('holds', () => {})`,
  'unsteady.test.js': `import { isFirstRun } from './first-run.js';
    test('holds the second time', () => {
      if (isFirstRun('unsteady')) throw new Error('Too early');
    })`,
  'stray.test.js': `import { isFirstRun } from './first-run.js';
    test('leaves a failure behind', async () => {
      if (isFirstRun('stray')) setTimeout(() => { throw new Error('Nobody waits'); });
      await new Promise((resolve) => setTimeout(resolve, 50));
    })`,
  'broken.test.js': `test('never holds', () => { throw new Error('Broken') })`,
  'first-run.js': `import { existsSync, writeFileSync } from 'node:fs';
    export const isFirstRun = (name) => {
      const mark = import.meta.dirname + '/' + name;
      const isFirst = !existsSync(mark);
      writeFileSync(mark, '');
      return isFirst;
    }`,
};

test('a failed file runs once more, alone: a second failure fails the run, and one that passes is told', async () => {
  const folder = await temporaryFolder();
  for (const [name, text] of Object.entries(FILES)) writeFileSync(join(folder, name), text);
  const { VITEST: _, ...env } = process.env;
  // Options are written with an equals sign because the second run takes over only those that have
  // one.
  const runTests = (...words: string[]) =>
    spawnSync(process.execPath, [join(import.meta.dirname, 'test.ts'), `--root=${folder}`, '--globals=true', ...words], {
      encoding: 'utf8',
      env: { ...env, NO_COLOR: '1' },
    });

  // Vitest matches words as parts of a path: 'steady' picks both steady.test.js and
  // unsteady.test.js, while broken.test.js stays out.
  const unsteady = runTests('steady', 'stray');
  expect(unsteady.status, unsteady.stdout + unsteady.stderr).toBe(0);
  const told = unsteady.stdout.split('Unsteady:')[1];
  expect(told).toMatch(/unsteady\.test\.js\n {2}holds the second time\n {2}Error: Too early\n.*unsteady\.test\.js:3/);
  expect(told).toMatch(/stray\.test\.js\n {2}Error: Nobody waits/);
  // The name steady.test is also the end of unsteady.test, where an n precedes it; [^n] lets that
  // one pass.
  expect(told).not.toMatch(/[^n]steady\.test/);

  const broken = runTests('broken');
  expect(broken.status).toBe(1);
  expect(broken.stdout).not.toContain('Unsteady:');
});
