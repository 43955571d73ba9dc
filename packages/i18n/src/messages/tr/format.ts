import type { TranslationOf } from '../../define-messages.ts';
import type english from '../en/format.ts';

export default {
  'format.fileSize.bytes': '{size} B',
  'format.fileSize.kilobytes': '{size} KB',
  'format.fileSize.megabytes': '{size} MB',
  'format.fileSize.gigabytes': '{size} GB',
  'format.fileSize.terabytes': '{size} TB',
} satisfies TranslationOf<typeof english>;
