import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Этот сервер не поддерживает хранилище.',
  'error.storage.agentMissing': 'Такого агента нет.',
  'error.storage.unreadableFile': 'tevu не может прочитать {path}. Файл повреждён.',
} satisfies TranslationOf<typeof english>;
