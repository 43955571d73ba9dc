// Opens the application, and bundles it first when its sources changed.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { build } from './build.ts';

const { main, bridge, pages } = await build();
const { start }: typeof import('../src/main/main.ts') = await import(pathToFileURL(join(main, 'main.js')).href);
await start({ bridgeScript: join(bridge, 'bridge.js'), pagesFolder: pages });
