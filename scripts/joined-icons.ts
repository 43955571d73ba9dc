import { join } from 'node:path';
import { rolldown } from 'rolldown';
import type { Plugin } from 'vite';
import { root } from './run.ts';

const iconModule = join(root, 'packages/ui/src/icon.tsx').replaceAll('\\', '/');
const joinedModule = iconModule.replace('.tsx', '.joined.js');

/**
 * Lucide ships a file for each glyph, and the icon module names hundreds. A server that hands out single modules would
 * spend most of a page test's time on them, so it gets the icon module with the glyphs inside. Builds need no such help.
 */
export const joinedIcons = (): Plugin => ({
  name: 'tevu-joined-icons',
  apply: 'serve',
  enforce: 'pre',
  async resolveId(source, importer, options) {
    // the search for packages, which Vite marks without a type, reads the module itself
    if ((options as { readonly scan?: boolean }).scan || !source.endsWith('/icon.tsx')) return;
    const resolved = await this.resolve(source, importer, { skipSelf: true });
    return resolved?.id === iconModule ? joinedModule : resolved;
  },
  async load(id) {
    if (id !== joinedModule) return;
    this.addWatchFile(iconModule);
    const bundle = await rolldown({
      input: iconModule,
      external: (source, importer) => source.startsWith('solid-js') || (source.startsWith('./') && importer === iconModule),
    });
    const { output } = await bundle.generate({ minify: true });
    await bundle.close();
    return output[0].code;
  },
});
