/** Every page starts with English. The other languages are loaded when somebody reads them. */
import type { Locale } from '@tevu/contracts/app-language';
import type { Catalogue } from './define-messages.ts';
import { en } from './messages/en/index.ts';

const LANGUAGES: Readonly<Record<Locale, () => Promise<Catalogue>>> = {
  en: async () => en,
  de: async () => (await import('./messages/de/index.ts')).de,
  es: async () => (await import('./messages/es/index.ts')).es,
  fr: async () => (await import('./messages/fr/index.ts')).fr,
  it: async () => (await import('./messages/it/index.ts')).it,
  ja: async () => (await import('./messages/ja/index.ts')).ja,
  ko: async () => (await import('./messages/ko/index.ts')).ko,
  nl: async () => (await import('./messages/nl/index.ts')).nl,
  pl: async () => (await import('./messages/pl/index.ts')).pl,
  pt: async () => (await import('./messages/pt/index.ts')).pt,
  ru: async () => (await import('./messages/ru/index.ts')).ru,
  tr: async () => (await import('./messages/tr/index.ts')).tr,
  zh: async () => (await import('./messages/zh/index.ts')).zh,
};

const loaded = new Map<Locale, Catalogue>([['en', en]]);

/** Null before the language was loaded. */
export const loadedCatalogue = (locale: Locale): Catalogue | null => loaded.get(locale) ?? null;

/** Comes before the first text in the language; until then its texts read English. */
export const loadLanguage = async (locale: Locale): Promise<void> => {
  if (!loaded.has(locale)) loaded.set(locale, await LANGUAGES[locale]());
};
