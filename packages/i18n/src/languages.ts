import { APP_LANGUAGES, type AppLanguage, isLocale, type Locale } from '@tevu/contracts/app-language';

export { APP_LANGUAGES, type AppLanguage, DEFAULT_APP_LANGUAGE, type Locale } from '@tevu/contracts/app-language';

export interface LanguageOption {
  readonly id: AppLanguage;
  /** The language's own name for itself, the same in every interface language. */
  readonly label: string;
  readonly lang?: string;
}

const SYSTEM: LanguageOption = { id: 'system', label: 'System default' };
const LABELS: Readonly<Record<AppLanguage, LanguageOption>> = {
  system: SYSTEM,
  de: { id: 'de', label: 'Deutsch', lang: 'de' },
  es: { id: 'es', label: 'Español', lang: 'es' },
  en: { id: 'en', label: 'English', lang: 'en' },
  fr: { id: 'fr', label: 'Français', lang: 'fr' },
  it: { id: 'it', label: 'Italiano', lang: 'it' },
  ja: { id: 'ja', label: '日本語', lang: 'ja' },
  ko: { id: 'ko', label: '한국어', lang: 'ko' },
  nl: { id: 'nl', label: 'Nederlands', lang: 'nl' },
  pl: { id: 'pl', label: 'Polski', lang: 'pl' },
  pt: { id: 'pt', label: 'Português (Brasil)', lang: 'pt-BR' },
  ru: { id: 'ru', label: 'Русский', lang: 'ru' },
  tr: { id: 'tr', label: 'Türkçe', lang: 'tr' },
  zh: { id: 'zh', label: '简体中文', lang: 'zh-CN' },
};

export const APP_LANGUAGE_OPTIONS: readonly LanguageOption[] = APP_LANGUAGES.map((id) => LABELS[id]);

/** The option of a saved language. One that this build does not ship reads as the system's, so no picker is blank. */
export const appLanguageOption = (language: string): LanguageOption =>
  APP_LANGUAGE_OPTIONS.find(({ id }) => id === language) ?? SYSTEM;

const parseTag = (tag: string): Intl.Locale | null => {
  try {
    return new Intl.Locale(tag);
  } catch {
    return null;
  }
};

/** The language whose texts are read. */
export const resolveLocale = (language: AppLanguage, systemLocale: string): Locale => {
  if (isLocale(language)) return language;
  const spoken = parseTag(systemLocale)?.language;
  return isLocale(spoken) ? spoken : 'en';
};

/**
 * The tag whose conventions numbers and dates follow: the words of the interface with the habits of the person's region,
 * so an English interface in Germany shows "3 Sept 2025, 15:04".
 */
export const formatLocale = (language: AppLanguage, systemLocale: string): string => {
  const locale = resolveLocale(language, systemLocale);
  const system = parseTag(systemLocale);
  if (system?.language === locale) return system.baseName;
  return system?.region ? `${locale}-${system.region}` : (LABELS[locale].lang ?? locale);
};
