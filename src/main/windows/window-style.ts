import type { PageWindow } from '@tevu/shell/page-window';
import type { Preferences } from '../../backend/core/preferences/preferences.ts';

/** What stands behind a page until it has drawn itself. The browser follows the computer by itself. */
const BACKGROUNDS = { system: undefined, dark: '#111111', light: '#ececec' } as const;

/** Keeps windows in the colours and the size that the person chose for the interface. */
export class WindowStyle {
  readonly #preferences: Pick<Preferences, 'appearance' | 'interfaceSize'>;

  constructor(preferences: Pick<Preferences, 'appearance' | 'interfaceSize'>) {
    this.#preferences = preferences;
  }

  /** For a new window. */
  get backgroundColor(): string | undefined {
    return BACKGROUNDS[this.#preferences.appearance.preference.appearance];
  }

  /** From now until the window closes. */
  apply(window: PageWindow): void {
    const { appearance, interfaceSize } = this.#preferences;
    const colour = () => void window.setBackgroundColor(this.backgroundColor).catch(() => {});
    const zoom = () => void window.setZoom(interfaceSize.zoomFactor).catch(() => {});
    if (interfaceSize.zoomFactor !== 1) zoom();
    const stops = [appearance.subscribe(colour), interfaceSize.subscribe(zoom)];
    window.onClosed(() => {
      for (const stop of stops) stop();
    });
  }
}
