// The UI kit in a browser. `npm run gallery -- --screenshots FOLDER` draws every page in both schemes instead.
import { mkdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright';
import { createServer } from 'vite';
import solid from 'vite-plugin-solid';
import { joinedIcons } from './joined-icons.ts';
import { root } from './run.ts';

/**
 * Serves the gallery folder through a Vite development server set up entirely here, then goes one
 * of two ways. Without --screenshots the listening server keeps the process alive for a person to
 * browse. With it, a headless Chromium reads the page names from the gallery's own links and
 * visits the wanted ones in both schemes. Browser and server are closed at the end, so that the
 * process can finish.
 */
const { values } = parseArgs({
  options: { screenshots: { type: 'string' }, page: { type: 'string' }, width: { type: 'string', default: '1440' } },
});

const server = await createServer({
  configFile: false,
  root: join(root, 'packages/ui/gallery'),
  cacheDir: join(root, 'node_modules/.cache/gallery'),
  plugins: [solid(), joinedIcons()],
  server: { host: '127.0.0.1', fs: { allow: [root] } },
  logLevel: values.screenshots ? 'error' : 'info',
});
await server.listen();
/**
 * Vite fills in the addresses only once the server listens, so this has to come after listen().
 */
const address = server.resolvedUrls?.local[0] ?? '';

if (values.screenshots === undefined) {
  console.log(`The UI kit stands at ${address}`);
} else {
  const folder = resolve(values.screenshots);
  await mkdir(folder, { recursive: true });
  const browser = await chromium.launch({ executablePath: process.env.TEVU_BROWSER });
  const page = await browser.newPage({ viewport: { width: Number(values.width), height: 900 }, deviceScaleFactor: 2 });
  page.on('pageerror', (error) => console.error(error));
  await page.goto(address);
  const names = await page
    .locator('.gallery-list a')
    .evaluateAll((links) => links.map((link) => new URLSearchParams(link.getAttribute('href') ?? '').get('page') ?? ''));
  for (const name of names.filter((name) => values.page === undefined || name === values.page)) {
    for (const scheme of ['dark', 'light']) {
      await page.goto(`${address}?page=${name}&scheme=${scheme}&bare`);
      await page.locator('[data-ready]').waitFor();
      // Fonts may still be loading when the page calls itself ready; without this wait the picture
      // could show fallback letters.
      await page.evaluate('document.fonts.ready');
      const file = join(folder, `${name}-${scheme}.png`);
      await page.screenshot({ path: file, fullPage: true, animations: 'disabled' });
      console.log(file);
    }
  }
  await browser.close();
  await server.close();
}
