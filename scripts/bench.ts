// Measures what a person feels. Words after the command narrow the scenarios: `npm run bench -- list`.
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { root, run } from './run.ts';

const folder = join(root, 'bench');
let isMissed = false;

// A process for each file: else a scenario is charged for collecting what the others loaded and left behind.
for (const file of (await readdir(folder)).filter((name) => name.endsWith('.ts') && name !== 'scenario.ts').sort()) {
  const status = await run('node', [join(import.meta.dirname, 'measure.ts'), join(folder, file), ...process.argv.slice(2)]);
  if (status !== 0) isMissed = true;
}
process.exit(isMissed ? 1 : 0);
