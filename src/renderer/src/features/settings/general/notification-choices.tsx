/*
 * Keeps the notification preference for a section of the settings and lets the person ask for a
 * test. The preference is read from the port on mount, shown from the optimistic choice, and saved
 * through the port on each change. Failures of the first read and of the test are told in a toast.
 */
import { DEFAULT_NOTIFICATION_PREFERENCE, type NotificationPreference } from '@tevu/contracts/preferences';
import { Button } from '@tevu/ui/button.tsx';
import { SettingsSection } from '@tevu/ui/settings-section.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createSignal, onMount } from 'solid-js';
import { optimisticChoice } from '../../../optimistic-choice.ts';
import { appPort } from '../../../ports.ts';
import { SettingsCard, SettingsRow, SettingsSwitch } from '../screen/settings-rows.tsx';
import { GENERAL_ROWS } from './general-rows.ts';

/** Whether the desktop tells what agents need and have done, and how much of it. */
export const NotificationChoices = () => {
  const { t, errorMessage } = useText();
  // The port takes the whole preference, so each handler spreads the current value and replaces
  // one field. Turning the preview off sends messagePreview as false together with
  // desktopNotifications as it stands.
  const { value, confirm, change } = optimisticChoice<NotificationPreference>(DEFAULT_NOTIFICATION_PREFERENCE, (next) =>
    appPort().notifications.setPreference(next),
  );
  const [isTesting, setTesting] = createSignal(false);
  const report = (failure: unknown): void => void toast.error(errorMessage(failure, t('settings.appBehavior.failed')));
  // If the read fails, the default preference stays on the screen.
  onMount(() => void appPort().notifications.getPreference().then(confirm, report));
  // The button is disabled from the press until the port has answered, so two tests from here do
  // not overlap.
  const test = async (): Promise<void> => {
    setTesting(true);
    // The failure is caught here and not by the caller, so that the next line runs in either case.
    // Otherwise a failed test would leave the button disabled.
    await appPort().notifications.test().catch(report);
    setTesting(false);
  };
  return (
    <SettingsSection title={t('notification.toasts')}>
      <SettingsCard>
        <SettingsSwitch
          row={GENERAL_ROWS.desktopNotifications}
          checked={value().desktopNotifications}
          onChange={(desktopNotifications) => void change({ ...value(), desktopNotifications })}
        />
        <SettingsSwitch
          row={GENERAL_ROWS.messagePreview}
          checked={value().messagePreview}
          disabled={!value().desktopNotifications}
          onChange={(messagePreview) => void change({ ...value(), messagePreview })}
        />
        <SettingsRow row={GENERAL_ROWS.testNotification}>
          <Button variant="outline" size="sm" disabled={isTesting()} onClick={() => void test()}>
            {t('settings.notifications.test.action')}
          </Button>
        </SettingsRow>
      </SettingsCard>
    </SettingsSection>
  );
};
