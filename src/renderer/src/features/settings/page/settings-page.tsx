/*
 * Joins the switch between personal and server settings, the search field and its results into one
 * page. While the trimmed query has words, the results take the place of the section list.
 * Choosing a result clears the query and leads to the row through `openSetting`. The settings
 * themselves are drawn elsewhere, into the elements that `setSettingsMounts` receives.
 */
import { SearchInput } from '@tevu/ui/search-input.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, Show } from 'solid-js';
import { useLayout } from '../../workspace/layout-context.tsx';
import { type SettingsKind, useWindowPage } from '../../workspace/window-page-context.tsx';
import { useShownTabs } from '../tabs/shown-tabs.ts';
import { useOpenSetting } from './open-setting.ts';
import { SettingsPageFrame } from './settings-page-frame.tsx';
import { SettingsScopeSwitch } from './settings-scope-switch.tsx';
import { type FoundRow, rankRows, searchRows } from './settings-search.ts';

/** The settings of the person and of a server, and the search through them. */
export const SettingsPage = () => {
  const { t } = useText();
  const { setDrawerOpen } = useLayout();
  const { openSetting, openSettings, settingsServer } = useOpenSetting();
  const { settingsKind, setSettingsMounts, showAgents } = useWindowPage();
  const [query, setQuery] = createSignal('');

  const tabs = { personal: useShownTabs('personal'), server: useShownTabs('server') };
  const kind = (): SettingsKind => settingsKind() ?? 'personal';
  const isSearching = (): boolean => query().trim() !== '';
  // Personal rows go in first, and the sort in `rankRows` is stable, so among equally good matches
  // the personal ones stand above those of the server.
  const results = createMemo(() => rankRows(query(), t, searchRows([...tabs.personal(), ...tabs.server()])));
  const openResult = (row: FoundRow): void => {
    // Ends the search, which takes the results away and shows the section list again.
    setQuery('');
    openSetting(row);
    setDrawerOpen(false);
  };

  // Each press takes one step: first it empties the search, then it stops at unsaved changes, and
  // only with neither does it leave for the agents. The query is compared untrimmed, so a field
  // that holds only spaces is emptied too, although no results show.
  const followEscape = (): void => {
    if (query() !== '') return void setQuery('');
    // Looks in the document because the save bar is drawn through a portal. `SettingsSaveBar` puts
    // discard before save, so the last button is the one that saves; a new button after it would
    // take the focus instead.
    const save = document.querySelector('.settings-page [data-open="true"] .settings-modal-save-actions');
    // Nobody loses changes to a key.
    if (save) [...save.querySelectorAll('button')].at(-1)?.focus();
    else showAgents();
  };

  return (
    <SettingsPageFrame
      onMounts={setSettingsMounts}
      onEscape={followEscape}
      sectionsHidden={isSearching()}
      heading={
        <>
          <h1 class="settings-page-title" tabIndex={-1}>
            {t('app.settingsPage.title')}
          </h1>
          <Show when={tabs.server().length > 0 && settingsServer()}>
            {(shown) => <SettingsScopeSwitch kind={kind()} server={shown()} onChange={(wanted) => openSettings(wanted)} />}
          </Show>
        </>
      }
    >
      <SearchInput placeholder={t('app.settingsPage.search')} value={query()} onInput={(event) => setQuery(event.target.value)} />
      <Show when={isSearching()}>
        <ul class="settings-page-results">
          <For each={results()} fallback={<li class="settings-page-no-results">{t('app.settingsPage.noResults')}</li>}>
            {(row) => (
              <li>
                <button type="button" class="settings-page-result" data-sound-navigate="" onClick={() => openResult(row)}>
                  <row.tab.icon />
                  <span>
                    <span>{t(row.titleKey)}</span>
                    <Show when={row.titleKey !== row.tab.title}>
                      <small>{t(row.tab.title)}</small>
                    </Show>
                  </span>
                </button>
              </li>
            )}
          </For>
        </ul>
      </Show>
      <p class="tevu-visually-hidden" role="status">
        <Show when={isSearching()}>
          {results().length > 0
            ? t('app.settingsPage.resultCount', { count: results().length })
            : t('app.settingsPage.noResults')}
        </Show>
      </p>
    </SettingsPageFrame>
  );
};
