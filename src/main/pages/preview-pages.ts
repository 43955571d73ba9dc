import { randomUUID } from 'node:crypto';
import { filePreviewPageUrl } from '@tevu/contracts/file-previews';

const MOST_PAGES = 12;

/** Web pages among the files that are being previewed. A page that nobody gave back makes room for newer ones. */
export class PreviewPages {
  readonly #pages = new Map<string, Uint8Array>();

  /** Answers the address of the page. */
  add(bytes: Uint8Array): string {
    const address = filePreviewPageUrl(randomUUID());
    this.#pages.set(address, bytes);
    const [oldest] = this.#pages.keys();
    if (this.#pages.size > MOST_PAGES && oldest !== undefined) this.#pages.delete(oldest);
    return address;
  }

  get(address: string): Uint8Array | null {
    return this.#pages.get(address) ?? null;
  }

  release(address: string): void {
    this.#pages.delete(address);
  }
}
