/*
 * Supplies the English texts for provider downloads and updates, and the two buttons of a
 * confirmation.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('status.provider', {
  'status.provider.confirmCancel': 'Cancel',
  'status.provider.confirmContinue': 'Continue',
  'status.provider.downloadFailed': 'The download failed. Try again.',
  'status.provider.downloadStopped': 'The download was stopped.',
  'status.provider.updateWaiting': 'Updates when the agents are done',
});
