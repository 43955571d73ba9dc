// Opens the application, and bundles it first when its sources changed.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { takeFirstSteps } from '../src/main/start-up/first-steps.ts';
import { build } from './build.ts';

// It is for this program alone, not for those that agents start.
delete process.env.NODE_COMPILE_CACHE;
const begun = takeFirstSteps(process.argv.slice(2));
// The application tells of a failure.
begun.catch(() => {});
const { main, bridge, pages } = await build();
const { start }: typeof import('../src/main/main.ts') = await import(pathToFileURL(join(main, 'main.js')).href);
await start({ bridgeScript: join(bridge, 'bridge.js'), pagesFolder: pages }, begun);
