/*
 * Italian texts for showing and copying an error code, with {code} spelt as in English.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Codice: {code}',
  'error.reference.copy': 'Copia il codice di errore',
  'error.reference.copied': 'Codice di errore copiato',
} satisfies TranslationOf<typeof english>;
