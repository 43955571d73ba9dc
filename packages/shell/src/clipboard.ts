import { randomUUID } from 'node:crypto';
import type { Page } from './page.ts';
import type { PageScope } from './page-scope.ts';
import type { Schemes } from './schemes.ts';

/** The origin of the page that holds the clipboard; it serves nothing else. */
export const CLIPBOARD_ORIGIN = 'https://clipboard.tevu-shell.internal';

/**
 * The system's clipboard, whichever window has the focus. What is written never passes through the application's pages, but
 * through an empty one of its own. Without a display the content reaches the application's pages only.
 */
export class Clipboard {
  readonly #openPage: () => Promise<Page>;
  readonly #pictures = new Map<string, Uint8Array>();

  constructor(schemes: Schemes, openPage: () => Promise<Page>) {
    this.#openPage = openPage;
    schemes.handle(CLIPBOARD_ORIGIN, ({ url }) => {
      const picture = this.#pictures.get(url.pathname);
      return picture
        ? { headers: { 'content-type': 'image/png' }, body: picture }
        : { headers: { 'content-type': 'text/html' }, body: '<!doctype html><title>Clipboard</title>' };
    });
  }

  readText(): Promise<string> {
    return this.#use((page) => page.navigator.clipboard.readText(), null);
  }

  writeText(text: string): Promise<void> {
    return this.#use((page, value) => page.navigator.clipboard.writeText(value), text);
  }

  async writePng(picture: Uint8Array): Promise<void> {
    const path = `/${randomUUID()}`;
    this.#pictures.set(path, picture);
    try {
      await this.#use(async (page, address) => {
        const image = await (await fetch(address)).blob();
        await page.navigator.clipboard.write([new page.ClipboardItem({ 'image/png': image })]);
      }, `${CLIPBOARD_ORIGIN}${path}`);
    } finally {
      this.#pictures.delete(path);
    }
  }

  async #use<Value, Result>(action: (page: PageScope, value: Value) => Promise<Result>, value: Value): Promise<Result> {
    const page = await this.#openPage();
    try {
      await page.load(CLIPBOARD_ORIGIN);
      await page.pretendFocus();
      return await page.run(action, value);
    } finally {
      page.close().catch(() => {});
    }
  }
}
