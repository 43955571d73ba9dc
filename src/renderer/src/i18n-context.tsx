import { type AppLanguage, DEFAULT_APP_LANGUAGE, formatLocale, type Locale, resolveLocale } from '@tevu/i18n/languages';
import { loadedLocale, TextProvider } from '@tevu/ui/text.tsx';
import { type Accessor, createContext, createRenderEffect, onCleanup, onMount, type ParentProps, useContext } from 'solid-js';
import { optimisticChoice } from './optimistic-choice.ts';

interface LanguagePreference {
  readonly language: AppLanguage;
}

/** What this page asks of the main process, which keeps the saved language for every window. */
export interface LanguagePort {
  readonly getAppLanguagePreference: () => Promise<LanguagePreference>;
  readonly setAppLanguagePreference: (preference: LanguagePreference) => Promise<LanguagePreference>;
  readonly onAppLanguagePreference: (listener: (preference: LanguagePreference) => void) => () => void;
}

export interface I18nValue {
  /** The choice shown now, `system` included. */
  readonly language: Accessor<AppLanguage>;
  readonly locale: Accessor<Locale>;
  readonly changeLanguage: (language: AppLanguage) => Promise<void>;
}

const I18nContext = createContext<I18nValue>();

/** The interface language and its setting. Texts come from `useText`. */
export const useI18n = (): I18nValue => {
  const value = useContext(I18nContext);
  if (!value) throw new Error('useI18n needs an I18nProvider above it.');
  return value;
};

interface I18nProviderProps extends ParentProps {
  readonly port: LanguagePort;
}

/** Keeps a page on the saved language. The first frame is drawn at once, in the language of the computer. */
export const I18nProvider = (props: I18nProviderProps) => {
  const language = optimisticChoice(DEFAULT_APP_LANGUAGE, async (next) => {
    const saved = await props.port.setAppLanguagePreference({ language: next });
    return saved.language;
  });
  const locale = loadedLocale(() => resolveLocale(language.value(), navigator.language));

  createRenderEffect(() => {
    document.documentElement.lang = locale();
  });
  onMount(() => {
    const confirm = (preference: LanguagePreference): void => language.confirm(preference.language);
    onCleanup(props.port.onAppLanguagePreference(confirm));
    props.port.getAppLanguagePreference().then(confirm, () => {});
  });

  return (
    <I18nContext.Provider value={{ language: language.value, locale, changeLanguage: language.change }}>
      <TextProvider locale={locale()} formatLocale={formatLocale(language.value(), navigator.language)}>
        {props.children}
      </TextProvider>
    </I18nContext.Provider>
  );
};
