/*
 * Korean texts for showing and copying an error code, checked against the English keys.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': '코드: {code}',
  'error.reference.copy': '오류 코드 복사',
  'error.reference.copied': '오류 코드 복사됨',
} satisfies TranslationOf<typeof english>;
