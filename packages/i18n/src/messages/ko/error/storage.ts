/*
 * Korean texts for the storage errors. The word for file follows {path}, so the particle fits
 * whatever the path ends in.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/storage.ts';

export default {
  'error.storage.unsupported': '이 서버는 저장 공간을 지원하지 않아요.',
  'error.storage.agentMissing': '이 에이전트는 존재하지 않아요.',
  'error.storage.unreadableFile': 'tevu가 {path} 파일을 읽을 수 없어요. 파일이 손상되었어요.',
} satisfies TranslationOf<typeof english>;
