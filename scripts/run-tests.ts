import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import type { FailedFile } from './failed-files.ts';
import { root, run } from './run.ts';

/** When more files fail, something is broken for all of them. */
const MOST_ACCIDENTS = 20;

interface Outcome {
  readonly isPassed: boolean;
  readonly failed: readonly FailedFile[];
}

const runOnce = async (words: readonly string[]): Promise<Outcome> => {
  const folder = mkdtempSync(join(tmpdir(), 'tevu-tests-'));
  try {
    const report = join(folder, 'failed.json');
    const reporters = ['--reporter=default', `--reporter=${join(import.meta.dirname, 'failed-files.ts')}`];
    const code = await run('vitest', ['run', ...reporters, ...words], {
      TEVU_FAILED_FILES: report,
      // The tests start hundreds of processes from the same few files.
      NODE_COMPILE_CACHE: join(root, 'node_modules/.cache/compiled'),
    });
    if (code === 0) return { isPassed: true, failed: [] };
    return { isPassed: false, failed: JSON.parse(readFileSync(report, 'utf8')) };
  } catch {
    // Without a report Vitest itself failed, and has said why.
    return { isPassed: false, failed: [] };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
};

/**
 * Runs the tests, and the files that fail once more, one at a time. A file that fails again fails the run; one that passes then is
 * unsteady: it is listed at the end with its first failure.
 */
export const runTests = async (words: readonly string[]): Promise<boolean> => {
  const first = await runOnce(words);
  const paths = first.failed.map(({ path }) => path);
  const isWorthAnotherTry = paths.length > 0 && paths.length <= MOST_ACCIDENTS && !paths.includes('');
  if (first.isPassed || !isWorthAnotherTry) return first.isPassed;

  console.log(`\nOnce more, alone: ${paths.map((path) => relative(root, path)).join(', ')}`);
  const options = words.filter((word) => /^--.+=/.test(word));
  const second = await runOnce([...options, '--no-file-parallelism', ...paths]);
  const failedAgain = new Set(second.failed.map(({ path }) => path));
  const unsteady = first.failed.filter(({ path }) => !failedAgain.has(path));
  if (unsteady.length > 0 && (second.isPassed || failedAgain.size > 0)) {
    console.log('\nUnsteady: these files failed, and passed when they ran alone. Fix them in the next commit.');
    for (const { path, failure } of unsteady) console.log(`\n${relative(root, path)}\n${failure.replaceAll(/^/gm, '  ')}`);
  }
  return second.isPassed;
};
