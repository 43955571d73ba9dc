/** What the search through everything shows, and in which order. */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { searchText } from '@tevu/ui/search-text.ts';
import { lowercase, occurrences, searchPattern } from '../conversation/search/text-search.ts';
import type { Found, SearchHit, SearchSource } from './search-sources.ts';

/** For a source that knows everything by itself. */
export const allFound = <Hit>(results: readonly Hit[]): Found<Hit> => ({ results, total: null, hasMore: false });

export const EVERYTHING = 'all';

export interface SearchSection {
  readonly title: MessageKey;
  readonly results: readonly SearchHit[];
  readonly total: number;
  /** There are more, and nobody has counted them. */
  readonly isOpenEnded: boolean;
}
interface Answer extends Pick<SearchSource, 'id' | 'title' | 'isListed' | 'isShort'> {
  readonly found: Found<SearchHit>;
}

/** So many of each kind show among everything. */
const SECTION_LIMIT = 5;

/** `tab`: the id of the one source whose hits show, or `EVERYTHING`. */
export const searchSections = (tab: string, query: string, answers: readonly Answer[]): SearchSection[] => {
  const wanted = searchText(query);
  const isAll = tab === EVERYTHING;
  const sections = new Map<MessageKey, SearchSection>();
  for (const { id, title, isListed, isShort, found } of answers) {
    if (isAll ? wanted === '' && !isListed : id !== tab) continue;
    const matching =
      wanted === '' ? found.results : found.results.filter(({ name, words = name }) => searchText(words).includes(wanted));
    if (matching.length === 0) continue;
    const before = sections.get(title);
    sections.set(title, {
      title,
      results: [
        ...(before?.results ?? []),
        ...(isAll && wanted !== '' && !isShort ? matching.slice(0, SECTION_LIMIT) : matching),
      ],
      total: (before?.total ?? 0) + (found.total ?? matching.length),
      isOpenEnded: before?.isOpenEnded === true || (found.hasMore && found.total === null),
    });
  }
  return [...sections.values()];
};

export interface TextRun {
  readonly text: string;
  readonly match: boolean;
}
/** The text in runs, of which those are marked that say what is looked for. */
export const matchParts = (text: string, query: string): TextRun[] => {
  const pattern = searchPattern(query);
  const { text: small, starts, ends } = lowercase(text);
  if (pattern === null) return text === '' ? [] : [{ text, match: false }];
  const runs: TextRun[] = [];
  let end = 0;
  const add = (from: number, to: number, match: boolean): void => {
    if (to > from) runs.push({ text: text.slice(from, to), match });
  };
  for (const place of occurrences(small, pattern)) {
    const from = starts?.[place] ?? place;
    const to = ends?.[place + pattern.length - 1] ?? place + pattern.length;
    add(end, from, false);
    add(from, to, true);
    end = to;
  }
  add(end, text.length, false);
  return runs;
};

/** The part of a long text around what is looked for. */
export const snippetAround = (text: string, query: string, lead = 32): string => {
  const pattern = searchPattern(query);
  const place = pattern === null ? -1 : lowercase(text).text.indexOf(pattern);
  if (place <= lead) return text;
  const start = place - lead;
  const space = text.indexOf(' ', start);
  return `…${text.slice(space !== -1 && space < place ? space + 1 : start)}`;
};
