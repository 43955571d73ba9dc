/*
 * Shows the running version, commit and channel at the foot of the settings column, with a button
 * that copies a text made from the same three values. Nothing is drawn while `appInfo()` has no
 * value.
 */
import { CopyButton } from '@tevu/ui/copy-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { usePlatform } from '../../window/platform-context.tsx';

/** What runs here. One press copies it for a report. */
export const BuildLine = () => {
  const { t } = useText();
  const { appInfo } = usePlatform();
  return (
    <Show when={appInfo()}>
      {(info) => {
        // A function, so that every text reads `info()` anew. These values carry the whole commit,
        // while the visible line cuts it to 8 characters: `0123456789ab` shows as `01234567`. With
        // an empty commit that line holds the channel alone.
        const build = () => ({ version: info().version, commit: info().commit, channel: info().channel });
        return (
          <footer class="settings-page-build">
            <p>
              <b title={t('app.settingsPage.version', build())}>{t('app.settingsPage.version', build())}</b>
              {' · '}
              <span title={t('app.settingsPage.buildLine', build())}>
                {info().commit
                  ? t('update.settings.build', { sha: info().commit.slice(0, 8), channel: info().channel })
                  : info().channel}
              </span>
            </p>
            {/* TODO(updates): when the application last looked for an update, and a button that looks now. */}
            <CopyButton
              iconOnly
              size="icon-sm"
              class="settings-page-build-copy"
              value={t('app.settingsPage.build', build())}
              label={t('app.settingsPage.build', build())}
            />
          </footer>
        );
      }}
    </Show>
  );
};
