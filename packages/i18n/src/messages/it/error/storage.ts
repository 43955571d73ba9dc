/*
 * Italian texts for the storage errors; {path} keeps its English name, though the sentence around
 * it is translated.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Questo server non supporta l’archiviazione.',
  'error.storage.agentMissing': 'L’agente non esiste.',
  'error.storage.unreadableFile': 'tevu non riesce a leggere {path}. Il file è danneggiato.',
} satisfies TranslationOf<typeof english>;
