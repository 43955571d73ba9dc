/*
 * Japanese texts for showing and copying an error code, with a full-width colon in the label.
 */
import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': 'コード：{code}',
  'error.reference.copy': 'エラーコードをコピー',
  'error.reference.copied': 'エラーコードをコピーしました',
} satisfies TranslationOf<typeof english>;
