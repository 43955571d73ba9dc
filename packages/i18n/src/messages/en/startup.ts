import { defineMessages } from '../../define-messages.ts';

export default defineMessages('startup', {
  'startup.failedBody':
    '{message}\n\nYour local data was neither reset nor overwritten. The troubleshooting guide tells what to do next.',
  'startup.failedTitle': 'tevu could not start',
});
