import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Код: {code}',
  'error.reference.copy': 'Копировать код ошибки',
  'error.reference.copied': 'Код ошибки скопирован',
} satisfies TranslationOf<typeof english>;
