/*
 * Confirms in English that a server was registered, removed or given a new name and logo.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('status.host', {
  'status.host.identityUpdated': 'The name and logo were saved.',
  'status.host.registered': 'The server is ready.',
  'status.host.removed': 'The server was removed.',
});
