import { APP_INTERFACE_SIZES, type AppInterfaceSize } from '@tevu/contracts/preferences';
import type { PageWindow } from '@tevu/shell/page-window';
import { runCauseEffect } from '../../backend/effect-boundary.ts';
import type { Preferences } from '../../backend/preferences/preferences.ts';

/** What stands behind a page until it has drawn itself. The browser follows the computer by itself. */
const BACKGROUNDS = { system: undefined, dark: '#111111', light: '#ececec' } as const;

const nearestSize = (percent: number): AppInterfaceSize =>
  APP_INTERFACE_SIZES.reduce((best, size) => (Math.abs(size - percent) < Math.abs(best - percent) ? size : best));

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
    const colour = () => {
      if (this.backgroundColor) void window.setBackgroundColor(this.backgroundColor).catch(() => {});
    };
    const zoom = () => void window.setZoom(interfaceSize.zoomFactor).catch(() => {});
    if (interfaceSize.zoomFactor !== 1) zoom();
    const stops = [
      appearance.subscribe(colour),
      interfaceSize.subscribe(zoom),
      // the keys that zoom a browser's page set the size of the interface, in every window
      window.onZoomed((factor) => void runCauseEffect(interfaceSize.set({ percent: nearestSize(factor * 100) })).catch(zoom)),
    ];
    window.onClosed(() => {
      for (const stop of stops) stop();
    });
  }
}
