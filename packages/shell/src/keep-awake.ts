import { type ShellFeature, UnsupportedError } from './features.ts';
import type { Helper } from './helper.ts';

/** Keeps the computer, not its screen, from going to sleep while it is held. Ends with the browser at the latest. */
export class KeepAwake {
  readonly #helper: Helper;
  readonly #unsupported: ReadonlySet<ShellFeature>;

  constructor(helper: Helper, unsupported: ReadonlySet<ShellFeature>) {
    this.#helper = helper;
    this.#unsupported = unsupported;
  }

  async hold(): Promise<void> {
    if (this.#unsupported.has('keep-awake')) throw new UnsupportedError('keep-awake');
    return this.#helper.call((chrome) => chrome.power.requestKeepAwake('system'), null);
  }

  release(): Promise<void> {
    return this.#helper.call((chrome) => chrome.power.releaseKeepAwake(), null);
  }
}
