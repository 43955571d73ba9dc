/*
 * Polish texts for showing and copying an error code, with the same {code} placeholder as in
 * English.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Kod: {code}',
  'error.reference.copy': 'Kopiuj kod błędu',
  'error.reference.copied': 'Skopiowano kod błędu',
} satisfies TranslationOf<typeof english>;
