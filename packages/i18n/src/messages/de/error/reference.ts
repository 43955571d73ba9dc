/*
 * German texts for the error code and its copy button; `{code}` keeps its English name.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Code: {code}',
  'error.reference.copy': 'Fehlercode kopieren',
  'error.reference.copied': 'Fehlercode kopiert',
} satisfies TranslationOf<typeof english>;
