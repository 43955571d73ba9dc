import { enSource, type SourceKey } from './messages/en/source.ts';
import { createTranslate, type Translate } from './translate.ts';

/**
 * The English text of a failure or status. The main process raises it in English; a screen recognises the text and
 * shows it in the person's language.
 */
export const sourceText: Translate<SourceKey> = createTranslate({ source: enSource, sourceLocale: 'en', locale: 'en' });
