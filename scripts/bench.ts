// Measures what a person feels. Words after the command narrow the scenarios: `npm run bench -- list`.
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Scenario } from '../bench/scenario.ts';
import { root } from './run.ts';

const folder = join(root, 'bench');
const filters = process.argv.slice(2).map((word) => word.toLowerCase());
let missed = 0;

for (const file of (await readdir(folder)).filter((name) => name.endsWith('.ts') && name !== 'scenario.ts').sort()) {
  const module: { scenarios?: readonly Scenario[] } = await import(pathToFileURL(join(folder, file)).href);
  for (const { name, limit, unit, run } of module.scenarios ?? []) {
    if (filters.length > 0 && !filters.some((word) => `${file} ${name}`.toLowerCase().includes(word))) continue;
    try {
      const figure = await run();
      const held = figure <= limit;
      if (!held) missed += 1;
      const shown = figure.toLocaleString('en', { maximumFractionDigits: figure < 10 ? 2 : 0 });
      console.log(`${held ? 'held  ' : 'MISSED'} ${name}: ${shown} ${unit} (at most ${limit.toLocaleString('en')})`);
    } catch (error) {
      missed += 1;
      console.log(`FAILED ${name}: ${error instanceof Error ? error.message : error}`);
    }
  }
}
process.exit(missed === 0 ? 0 : 1);
