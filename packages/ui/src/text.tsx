import { loadedCatalogue, loadLanguage } from '@tevu/i18n/catalogues';
import { createFormat, type Format } from '@tevu/i18n/format';
import type { Locale } from '@tevu/i18n/languages';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { localizeSourceText } from '@tevu/i18n/source-recognition';
import type { Parameters, Translate } from '@tevu/i18n/translate';
import { translateFor } from '@tevu/i18n/translate-for';
import { type ErrorDetails, userErrorDetails, userErrorMessage } from '@tevu/i18n/user-error-text';
import { type Accessor, createComputed, createContext, createSignal, onCleanup, type ParentProps, useContext } from 'solid-js';

/** Every text of the screen. Each member reads the language when it is called, so text that is drawn through it follows a change. */
export interface TextValue {
  readonly locale: Accessor<Locale>;
  readonly t: Translate<MessageKey>;
  readonly format: Format;
  /** The sentence for a failure; `fallback` is the screen's own, for when nothing better is known. */
  readonly errorMessage: (error: unknown, fallback: string) => string;
  readonly errorDetails: (error: unknown, fallback: string) => ErrorDetails;
  /** A text that a host or the main process sent in English, in the person's language. Free text stays as it is. */
  readonly sourceText: (text: string) => string;
}

/** The format of the moment, whose members may be taken out and kept. */
const followingFormat = (current: Accessor<Format>): Format => ({
  get locale() {
    return current().locale;
  },
  get hour12() {
    return current().hour12;
  },
  number: (value, options) => current().number(value, options),
  compact: (value) => current().compact(value),
  percent: (value, options) => current().percent(value, options),
  currencyUsd: (value, options) => current().currencyUsd(value, options),
  date: (value, options) => current().date(value, options),
  list: (items) => current().list(items),
  fileSize: (bytes) => current().fileSize(bytes),
});

export const createTextValue = (locale: Accessor<Locale>, conventions: Accessor<string> = locale): TextValue => ({
  locale,
  t: (key: MessageKey, parameters?: Parameters) => translateFor(locale())(key, parameters),
  format: followingFormat(() => createFormat(locale(), conventions())),
  errorMessage: (error, fallback) => userErrorMessage(error, fallback, locale()),
  errorDetails: (error, fallback) => userErrorDetails(error, fallback, locale()),
  sourceText: (text) => localizeSourceText(text, locale()),
});

const [active, setActive] = createSignal(createTextValue(() => 'en'));
const TextContext = createContext<TextValue>();

/** The text value outside a component: for stores, toasts and other code that no provider surrounds. */
export const currentText: Accessor<TextValue> = active;

export const useText = (): TextValue => useContext(TextContext) ?? currentText();

/** The language to draw in: the wanted one once its texts are loaded, and until then the one before. */
export const loadedLocale = (wanted: Accessor<Locale>): Accessor<Locale> => {
  const [shown, setShown] = createSignal<Locale>('en');
  createComputed(() => {
    const locale = wanted();
    if (loadedCatalogue(locale) !== null) setShown(locale);
    // Without its texts the screen stays as it is: it can be read.
    else
      loadLanguage(locale).then(
        () => locale === wanted() && setShown(locale),
        () => {},
      );
  });
  return shown;
};

interface TextProviderProps extends ParentProps {
  readonly locale: Locale;
  /** The tag whose conventions numbers and dates follow. */
  readonly formatLocale?: string;
}

/** Gives what it surrounds another language. A screen that previews one nests its own provider. */
export const TextProvider = (props: TextProviderProps) => {
  const locale = loadedLocale(() => props.locale);
  const value = createTextValue(locale, () => props.formatLocale ?? locale());
  const outer = active();
  setActive(value);
  onCleanup(() => setActive((current) => (current === value ? outer : current)));
  return <TextContext.Provider value={value}>{props.children}</TextContext.Provider>;
};
