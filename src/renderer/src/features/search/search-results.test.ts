import { expect, it } from 'vitest';
import { allFound, matchParts, searchSections, snippetAround } from './search-results.ts';
import type { SearchHit } from './search-sources.ts';

const marked = (text: string, query: string): string =>
  matchParts(text, query)
    .map((run) => (run.match ? `[${run.text}]` : run.text))
    .join('');

it.each([
  ['Pay the PAY slip', 'pay', '[Pay] the [PAY] slip'],
  ['pay pay', ' Pay  pay ', '[pay pay]'],
  ['İstanbul and istanbul', 'istanbul', 'İstanbul and [istanbul]'],
  ['nothing', '', 'nothing'],
  ['', 'pay', ''],
])('marks in "%s" what "%s" finds', (text, query, expected) => {
  expect(marked(text, query)).toBe(expected);
});

it.each([
  ['a match near the start leaves the text whole', `${'x'.repeat(32)}word`, `${'x'.repeat(32)}word`],
  ['a later one begins at a word', `${'x'.repeat(10)} ${'y'.repeat(29)}word`, `…${'y'.repeat(29)}word`],
  ['or within one that is too long', `${'x'.repeat(40)}word`, `…${'x'.repeat(32)}word`],
])('%s', (_what, text, expected) => {
  expect(snippetAround(text, 'word')).toBe(expected);
});

it('shows a little of everything, and all of one kind', () => {
  const hits = (...names: string[]) =>
    names.map((name): SearchHit => ({ id: name, name, picture: () => null, open: () => undefined }));
  const agents = hits(...Array.from({ length: 9 }, (_, index) => `Zoë ${index}`));
  const answers = [
    { id: 'agents', title: 'conversation.globalSearch.agents', isListed: true, found: allFound(agents) },
    { id: 'messages', title: 'conversation.globalSearch.messages', found: { results: [], total: 0, hasMore: false } },
    {
      id: 'files',
      title: 'conversation.globalSearch.files',
      found: { results: hits('zoe-a.pdf', 'zoe-b.pdf'), total: null, hasMore: true },
    },
    { id: 'actions', title: 'conversation.globalSearch.actions', isShort: true, found: allFound(hits('Call Zoe')) },
    { id: 'rooms', title: 'conversation.globalSearch.actions', isShort: true, found: allFound(hits('Zoe in', 'Zoe out')) },
  ] as const;
  const counts = (tab: string, query: string) =>
    searchSections(tab, query, answers).map(({ title, results, total, isOpenEnded }) => [
      title.split('.').at(-1),
      results.length,
      total,
      isOpenEnded,
    ]);
  expect(counts('all', '')).toEqual([['agents', 9, 9, false]]);
  expect(counts('all', 'zoe')).toEqual([
    ['agents', 5, 9, false],
    ['files', 2, 2, true],
    ['actions', 3, 3, false],
  ]);
  expect(counts('agents', 'ZOE 3')).toEqual([['agents', 1, 1, false]]);
  expect(counts('messages', 'zoe')).toEqual([]);
});
