import { type AppLanguage, DEFAULT_APP_LANGUAGE, isAppLanguage, type Locale } from '@tevu/contracts/app-language';
import { record, when } from '@tevu/contracts/decoder-kit';
import { loadLanguage } from '@tevu/i18n/catalogues';
import { resolveLocale } from '@tevu/i18n/languages';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Parameters, Translate } from '@tevu/i18n/translate';
import { translateFor } from '@tevu/i18n/translate-for';
import { Effect, Semaphore } from 'effect';
import { PreferenceFile } from '../preference-file.ts';
import { exactly } from './preference-stores.ts';

export interface LanguagePreference {
  readonly language: AppLanguage;
}

export interface LanguageOptions {
  readonly path: string;
  /** The language tag of the computer. */
  readonly systemLocale: string;
}

/** The language of the interface, for the menu, notifications and every window alike. */
export class LanguageService {
  readonly #systemLocale: string;
  readonly #file: PreferenceFile<LanguagePreference>;
  #locale: Locale;
  readonly #changes = Semaphore.makeUnsafe(1);

  constructor({ path, systemLocale }: LanguageOptions) {
    this.#systemLocale = systemLocale;
    this.#file = new PreferenceFile({
      path,
      name: 'LanguageService',
      defaultValue: { language: DEFAULT_APP_LANGUAGE },
      decode: exactly(record({ language: when(isAppLanguage) })),
    });
    this.#locale = this.#resolve(this.preference.language);
    this.#file.subscribe(({ language }) => {
      this.#locale = this.#resolve(language);
    });
  }

  #resolve(language: AppLanguage): Locale {
    return resolveLocale(language, this.#systemLocale);
  }

  /** Comes before any text in the language. */
  readonly #loadTexts = (language: AppLanguage) => Effect.promise(() => loadLanguage(this.#resolve(language)));

  /** Whoever holds on to this reads the language of the moment. */
  readonly translate: Translate<MessageKey> = (key: MessageKey, parameters?: Parameters) =>
    translateFor(this.#locale)(key, parameters);

  get preference(): LanguagePreference {
    return this.#file.get();
  }

  get locale(): Locale {
    return this.#locale;
  }

  load() {
    return this.#file.load().pipe(
      Effect.tap(() => this.#loadTexts(this.preference.language)),
      Effect.map(() => {
        this.#locale = this.#resolve(this.preference.language);
        return this.preference;
      }),
    );
  }

  set({ language }: LanguagePreference) {
    // Some texts load faster than others: the last choice counts, not the slowest.
    return this.#changes.withPermit(
      Effect.andThen(
        this.#loadTexts(language),
        this.#file.update(() => ({ language })),
      ),
    );
  }

  subscribe(listener: (preference: LanguagePreference) => void): () => void {
    return this.#file.subscribe(listener);
  }
}
