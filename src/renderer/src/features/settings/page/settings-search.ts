/** Which settings the words of the search find. */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { SettingsSearchRow, SettingsTab } from '../tabs/settings-tabs.ts';

export const SEARCH_LIMIT = 20;

export interface FoundRow extends SettingsSearchRow {
  readonly tab: Pick<SettingsTab, 'id' | 'kind' | 'title' | 'icon'>;
}

/** A tab is found by its own name, too. */
export const searchRows = (tabs: readonly SettingsTab[]): FoundRow[] =>
  tabs.flatMap((tab) => [{ titleKey: tab.title, tab }, ...(tab.rows ?? []).map((row) => ({ ...row, tab }))]);

/** The best first: a title that begins with the words, then one that holds them, then a description. */
export const rankRows = <Row extends SettingsSearchRow>(
  query: string,
  text: (key: MessageKey) => string,
  rows: readonly Row[],
): Row[] => {
  const wanted = query.trim().toLocaleLowerCase();
  if (wanted === '') return [];
  const scoreOf = ({ titleKey, descriptionKey }: Row): number => {
    const title = text(titleKey).toLocaleLowerCase();
    if (title.startsWith(wanted)) return 0;
    if (title.includes(wanted)) return 1;
    return descriptionKey && text(descriptionKey).toLocaleLowerCase().includes(wanted) ? 2 : 3;
  };
  return rows
    .map((row) => ({ row, score: scoreOf(row) }))
    .filter(({ score }) => score < 3)
    .sort((one, other) => one.score - other.score)
    .slice(0, SEARCH_LIMIT)
    .map(({ row }) => row);
};
