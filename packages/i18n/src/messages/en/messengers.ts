/*
 * Tells in English why an approval request ended; {platform} names the messenger whose settings
 * changed.
 */
import { defineMessages } from '../../define-messages.ts';

export default defineMessages('messengers', {
  'messengers.approval.cancelled': 'This request was cancelled.',
  'messengers.approval.expired': 'This request has expired.',
  'messengers.approval.settingsChanged': 'The settings of {platform} changed, so nothing was sent.',
});
