/*
 * Japanese texts for the storage errors; {path} stands mid-sentence, before the particle that
 * marks the object.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': 'このサーバーはストレージに対応していません。',
  'error.storage.agentMissing': 'このエージェントは存在しません。',
  'error.storage.unreadableFile': 'tevu は {path} を読み込めません。ファイルが壊れています。',
} satisfies TranslationOf<typeof english>;
