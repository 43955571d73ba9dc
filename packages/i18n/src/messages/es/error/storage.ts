/*
 * Spanish texts for the storage errors; the English module is imported as a type and adds nothing
 * at run time.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Este servidor no admite el almacenamiento.',
  'error.storage.agentMissing': 'El agente no existe.',
  'error.storage.unreadableFile': 'tevu no puede leer {path}. El archivo está dañado.',
} satisfies TranslationOf<typeof english>;
