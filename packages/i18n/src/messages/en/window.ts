/*
 * Supplies the English texts for window titles, the empty window and a window that keeps closing.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * With a count of 3 the detail begins "The window closed 3 times".
 */
export default defineMessages('window', {
  'window.computerUsePermissionTitle': 'Computer use',
  'window.empty.body': 'Your agents and their chats will be here.',
  'window.empty.title': 'Nobody works here yet',
  'window.localHostTitle': 'Local server',
  'window.rendererLoop.detail': 'The window closed {count} times in a short while. The log is in {path}.',
  'window.rendererLoop.openLog': 'Open the log',
  'window.rendererLoop.restart': 'Restart tevu',
  'window.rendererLoop.title': 'The window keeps closing',
});
