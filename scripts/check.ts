// Types and lint, in a few seconds. `npm run check -- --fix` also formats.
import { run } from './run.ts';

export const check = async (fix = false): Promise<boolean> => {
  const codes = await Promise.all([
    ...['packages/contracts', '.', 'src/renderer'].map((folder) => run('tsc', ['--noEmit', '-p', folder])),
    run('biome', ['check', ...(fix ? ['--write'] : []), '--error-on-warnings', '--no-errors-on-unmatched', '.']),
  ]);
  return codes.every((code) => code === 0);
};

if (import.meta.main) process.exit((await check(process.argv.includes('--fix'))) ? 0 : 1);
