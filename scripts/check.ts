// Types and lint, in a few seconds. `npm run check -- --fix` also formats.
import { run } from './run.ts';

// What the compiler learned of unchanged files is kept, so the next check is several times cheaper.
const typeCheck = (name: string, folder: string) =>
  run('tsc', ['--noEmit', '--incremental', '--tsBuildInfoFile', `build/types-${name}.tsbuildinfo`, '-p', folder]);

export const check = async (fix = false): Promise<boolean> => {
  const codes = await Promise.all([
    typeCheck('contracts', 'packages/contracts'),
    typeCheck('main', '.'),
    typeCheck('pages', 'src/renderer'),
    run('biome', ['check', ...(fix ? ['--write'] : []), '--error-on-warnings', '--no-errors-on-unmatched', '.']),
  ]);
  return codes.every((code) => code === 0);
};

if (import.meta.main) process.exit((await check(process.argv.includes('--fix'))) ? 0 : 1);
