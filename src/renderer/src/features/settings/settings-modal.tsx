/*
 * Draws the personal settings screen with the tab and focus target that the settings context
 * holds. When the preferences could not be loaded, it hands the screen an alert whose button calls
 * reloadPreferences, and the alert goes once preferencesLoadFailed turns false.
 */
import { Alert, AlertActions, AlertContent, AlertDescription, AlertIcon } from '@tevu/ui/alert.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { TriangleExclamationPointIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { SettingsScreen } from './screen/settings-screen.tsx';
import { useSettings } from './settings-context.tsx';

/** The person's own settings. */
export const SettingsModal = () => {
  const { t } = useText();
  // These are accessors and are called only inside the JSX, where Solid tracks them. Calling them
  // here would read them once and leave the screen with the first values.
  const { appSettingsRestoreTarget, appSettingsTab, preferencesLoadFailed, reloadPreferences } = useSettings();
  return (
    <SettingsScreen
      kind="personal"
      class="app-settings-modal-shell"
      openTab={appSettingsTab()}
      restoreFocusTarget={appSettingsRestoreTarget()}
      notice={
        <Show when={preferencesLoadFailed()}>
          <Alert tone="danger" role="alert">
            <AlertIcon>
              <TriangleExclamationPointIcon />
            </AlertIcon>
            <AlertContent>
              <AlertDescription>{t('settings.preferences.loadFailed')}</AlertDescription>
            </AlertContent>
            <AlertActions>
              <Button variant="outline" size="sm" onClick={() => void reloadPreferences()}>
                {t('common.retry')}
              </Button>
            </AlertActions>
          </Alert>
        </Show>
      }
    />
  );
};
