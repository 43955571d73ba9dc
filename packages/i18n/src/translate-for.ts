import type { Locale } from '@tevu/contracts/app-language';
import { catalogues } from './catalogues.ts';
import { en, type MessageKey } from './messages/en/index.ts';
import { createTranslate, type Translate } from './translate.ts';

const translators = new Map<Locale, Translate<MessageKey>>();

/** The translator of a language; what the language lacks reads English. */
export const translateFor = (locale: Locale): Translate<MessageKey> => {
  let translate = translators.get(locale);
  if (!translate) {
    translate = createTranslate({ source: en, sourceLocale: 'en', translation: catalogues[locale], locale });
    translators.set(locale, translate);
  }
  return translate;
};
