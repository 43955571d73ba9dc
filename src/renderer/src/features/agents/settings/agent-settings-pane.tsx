/*
 * Draws the settings panel for the agent of one chat and decides which of its pages is on show.
 * The settings object is created once here and handed down through the provider, so the pages
 * below share its signals and open one another by calling `openPage`. With `page()` at null the
 * switch falls back to the main page and the header with the way back is left out. A failed save
 * is told above whichever page is open.
 */
import { Alert, AlertContent, AlertDescription } from '@tevu/ui/alert.tsx';
import { ErrorReference } from '@tevu/ui/error-reference.tsx';
import { SettingsPanelContent, SettingsPanelHeader } from '@tevu/ui/features/settings/settings-panel.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, Match, on, Show, Switch } from 'solid-js';
import { AdvancedPage } from './advanced-page.tsx';
import { type AgentSettingsPage, AgentSettingsProvider, createAgentSettings } from './agent-settings.ts';
import './agent-settings-pane.css';
import { BackupModelsPage } from './backup-models-page.tsx';
import { MainPage } from './main-page.tsx';
import { PermissionsPage } from './permissions-page.tsx';

/**
 * A page added to `AgentSettingsPage` does not compile until it has a title here. It also needs
 * its own `Match` below, or the main page would be drawn under its title.
 */
const TITLES = {
  'backup-models': 'agentSettings.backupModels.title',
  permissions: 'agentSettings.permissions.title',
  advanced: 'agentSettings.advanced.title',
} as const satisfies Record<AgentSettingsPage, string>;

/** Everything about the agent of a chat. There is nothing to save: each change counts at once. */
export const AgentSettingsPane = () => {
  const { t } = useText();
  const settings = createAgentSettings();
  // The search for the element to focus stays inside this one, so a match elsewhere in the window
  // is not hit.
  let pane!: HTMLDivElement;
  // The row that led to a page takes the focus back.
  createEffect(
    on(
      settings.page,
      (page, before) => {
        // Going back from 'permissions' gives `page` null and `before` 'permissions', so the row
        // with `data-page="permissions"` is sought. The effect runs once the new page is in the
        // DOM. A row without that attribute is not found, and no focus is set.
        const next = page === null ? `[data-page="${before}"]` : '.settings-panel-nav-button';
        pane.querySelector<HTMLElement>(next)?.focus();
      },
      { defer: true },
    ),
  );
  return (
    <AgentSettingsProvider value={settings}>
      <div ref={pane} class="agent-settings">
        <Show when={settings.page()}>
          {(page) => (
            <SettingsPanelHeader
              title={t(TITLES[page()])}
              backLabel={t('agentSettings.backToSettings')}
              onBack={() => settings.openPage(null)}
            />
          )}
        </Show>
        <SettingsPanelContent>
          <Show when={settings.failure()}>
            {(failure) => (
              <Alert tone="danger" role="alert">
                <AlertContent>
                  <AlertDescription>{failure().message}</AlertDescription>
                  <ErrorReference reference={failure().reference} />
                </AlertContent>
              </Alert>
            )}
          </Show>
          <Switch fallback={<MainPage />}>
            <Match when={settings.page() === 'backup-models'}>
              <BackupModelsPage />
            </Match>
            <Match when={settings.page() === 'permissions'}>
              <PermissionsPage />
            </Match>
            <Match when={settings.page() === 'advanced'}>
              <AdvancedPage />
            </Match>
          </Switch>
        </SettingsPanelContent>
      </div>
    </AgentSettingsProvider>
  );
};
