/*
 * Holds the English texts for a start that fails, finds damaged data or has to upgrade the chats
 * first.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * TEVU_BROWSER, --user-data-dir and docs/troubleshooting.md are names the reader has to type or
 * find, so they must match the real ones. The damaged text asks for a copy of the folder before
 * the next start, as that start checks the data.
 */
export default defineMessages('startup', {
  'startup.browserFailed':
    'The browser that draws the windows did not start. Install Chromium or Google Chrome again, or name another program in TEVU_BROWSER.\n\n{reason}',
  'startup.damagedBody':
    'tevu stopped writing, so that nothing gets lost. Quit it, and copy this folder to a safe place: {folder}\n\nThe next start checks the data. The troubleshooting guide, docs/troubleshooting.md, tells what to do then.',
  'startup.damagedTitle': 'Your local data is damaged',
  'startup.failedBody':
    '{message}\n\nYour local data was neither reset nor overwritten. It is in this folder: {folder}\n\nThe troubleshooting guide, docs/troubleshooting.md, tells what to do next.',
  'startup.failedTitle': 'tevu could not start',
  'startup.folderClosed':
    'tevu cannot write to its data folder. Give yourself the right to write there, or choose another folder with --user-data-dir.',
  'startup.upgradeBody': 'tevu opens as soon as it is done. This happens once after an update and may take some minutes.',
  'startup.upgradeTitle': 'Getting your chats ready',
});
