import { oneOf, type Predicate } from './decoder-kit.ts';

/** The languages of the interface. */
export const LOCALES = ['de', 'es', 'en', 'fr', 'it', 'ja', 'ko', 'nl', 'pl', 'pt', 'ru', 'tr', 'zh'] as const;
export type Locale = (typeof LOCALES)[number];
export const isLocale: Predicate<Locale> = oneOf(LOCALES).is;

/** What a person can choose, in the order of the pickers; `system` is the language of the computer. */
export const APP_LANGUAGES = ['system', ...LOCALES] as const;
export type AppLanguage = (typeof APP_LANGUAGES)[number];
export const isAppLanguage: Predicate<AppLanguage> = oneOf(APP_LANGUAGES).is;
export const DEFAULT_APP_LANGUAGE: AppLanguage = 'system';
