/*
 * Supplies the English texts of the file preview: its buttons, empty or unreadable contents, and
 * files that have no preview.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * The two {limit} texts count different things. In folder.truncated it is entries, in
 * preview.truncated characters, so a limit of 200 reads "Only the first 200 entries are shown."
 * for a folder.
 */
export default defineMessages('preview', {
  'preview.archive.empty': 'This archive is empty.',
  'preview.archive.readFailed': 'This archive cannot be read.',
  'preview.docx.empty': 'This document is empty.',
  'preview.docx.readFailed': 'This document cannot be read.',
  'preview.folder.empty': 'This folder is empty.',
  'preview.folder.truncated': 'Only the first {limit} entries are shown.',
  'preview.panel.download': 'Download',
  'preview.panel.openExternally': 'Open in another app',
  'preview.panel.rawHtml': 'Show the code',
  'preview.panel.rawMarkdown': 'Show the plain text',
  'preview.panel.wrapLines': 'Wrap lines',
  'preview.truncated': 'Only the first {limit} characters are shown.',
  'preview.unavailable': 'This file cannot be shown.',
  'preview.unsupported.description': 'You can open it in another app.',
  'preview.unsupported.openExternally': 'Open in another app',
  'preview.unsupported.title': 'No preview for this file',
});
