import type { PageWindow } from '@tevu/shell/page-window';
import type { Preferences } from '../../backend/preferences/preferences.ts';

/** What stands behind a page until it has drawn itself; the page begins dark too when it follows the computer. */
const BACKGROUNDS = { system: '#121212', dark: '#121212', light: '#ffffff' } as const;

/** Keeps windows in the colours and the size that the person chose for the interface. */
export class WindowStyle {
  readonly #preferences: Pick<Preferences, 'appearance' | 'interfaceSize'>;

  constructor(preferences: Pick<Preferences, 'appearance' | 'interfaceSize'>) {
    this.#preferences = preferences;
  }

  get backgroundColor(): string {
    return BACKGROUNDS[this.#preferences.appearance.preference.appearance];
  }

  /** From now until the window closes. */
  apply(window: PageWindow): void {
    const { appearance, interfaceSize } = this.#preferences;
    const zoom = () => void window.setZoom(interfaceSize.zoomFactor).catch(() => {});
    if (interfaceSize.zoomFactor !== 1) zoom();
    const stops = [
      appearance.subscribe(() => void window.setBackgroundColor(this.backgroundColor).catch(() => {})),
      interfaceSize.subscribe(zoom),
    ];
    window.onClosed(() => {
      for (const stop of stops) stop();
    });
  }
}
