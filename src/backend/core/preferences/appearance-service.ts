import { type AppAppearancePreference, appAppearancePreference, DEFAULT_APP_APPEARANCE } from '@tevu/contracts/app-appearance';
import { Effect } from 'effect';
import { PreferenceFile } from '../preference-file.ts';
import { exactly } from './preference-stores.ts';

export interface AppearanceOptions {
  readonly path: string;
  /** Whether this computer can blur the desktop behind a window. */
  readonly supportsTransparentWindow: boolean;
}

/** The colours of the application and the glass of its main window. */
export class AppearanceService {
  readonly #supportsTransparentWindow: boolean;
  readonly #file: PreferenceFile<AppAppearancePreference>;

  constructor({ path, supportsTransparentWindow }: AppearanceOptions) {
    this.#supportsTransparentWindow = supportsTransparentWindow;
    this.#file = new PreferenceFile({
      path,
      name: 'AppearanceService',
      defaultValue: { appearance: DEFAULT_APP_APPEARANCE, transparentWindow: false },
      decode: exactly(appAppearancePreference),
    });
  }

  /** As it applies here: a saved glass window stays saved on a computer that cannot show it. */
  get preference(): AppAppearancePreference {
    const { appearance, transparentWindow } = this.#file.get();
    return { appearance, transparentWindow: transparentWindow && this.#supportsTransparentWindow };
  }

  load() {
    return Effect.map(this.#file.load(), () => this.preference);
  }

  set(change: Partial<AppAppearancePreference>) {
    return Effect.map(
      this.#file.update((current) => ({ ...current, ...change })),
      () => this.preference,
    );
  }

  subscribe(listener: (preference: AppAppearancePreference) => void): () => void {
    return this.#file.subscribe(() => listener(this.preference));
  }
}
