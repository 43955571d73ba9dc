// The tests against real agent programs, which it installs: the first run downloads some 500 MB. Words narrow them.
import { runTests } from './run-tests.ts';

process.exit((await runTests(['--project=real', ...process.argv.slice(2)])) ? 0 : 1);
