/*
 * German texts for errors of the storage overview. The name `{path}` stays untranslated, since the
 * placeholder is filled by that name.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Dieser Server unterstützt die Speicherübersicht nicht.',
  'error.storage.agentMissing': 'Diesen Agenten gibt es nicht.',
  'error.storage.unreadableFile': 'tevu kann {path} nicht lesen. Die Datei ist beschädigt.',
} satisfies TranslationOf<typeof english>;
