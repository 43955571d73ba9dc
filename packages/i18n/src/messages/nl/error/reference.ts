/*
 * Dutch texts for showing and copying an error code; a key the English lacks is a type error.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Code: {code}',
  'error.reference.copy': 'Kopieer de foutcode',
  'error.reference.copied': 'Foutcode gekopieerd',
} satisfies TranslationOf<typeof english>;
