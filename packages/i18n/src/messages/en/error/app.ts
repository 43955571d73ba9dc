/*
 * English texts for what the computer or its system cannot do, from notifications to keeping
 * secrets. The dot in the area name stands for the folder, so the keys begin with `error.app.`.
 */
import { defineMessages } from '../../../define-messages.ts';

export default defineMessages('error.app', {
  'error.app.iceServersMissing': 'No servers were found that help with connections from outside.',
  'error.app.notificationNotShown': 'The system did not show the notification. Check its notification settings.',
  'error.app.notificationSettingsMissing': 'This system has no page for notification settings.',
  'error.app.notificationsUnsupported': 'This system cannot show notifications.',
  'error.app.remoteIdentityUnavailable': 'This computer has no identity for connections from outside yet.',
  'error.app.secretStorageUnavailable': 'This computer cannot keep secrets safely, so nothing was saved.',
});
