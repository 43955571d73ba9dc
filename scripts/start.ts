// Opens the application, and bundles it first when its sources changed.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from './build.ts';

// the runtime's own cache is not for the programs that the application starts
delete process.env.NODE_COMPILE_CACHE;
const { main, bridge, pages } = await build();
const { start }: typeof import('../src/main/main.ts') = await import(pathToFileURL(join(main, 'main.js')).href);
await start({ bridgeScript: join(bridge, 'bridge.js'), pagesFolder: pages });
