import type { Bounds } from './bounds.ts';
import type { ExtensionDisplay } from './extension-api.ts';
import type { Helper } from './helper.ts';
import { Subscription } from './subscription.ts';

export interface Display {
  readonly id: string;
  readonly bounds: Bounds;
  /** The bounds without the task bar, menu bar and dock. */
  readonly workArea: Bounds;
  readonly isPrimary: boolean;
  /** The computer's own screen, not one that is plugged in. */
  readonly isInternal: boolean;
}

/** The screens, the primary one first. */
export class Displays {
  readonly #helper: Helper;
  readonly #changed = new Subscription<void>();
  #current: Promise<readonly Display[]> | null = null;
  readonly onChanged = this.#changed.subscribe;

  constructor(helper: Helper) {
    this.#helper = helper;
    helper.on('displaysChanged', () => {
      this.#current = null;
      this.#changed.tell();
    });
  }

  list(): Promise<readonly Display[]> {
    if (!this.#current) {
      const read = this.#read();
      this.#current = read;
      read.catch(() => {
        if (this.#current === read) this.#current = null;
      });
    }
    return this.#current;
  }

  async #read(): Promise<readonly Display[]> {
    const displays = await this.#helper.call((chrome) => chrome.system.display.getInfo(), null);
    return displays.map(readDisplay).sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary));
  }
}

const readDisplay = ({ id, bounds, workArea, isPrimary, isInternal }: ExtensionDisplay): Display => ({
  id,
  bounds: readBounds(bounds),
  workArea: readBounds(workArea),
  isPrimary,
  isInternal,
});
const readBounds = ({ left, top, width, height }: ExtensionDisplay['bounds']): Bounds => ({ x: left, y: top, width, height });
