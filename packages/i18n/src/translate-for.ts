import type { Locale } from '@tevu/contracts/app-language';
import { loadedCatalogue } from './catalogues.ts';
import { en, type MessageKey } from './messages/en/index.ts';
import { createTranslate, type Translate } from './translate.ts';

const translators = new Map<Locale, Translate<MessageKey>>();
const english: Translate<MessageKey> = createTranslate({ source: en, sourceLocale: 'en', locale: 'en' });

/** The translator of a language that was loaded; what the language lacks reads English. */
export const translateFor = (locale: Locale): Translate<MessageKey> => {
  const known = translators.get(locale);
  if (known) return known;
  const translation = loadedCatalogue(locale);
  if (translation === null) return english;
  const translate: Translate<MessageKey> = createTranslate({ source: en, sourceLocale: 'en', translation, locale });
  translators.set(locale, translate);
  return translate;
};
