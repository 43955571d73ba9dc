/*
 * Draws the bar with discard and save into the footer of the settings screen while `isChanged`
 * holds. The tab keeps the changes and does the work in `onReset` and `onSave`.
 */
import { Button } from '@tevu/ui/button.tsx';
import { SaveBarDock } from '@tevu/ui/features/settings/save-bar-dock.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { Portal } from 'solid-js/web';
import { useSettingsScreen } from './settings-screen-context.ts';

interface SettingsSaveBarProps {
  /** Something waits to be saved. */
  readonly isChanged: boolean;
  readonly isSaving?: boolean;
  readonly onReset: () => void;
  readonly onSave: () => void;
}

/** For a tab whose changes are saved together. */
export const SettingsSaveBar = (props: SettingsSaveBarProps) => {
  const { t } = useText();
  const { footer } = useSettingsScreen();
  // Waits for the footer element, since a portal needs a place to mount. False becomes null for
  // the dock, so that no change means no value. Save must stay the last button: Escape on the
  // settings page moves the focus to the last one in `settings-modal-save-actions`.
  return (
    <Show when={footer()}>
      {(mount) => (
        <Portal mount={mount()}>
          <SaveBarDock value={props.isChanged || null}>
            {() => (
              <div class="settings-save-bar">
                <p>{t('settings.unsaved')}</p>
                <div class="settings-modal-save-actions">
                  <Button variant="ghost" disabled={props.isSaving} onClick={() => props.onReset()}>
                    {t('common.discard')}
                  </Button>
                  <Button loading={props.isSaving} onClick={() => props.onSave()}>
                    {t('common.save')}
                  </Button>
                </div>
              </div>
            )}
          </SaveBarDock>
        </Portal>
      )}
    </Show>
  );
};
