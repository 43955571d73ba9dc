/*
 * English texts for signing in, invitations and places on a server. The texts about codes keep two
 * cases apart: `codeNotSent` says that sending failed and invites another try, whereas the
 * delivery texts leave open whether the code arrives, so the reader looks in the inbox first. A
 * full server is told in two ways, `memberLimit` to somebody who has to ask the owner and
 * `memberLimitOwner` to the owner. Only `networkBlocked` and `serviceStatus` have placeholders,
 * `{host}` and `{status}`.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('error.auth', {
  'error.auth.codeNotSent': 'The code could not be sent. Try again.',
  'error.auth.codeNotVerified': 'The code could not be checked. Try again.',
  'error.auth.deliveryInterrupted': 'The connection was lost while the code was sent. It may still arrive.',
  'error.auth.deliveryTimeout': 'Sending the code took too long. It may still arrive.',
  'error.auth.deliveryUnknown': 'It is not certain that the code was sent. Check your inbox before you try again.',
  'error.auth.emailMismatch': 'This invitation was sent to another e-mail address.',
  'error.auth.hostTaken': 'This server already belongs to another account.',
  'error.auth.inviteExpired': 'This invitation has expired. Ask for a new one.',
  'error.auth.memberLimit': 'This server has no free places. Ask its owner to make room.',
  'error.auth.memberLimitOwner': 'Your server has no free places. Remove a member first.',
  'error.auth.membershipRevoked': 'You are no longer a member of this server.',
  'error.auth.networkBlocked': 'This network does not let tevu reach {host}. Try another network.',
  'error.auth.serviceError': 'The account service refused the request.',
  'error.auth.serviceStatus': 'The account service has a problem (status {status}). Try again later.',
  'error.auth.serviceTimeout': 'The account service did not answer in time.',
  'error.auth.serviceUnavailable': 'The account service is not available right now.',
  'error.auth.serviceUnreachable': 'The account service could not be reached. Check your connection.',
  'error.auth.signInRequired': 'Sign in first.',
});
