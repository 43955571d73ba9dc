/*
 * Supplies the English error texts for customizing, such as a stale page, a full table limit or a
 * version that is gone, under keys sharing the error.customize prefix.
 */
import { defineMessages } from '../../../define-messages.ts';

/**
 * {entity} is the one placeholder here. With "Budget" the text reads "Type Budget to delete it.",
 * so it should carry exactly what has to be typed.
 */
export default defineMessages('error.customize', {
  'error.customize.applyFailed': 'The change could not be made.',
  'error.customize.chatWidgetsPaused': 'Changes to chats are paused, so nothing was left to change.',
  'error.customize.confirmDelete': 'Type {entity} to delete it.',
  'error.customize.invalid': 'No usable change came out of this. Say it in other words.',
  'error.customize.nothingChecked': 'Choose at least one change.',
  'error.customize.notUndoable': 'This change cannot be undone.',
  'error.customize.rowFailed': 'This entry no longer exists.',
  'error.customize.stale': 'The page changed meanwhile. Look at it again.',
  'error.customize.tableLimit': 'There is no room for more tables.',
  'error.customize.tooManyRecords': 'This would change too many entries at once.',
  'error.customize.valueInvalid': 'A value does not fit its field.',
  'error.customize.versionMissing': 'This version no longer exists.',
});
