import { join } from 'node:path';
import { defineConfig, type Plugin } from 'vite';
import solid from 'vite-plugin-solid';

const root = import.meta.dirname;

/** The script sets the colours of the page, so the browser waits for it before the first frame. The build forgets the attribute. */
const firstFrame: Plugin = {
  name: 'tevu-first-frame',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => html.replace('<script type="module"', '<script type="module" blocking="render"'),
  },
};

export default defineConfig({
  root,
  plugins: [solid(), firstFrame],
  build: {
    outDir: join(root, '../../build/pages'),
    emptyOutDir: true,
    // the one browser that shows the pages is the one that was found on this computer
    target: 'esnext',
    modulePreload: { polyfill: false },
    assetsInlineLimit: 0,
    rolldownOptions: { input: [join(root, 'index.html'), join(root, 'helper.html')] },
  },
});
