import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Este servidor não oferece suporte a armazenamento.',
  'error.storage.agentMissing': 'O agente não existe.',
  'error.storage.unreadableFile': 'O tevu não consegue ler {path}. O arquivo está danificado.',
} satisfies TranslationOf<typeof english>;
