/*
 * English texts for computer use: what it does, which permissions it needs, and what is said when
 * it is ready, unavailable or failed to start. The area is spelled like the file, capital
 * included, because the catalogue test builds the expected prefix of the keys from the file name.
 */
import { defineMessages } from '../../define-messages.ts';

export default defineMessages('computerUse', {
  'computerUse.checkAgain': 'Check again',
  'computerUse.checking': 'Checking',
  'computerUse.compact.description': 'Let the agent see the screen and use the mouse and keyboard.',
  'computerUse.compact.title': 'Computer use',
  'computerUse.error.check': 'The permissions could not be checked.',
  'computerUse.error.openSettings': 'The system settings could not be opened.',
  'computerUse.error.startDriver': 'Computer use did not start.',
  'computerUse.openSettingsFailed.title': 'The system settings did not open',
  'computerUse.permissions.description': 'What the system has to allow',
  'computerUse.permissions.title': 'Permissions',
  'computerUse.ready.description': 'Agents for which you switch it on can use this computer.',
  'computerUse.ready.title': 'Computer use is ready',
  'computerUse.unavailable.title': 'Computer use is not available',
});
