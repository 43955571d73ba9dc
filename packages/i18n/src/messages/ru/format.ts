import type { TranslationOf } from '../../define-messages.ts';
import type english from '../en/format.ts';

export default {
  'format.fileSize.bytes': '{size} Б',
  'format.fileSize.kilobytes': '{size} КБ',
  'format.fileSize.megabytes': '{size} МБ',
  'format.fileSize.gigabytes': '{size} ГБ',
  'format.fileSize.terabytes': '{size} ТБ',
} satisfies TranslationOf<typeof english>;
