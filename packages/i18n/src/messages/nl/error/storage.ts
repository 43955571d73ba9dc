/*
 * Dutch texts for the storage errors, typed by the English module, so a renamed key there has to
 * be renamed here.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Deze server ondersteunt geen opslag.',
  'error.storage.agentMissing': 'Deze agent bestaat niet.',
  'error.storage.unreadableFile': 'tevu kan {path} niet lezen. Het bestand is beschadigd.',
} satisfies TranslationOf<typeof english>;
