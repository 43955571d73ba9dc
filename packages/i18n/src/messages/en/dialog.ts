/*
 * English texts for file dialogs and for the question asked before a file outside the agent’s
 * folders is shown. Blank lines set `{path}` apart as a paragraph of its own.
 */
import { defineMessages } from '../../define-messages.ts';

export default defineMessages('dialog', {
  'dialog.failed': 'That did not work. Try again.',
  'dialog.filesArchive': 'Files',
  'dialog.filter.attachment': 'File',
  'dialog.filter.jsonDocument': 'JSON document',
  'dialog.outsideFile.detail':
    'The chat names a file that lies outside of the agent’s folders:\n\n{path}\n\nShow it only if you expect that. The other files of its folder can be shown from then on too.',
  'dialog.outsideFile.show': 'Show the file',
  'dialog.outsideFile.title': 'Show a file from elsewhere?',
  'dialog.save': 'Save the file',
});
