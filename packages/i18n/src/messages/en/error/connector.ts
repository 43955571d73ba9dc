/*
 * English texts for connecting Bitwarden, GitHub and 1Password. Where a text ends in `{detail}`,
 * the words after the colon come from the caller and are not translated here; no full stop
 * follows, so the detail has to close the sentence itself. A key names the cause, the text what it
 * means for the reader: `githubFileTooLarge` says that the saved connection is damaged and asks to
 * connect again, without a word about size.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('error.connector', {
  'error.connector.bitwardenCliInstallFailed': 'The Bitwarden program could not be installed.',
  'error.connector.bitwardenFailed': 'Bitwarden did not accept the request.',
  'error.connector.bitwardenHostInput': 'Enter the server address, the client id and secret, and the master password.',
  'error.connector.githubClientUnknown': 'GitHub does not know this application.',
  'error.connector.githubCodeExpired': 'The code has expired. Connect again to get a new one.',
  'error.connector.githubDenied': 'The connection was declined on GitHub.',
  'error.connector.githubDeviceFlowDisabled': 'GitHub does not allow this sign-in for the application.',
  'error.connector.githubExpired': 'The connection to GitHub has expired. Connect again.',
  'error.connector.githubFileTooLarge': 'The saved GitHub connection is damaged. Connect again.',
  'error.connector.githubFileUnreadable': 'The saved GitHub connection cannot be read. Connect again.',
  'error.connector.githubUnavailable': 'GitHub cannot be connected in this version.',
  'error.connector.githubUnexpected': 'GitHub refused the request: {detail}',
  'error.connector.githubUnreachable': 'GitHub could not be reached: {detail}',
  'error.connector.onePasswordCliFailed': '1Password did not accept the request: {detail}',
  'error.connector.onePasswordCliInstallFailed': 'The 1Password program could not be installed.',
  'error.connector.onePasswordCliSignedOut':
    'Open 1Password, sign in, and allow its command-line program in the developer settings.',
  'error.connector.onePasswordTokenRejected': '1Password gave no access. Try again.',
});
