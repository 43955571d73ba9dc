import { expect, it } from 'vitest';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { type GlobalSearchResult, matchParts, searchSections, snippetAround } from './search-results.ts';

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
  const agent = (name: string) => ({ id: name, name, title: '', description: '', preview: '' }) as AgentProfile;
  const agents = Array.from({ length: 9 }, (_, index): GlobalSearchResult => ({ kind: 'agent', agent: agent(`Zoë ${index}`) }));
  const file = (id: string): GlobalSearchResult => ({
    kind: 'file',
    agent: agent('Pip'),
    file: { id, name: `zoe-${id}.pdf`, messageId: 'm', createdAt: '' },
  });
  const files = { results: [file('a'), file('b')], total: null, hasMore: true };
  const sources = { agents, actions: [], messages: { results: [], total: 0, hasMore: false }, files };
  const counts = (tab: 'all' | 'agents' | 'messages', query: string) =>
    searchSections(tab, query, sources).map(({ kind, results, total, isOpenEnded }) => [
      kind,
      results.length,
      total,
      isOpenEnded,
    ]);
  expect(counts('all', '')).toEqual([['agent', 9, 9, false]]);
  expect(counts('all', 'zoe')).toEqual([
    ['agent', 5, 9, false],
    ['file', 2, 2, true],
  ]);
  expect(counts('agents', 'ZOE 3')).toEqual([['agent', 1, 1, false]]);
  expect(counts('messages', 'zoe')).toEqual([]);
});
