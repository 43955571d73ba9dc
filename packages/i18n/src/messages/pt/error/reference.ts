import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Código: {code}',
  'error.reference.copy': 'Copiar o código do erro',
  'error.reference.copied': 'Código do erro copiado',
} satisfies TranslationOf<typeof english>;
