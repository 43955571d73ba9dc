/*
 * Tells in English why computer use is not ready; {reason} carries the detail when the driver does
 * not start or does not answer.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('status.computerUse', {
  'status.computerUse.driverMissing': 'Computer use is not installed.',
  'status.computerUse.driverNoAnswer': 'Computer use does not answer: {reason}',
  'status.computerUse.driverNotStarted': 'Computer use did not start: {reason}',
  'status.computerUse.driverStoppedBeforeAnswer': 'Computer use stopped before it was ready.',
  'status.computerUse.unsupported': 'Computer use is not available on this system.',
});
