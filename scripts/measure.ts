// Runs the scenarios of one file, and prints each figure beside its target. Words after the file narrow them.
import { basename } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Scenario } from '../bench/scenario.ts';

/**
 * Imports the file named by the first argument and awaits its scenarios one after another, so that
 * none runs beside another. A figure above its limit or a thrown error makes the exit status 1,
 * but the remaining scenarios still run.
 */
const [file = '', ...words] = process.argv.slice(2);
const filters = words.map((word) => word.toLowerCase());
const module: { scenarios?: readonly Scenario[] } = await import(pathToFileURL(file).href);
let missed = 0;

for (const { name, limit, unit, run } of module.scenarios ?? []) {
  if (filters.length > 0 && !filters.some((word) => `${basename(file)} ${name}`.toLowerCase().includes(word))) continue;
  try {
    const figure = await run();
    const held = figure <= limit;
    if (!held) missed += 1;
    // Rounding is only for show: 100.4 against a limit of 100 is missed, though it prints as 100.
    const shown = figure.toLocaleString('en', { maximumFractionDigits: figure < 10 ? 2 : 0 });
    console.log(`${held ? 'held  ' : 'MISSED'} ${name}: ${shown} ${unit} (at most ${limit.toLocaleString('en')})`);
  } catch (error) {
    missed += 1;
    console.log(`FAILED ${name}: ${error instanceof Error ? error.message : error}`);
  }
}
process.exit(missed === 0 ? 0 : 1);
