/*
 * Polish texts for the storage errors; satisfies checks the object against the English and keeps
 * its own inferred type.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Ten serwer nie obsługuje pamięci.',
  'error.storage.agentMissing': 'Ten agent nie istnieje.',
  'error.storage.unreadableFile': 'tevu nie może odczytać {path}. Plik jest uszkodzony.',
} satisfies TranslationOf<typeof english>;
