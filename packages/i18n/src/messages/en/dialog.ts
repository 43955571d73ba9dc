import { defineMessages } from '../../define-messages.ts';

export default defineMessages('dialog', {
  'dialog.failed': 'That did not work. Try again.',
  'dialog.filesArchive': 'Files',
  'dialog.filter.attachment': 'File',
  'dialog.filter.jsonDocument': 'JSON document',
  'dialog.save': 'Save the file',
});
