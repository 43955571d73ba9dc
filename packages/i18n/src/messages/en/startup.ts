import { defineMessages } from '../../define-messages.ts';

export default defineMessages('startup', {
  'startup.failedBody':
    '{message}\n\nYour local data was neither reset nor overwritten. The troubleshooting guide tells what to do next.',
  'startup.failedTitle': 'tevu could not start',
  'startup.upgradeBody': 'tevu opens as soon as it is done. This happens once after an update and may take some minutes.',
  'startup.upgradeTitle': 'Getting your chats ready',
});
