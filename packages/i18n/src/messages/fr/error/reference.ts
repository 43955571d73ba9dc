/*
 * French texts for showing and copying an error code; French puts a space before the colon.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Code : {code}',
  'error.reference.copy': 'Copier le code d’erreur',
  'error.reference.copied': 'Code d’erreur copié',
} satisfies TranslationOf<typeof english>;
