import { randomUUID } from 'node:crypto';
import { filePreviewPageUrl } from '@tevu/contracts/file-previews';

const MOST_PAGES = 12;

interface PreviewPage {
  readonly mimeType: string;
  readonly bytes: Uint8Array;
}

/** Files that a frame shows while they are previewed. One that nobody gave back makes room for newer ones. */
export class PreviewPages {
  readonly #pages = new Map<string, PreviewPage>();

  /** Answers the address of the page. */
  add(page: PreviewPage): string {
    const address = filePreviewPageUrl(randomUUID());
    this.#pages.set(address, page);
    const [oldest] = this.#pages.keys();
    if (this.#pages.size > MOST_PAGES && oldest !== undefined) this.#pages.delete(oldest);
    return address;
  }

  get(address: string): PreviewPage | null {
    return this.#pages.get(address) ?? null;
  }

  release(address: string): void {
    this.#pages.delete(address);
  }
}
