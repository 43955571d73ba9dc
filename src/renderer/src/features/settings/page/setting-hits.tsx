/*
 * Offers the settings of the person and of the server as hits for the search through everything.
 * The rows are not narrowed by a query here: each goes to `allFound` with its title and
 * description as words.
 */
import { useText } from '@tevu/ui/text.tsx';
import { createMemo } from 'solid-js';
import { allFound } from '../../search/search-results.ts';
import type { SourceHits } from '../../search/search-sources.ts';
import { useShownTabs } from '../tabs/shown-tabs.ts';
import { useOpenSetting } from './open-setting.ts';
import { searchRows } from './settings-search.ts';

/** Every setting, for the search through everything. */
export const settingHits = (): SourceHits => {
  const { t } = useText();
  const { openSetting } = useOpenSetting();
  const tabs = [useShownTabs('personal'), useShownTabs('server')];
  const found = createMemo(() =>
    allFound(
      searchRows(tabs.flatMap((shown) => shown())).map((row) => {
        const name = t(row.titleKey);
        // `searchRows` adds a row for each tab under the tab's own title. Such a row names the
        // settings page as its detail, or the same title would stand there twice.
        const detail = row.titleKey === row.tab.title ? t('app.settingsPage.title') : t(row.tab.title);
        return {
          id: `setting:${row.tab.kind}:${row.tab.id}:${row.titleKey}`,
          picture: () => <row.tab.icon />,
          name,
          detail,
          words: [name, row.descriptionKey ? t(row.descriptionKey) : ''].join(' '),
          open: () => openSetting(row),
        };
      }),
    ),
  );
  return { found };
};
