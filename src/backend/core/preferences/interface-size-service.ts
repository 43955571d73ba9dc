import type { InterfaceSizeStep } from '@tevu/contracts/interface-size-steps';
import {
  APP_INTERFACE_SIZES,
  type AppInterfaceSize,
  type AppInterfaceSizePreference,
  appInterfaceSizePreference,
  DEFAULT_APP_INTERFACE_SIZE,
} from '@tevu/contracts/preferences';
import { Effect } from 'effect';
import { createTevuLogger } from '../logger.ts';
import { PreferenceFile } from '../preference-file.ts';
import { exactly } from './preference-stores.ts';

const logger = createTevuLogger('interface-size');

const stepFrom = (percent: AppInterfaceSize, step: InterfaceSizeStep): AppInterfaceSize => {
  if (step === 'default') return DEFAULT_APP_INTERFACE_SIZE;
  const next = APP_INTERFACE_SIZES.indexOf(percent) + (step === 'larger' ? 1 : -1);
  return APP_INTERFACE_SIZES[next] ?? percent;
};

/** The zoom of the application's own pages. */
export class InterfaceSizeService {
  readonly #file: PreferenceFile<AppInterfaceSizePreference>;

  constructor({ path }: { readonly path: string }) {
    this.#file = new PreferenceFile({
      path,
      name: 'InterfaceSizeService',
      defaultValue: { percent: DEFAULT_APP_INTERFACE_SIZE },
      decode: exactly(appInterfaceSizePreference),
    });
  }

  get preference(): AppInterfaceSizePreference {
    return this.#file.get();
  }

  get zoomFactor(): number {
    return this.preference.percent / 100;
  }

  load() {
    return Effect.map(this.#file.load(), () => this.preference);
  }

  set({ percent }: AppInterfaceSizePreference) {
    return this.#file.update(() => ({ percent }));
  }

  /** One press of a shortcut or menu item, which have no place to show a failure. */
  step(step: InterfaceSizeStep): Effect.Effect<void> {
    const change = this.#file.update((current) => {
      const percent = stepFrom(current.percent, step);
      return percent === current.percent ? current : { percent };
    });
    return Effect.match(change, {
      onSuccess: () => {},
      onFailure: (error) => logger.warn('The interface size could not be saved.', error),
    });
  }

  subscribe(listener: (preference: AppInterfaceSizePreference) => void): () => void {
    return this.#file.subscribe(listener);
  }
}
