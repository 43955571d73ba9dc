/*
 * Supplies the English texts for confirmations and forms that are answered in place.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * confirm.prompt adds the question mark itself, so {action} comes without one: "Send the file"
 * gives "Send the file?".
 */
export default defineMessages('uiBlock', {
  'uiBlock.confirm.accept': 'Yes',
  'uiBlock.confirm.hideFullPreview': 'Show less',
  'uiBlock.confirm.holdHint': 'Press and hold to confirm.',
  'uiBlock.confirm.previewLabel': 'Preview',
  'uiBlock.confirm.prompt': '{action}?',
  'uiBlock.confirm.showFullPreview': 'Show all',
  'uiBlock.form.confirm': 'Confirm',
  'uiBlock.form.invalid': 'The answer was not accepted. Check the fields.',
  'uiBlock.form.required': 'Fill this in',
  'uiBlock.form.submit': 'Send',
  'uiBlock.outcome.closed': 'Closed',
  'uiBlock.outcome.expired': 'Expired',
  'uiBlock.skip': 'Skip',
});
