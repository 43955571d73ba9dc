/*
 * Covers the remote desktop in English: connecting, switching the display and checking its setup.
 */
import { defineMessages } from '../../../define-messages.ts';

/**
 * The setup texts name different remedies, such as installing, updating or repeating the check, so
 * they are not interchangeable.
 */
export default defineMessages('status.remote', {
  'status.remote.connectingServerScreen': 'Connecting to the screen…',
  'status.remote.controlConnected': 'Connected',
  'status.remote.controlFailed': 'The connection failed.',
  'status.remote.setupCheckFailed': 'The check could not be finished. Try again.',
  'status.remote.setupInstallHost': 'Install the remote desktop on this computer first.',
  'status.remote.setupMacOnly': 'This setup is only needed on macOS.',
  'status.remote.setupServiceFailed': 'The remote desktop did not start.',
  'status.remote.setupUpdateRuntime': 'Update the remote desktop to run this check.',
  'status.remote.switchingMonitor': 'Switching the display…',
});
