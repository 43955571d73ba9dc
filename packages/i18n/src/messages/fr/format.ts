/*
 * French size units, which count in octets: a size of 5 under kilobytes reads "5 Ko".
 */
import type { TranslationOf } from '../../define-messages.ts';
import type english from '../en/format.ts';

export default {
  'format.fileSize.bytes': '{size} o',
  'format.fileSize.kilobytes': '{size} Ko',
  'format.fileSize.megabytes': '{size} Mo',
  'format.fileSize.gigabytes': '{size} Go',
  'format.fileSize.terabytes': '{size} To',
} satisfies TranslationOf<typeof english>;
