// Everything that must hold before a change lands. Words after the command narrow the tests: `npm test -- mailbox`.
import { installSystemPrograms } from '../tests/support/system-programs.ts';
import { check } from './check.ts';
import { runTests } from './run-tests.ts';

const filters = process.argv.slice(2);
const checked = filters.length > 0 || (await check());
installSystemPrograms();
const tested = await runTests(['--project=!real', ...filters]);
process.exit(checked && tested ? 0 : 1);
