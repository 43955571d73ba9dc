/*
 * Spanish texts for showing and copying an error code, checked against the keys of the English
 * module.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Código: {code}',
  'error.reference.copy': 'Copiar el código de error',
  'error.reference.copied': 'Código de error copiado',
} satisfies TranslationOf<typeof english>;
