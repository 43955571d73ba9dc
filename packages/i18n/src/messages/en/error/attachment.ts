/*
 * English texts for attachments that are refused, cannot be copied or are not shown. The meaning
 * of `{limit}` depends on the key: `largerThan` and `largerTogether` write "MB" after it and need
 * a number of megabytes, while `tooMany` counts files. The other size errors name no limit, so
 * they also serve where none is known. Texts with `{name}` point to one file among several; those
 * without it say "this file" or speak of all together.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('error.attachment', {
  'error.attachment.copyFailed': 'The picture could not be copied.',
  'error.attachment.credentials': 'This file holds keys or sign-ins, so it is not shown here.',
  'error.attachment.diskFileTooLarge': '{name} is too large.',
  'error.attachment.diskTotalTooLarge': 'Together, these files are too large.',
  'error.attachment.emlUnsupported': 'This server does not take e-mail files yet.',
  'error.attachment.fileTooLarge': 'This file is too large to send to the server.',
  'error.attachment.fileUnsupported': '{name} is a kind of file that this server does not take.',
  'error.attachment.mediaUnsupported': 'This server does not take audio and video files yet.',
  'error.attachment.mp4Unsupported': 'This server does not take MP4 files yet.',
  'error.attachment.notAFile': '{name} is a folder. Put it into an archive to attach it.',
  'error.attachment.largerThan': '{name} is larger than {limit} MB.',
  'error.attachment.largerTogether': 'Together, these files are larger than {limit} MB.',
  'error.attachment.notShown': 'This file lies outside of the agent’s folders and was not shown.',
  'error.attachment.previewTooLarge': 'This file is too large for a preview.',
  'error.attachment.tooMany': 'You can attach {limit} files at most.',
  'error.attachment.totalTooLarge': 'Together, these files are too large to send to the server.',
  'error.attachment.unavailable': 'This file is no longer available.',
  'error.attachment.zipUnsupported': 'This server does not take archives yet.',
});
