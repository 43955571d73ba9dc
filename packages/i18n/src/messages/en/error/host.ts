/*
 * Gives the English texts for errors about a server and its members, such as a taken port, lost
 * access or an unknown time zone.
 */
import { defineMessages } from '../../../define-messages.ts';

/**
 * None of these texts has a placeholder, so they can be shown as they stand.
 */
export default defineMessages('error.host', {
  'error.host.identityLocalOnly': 'The name and logo of this server can only be changed on its own computer.',
  'error.host.memberNotFound': 'This person is no longer a member.',
  'error.host.portTaken': 'Another program uses the port of this server. End it, then start the server again.',
  'error.host.reserveAddressFailed': 'The address of the server could not be reserved. Try again.',
  'error.host.teamAccessUnavailable': 'You no longer have access to this server.',
  'error.host.timezoneInvalid': 'This time zone is not known.',
  'error.host.webRtcNotConfigured': 'This server cannot be reached from outside yet.',
});
