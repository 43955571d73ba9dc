import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'Kod: {code}',
  'error.reference.copy': 'Hata kodunu kopyala',
  'error.reference.copied': 'Hata kodu kopyalandı',
} satisfies TranslationOf<typeof english>;
