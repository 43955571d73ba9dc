import type { TranslationOf } from '../../../define-messages.ts';
import type english from '../../en/error/reference.ts';

export default {
  'error.reference.label': '代码：{code}',
  'error.reference.copy': '复制错误代码',
  'error.reference.copied': '已复制错误代码',
} satisfies TranslationOf<typeof english>;
