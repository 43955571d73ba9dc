/*
 * English texts for opening, previewing, downloading and revealing attachments. Revealing has
 * three texts, because Explorer and Finder are called by name and other systems just speak of the
 * folder. Some errors have the same wording under two keys, so a change to one leaves the other as
 * it was.
 */
import { defineMessages } from '../../define-messages.ts';

export default defineMessages('attachment', {
  'attachment.download': 'Download {name}',
  'attachment.error.download': 'The file could not be downloaded.',
  'attachment.error.fileFallback': 'File',
  'attachment.error.fileNotFoundAt': 'There is no file at {path}.',
  'attachment.error.open': 'The file could not be opened.',
  'attachment.error.openFile': 'The file could not be opened.',
  'attachment.error.preview': '{name} could not be shown.',
  'attachment.error.previewFile': '{name} could not be shown.',
  'attachment.loadMedia': 'Load {name}',
  'attachment.notFound': 'No longer there',
  'attachment.open': 'Open {name}',
  'attachment.openFile': 'Open',
  'attachment.preview': 'Show {name}',
  'attachment.previewUnavailable': 'The picture is not available.',
  'attachment.revealExplorer': 'Show {name} in Explorer',
  'attachment.revealFiles': 'Show {name} in its folder',
  'attachment.revealFinder': 'Show {name} in Finder',
});
