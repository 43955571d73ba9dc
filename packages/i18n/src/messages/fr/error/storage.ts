/*
 * French texts for the storage errors. The typographic apostrophe in "n’existe" needs no escape
 * inside single quotes.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'Ce serveur ne prend pas en charge le stockage.',
  'error.storage.agentMissing': 'Cet agent n’existe pas.',
  'error.storage.unreadableFile': 'tevu ne peut pas lire {path}. Le fichier est endommagé.',
} satisfies TranslationOf<typeof english>;
