import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Bu sunucu depolamayı desteklemiyor.',
  'error.storage.agentMissing': 'Bu ajan yok.',
  'error.storage.unreadableFile': 'tevu, {path} dosyasını okuyamıyor. Dosya bozuk.',
} satisfies TranslationOf<typeof english>;
