// Everything that must hold before a change lands. Words after the command narrow the tests: `npm test -- mailbox`.
import { installSystemPrograms } from '../tests/support/system-programs.ts';
import { build } from './build.ts';
import { check } from './check.ts';
import { runTests } from './run-tests.ts';

const filters = process.argv.slice(2);
installSystemPrograms();
// The first tests of the running application would wait for it.
const [checked] = filters.length > 0 ? [true] : await Promise.all([check(), build()]);
const tested = await runTests(['--project=!real', ...filters]);
process.exit(checked && tested ? 0 : 1);
