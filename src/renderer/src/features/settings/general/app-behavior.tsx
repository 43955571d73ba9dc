/*
 * Draws the switches for the application's behaviour in the background, with further rows for
 * saving diagnostics and for quitting. The preference is read once on mount. After that, each
 * flipped switch hands the whole preference with one field replaced to the optimistic choice,
 * which saves it through the port. Failures of reading, exporting and quitting all end in the same
 * kind of toast.
 */
import type { AppBehaviorPreference } from '@tevu/contracts/preferences';
import { Button } from '@tevu/ui/button.tsx';
import { SettingsSection } from '@tevu/ui/settings-section.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { For, onMount, Show } from 'solid-js';
import { optimisticChoice } from '../../../optimistic-choice.ts';
import { appPort } from '../../../ports.ts';
import { SettingsCard, SettingsRow, SettingsSwitch } from '../screen/settings-rows.tsx';
import { GENERAL_ROWS } from './general-rows.ts';

/**
 * Null hides a switch, so none is shown before the port has answered.
 */
const UNKNOWN: AppBehaviorPreference = {
  launchAtLogin: null,
  keepRunningInBackground: null,
  keepAwake: null,
  keepAwakeOnBattery: null,
};
/**
 * The order here is the order on the screen.
 */
const SWITCHES = [
  ['keepRunningInBackground', GENERAL_ROWS.keepRunning],
  ['launchAtLogin', GENERAL_ROWS.launchAtLogin],
  ['keepAwake', GENERAL_ROWS.keepAwake],
  ['keepAwakeOnBattery', GENERAL_ROWS.keepAwakeOnBattery],
] as const;

/** What the application does on this computer while nobody looks at it. What the computer does not offer is left out. */
export const AppBehavior = () => {
  const { t, errorMessage } = useText();
  const { value, confirm, change } = optimisticChoice(UNKNOWN, (next) => {
    // Only null is dropped, false is kept: { launchAtLogin: true, keepAwake: false } with the
    // other two null is sent as just those two fields.
    const offered = Object.fromEntries(Object.entries(next).filter(([, isOn]) => isOn !== null));
    return appPort().setAppBehaviorPreference(offered);
  });
  const report = (failure: unknown): void => void toast.error(errorMessage(failure, t('settings.appBehavior.failed')));
  // An export that ends without a saved file stays silent. A rejected one is left to the caller,
  // which passes it to report.
  const saveReport = async (): Promise<void> => {
    const { saved } = await appPort().exportDiagnostics();
    if (saved) toast.success(t('settings.diagnostics.saved'));
  };
  // When this read fails, UNKNOWN stays in place, and below the title only the diagnostics and
  // quit rows are left.
  onMount(() => void appPort().getAppBehaviorPreference().then(confirm, report));
  return (
    <SettingsSection title={t('settings.appBehavior.title')}>
      <SettingsCard>
        <For each={SWITCHES}>
          {([name, row]) => (
            <Show when={value()[name] !== null}>
              <SettingsSwitch
                row={row}
                checked={value()[name] === true}
                disabled={name === 'keepAwakeOnBattery' && value().keepAwake === false}
                onChange={(isOn) => void change({ ...value(), [name]: isOn })}
              />
            </Show>
          )}
        </For>
        <SettingsRow row={GENERAL_ROWS.diagnostics}>
          <Button variant="outline" size="sm" onClick={() => void saveReport().catch(report)}>
            {t('settings.diagnostics.action')}
          </Button>
        </SettingsRow>
        <SettingsRow row={GENERAL_ROWS.quit}>
          <Button variant="outline" size="sm" onClick={() => void appPort().quitApp().catch(report)}>
            {t('menu.trayQuit')}
          </Button>
        </SettingsRow>
      </SettingsCard>
    </SettingsSection>
  );
};
