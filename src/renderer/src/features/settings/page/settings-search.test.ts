/*
 * Checks the order, the empty cases and the limit of `rankRows` on plain rows without tabs.
 */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { expect, it } from 'vitest';
import { rankRows, SEARCH_LIMIT } from './settings-search.ts';

const row = (titleKey: string, descriptionKey?: string) => ({
  titleKey: titleKey as MessageKey,
  ...(descriptionKey !== undefined && { descriptionKey: descriptionKey as MessageKey }),
});
const rows = [row('Sounds', 'Volume of the app'), row('Language of the app'), row('App size'), row('Theme')];
/**
 * The text function returns the key itself, so the keys above serve as the titles and descriptions
 * that are searched.
 */
const found = (query: string) => rankRows(query, (key) => key, rows).map(({ titleKey }) => titleKey);

// `APP ` is trimmed and lowercased to `app`: `App size` begins with it (0), `Language of the app`
// holds it (1), `Sounds` has it in its description (2), and `Theme` drops out.
it.each([
  ['APP ', ['App size', 'Language of the app', 'Sounds']],
  ['   ', []],
  ['nothing', []],
])('"%s" finds %j', (query, titles) => {
  expect(found(query)).toEqual(titles);
});

it('lists only as many as a person reads', () => {
  const many = Array.from({ length: 50 }, (_, index) => row(`Row ${index}`));
  expect(rankRows('row', (key) => key, many)).toEqual(many.slice(0, SEARCH_LIMIT));
});
