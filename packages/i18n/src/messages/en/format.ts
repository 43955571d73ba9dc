/*
 * Pairs a size with its English unit; 5 under the kilobytes key reads "5 KB".
 */
import { defineMessages } from '../../define-messages.ts';

export default defineMessages('format', {
  'format.fileSize.bytes': '{size} B',
  'format.fileSize.kilobytes': '{size} KB',
  'format.fileSize.megabytes': '{size} MB',
  'format.fileSize.gigabytes': '{size} GB',
  'format.fileSize.terabytes': '{size} TB',
});
