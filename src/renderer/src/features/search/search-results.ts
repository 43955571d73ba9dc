/** What the search through everything finds, and in which order it shows. */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Icon } from '@tevu/ui/glyph.tsx';
import { searchText } from '@tevu/ui/search-text.ts';
import type { AgentMessage } from '../conversation/model/agent-message.ts';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { lowercase, occurrences, searchPattern } from '../conversation/search/text-search.ts';

export interface FoundFile {
  readonly id: string;
  readonly name: string;
  readonly messageId: string;
  readonly createdAt: string;
}
/** Something that the application does. */
export interface SearchAction {
  readonly id: string;
  readonly label: string;
  readonly icon: Icon;
  readonly run: () => void;
}

export type GlobalSearchResult =
  | { readonly kind: 'agent'; readonly agent: AgentProfile }
  | { readonly kind: 'message'; readonly agent: AgentProfile; readonly message: AgentMessage }
  | { readonly kind: 'file'; readonly agent: AgentProfile; readonly file: FoundFile }
  | { readonly kind: 'action'; readonly action: SearchAction };
type Kind = GlobalSearchResult['kind'];

export const SEARCH_TABS = ['all', 'agents', 'messages', 'files'] as const;
export type SearchTab = (typeof SEARCH_TABS)[number];
const KIND_OF_TAB: Readonly<Record<Exclude<SearchTab, 'all'>, Kind>> = { agents: 'agent', messages: 'message', files: 'file' };

export const resultKey = (result: GlobalSearchResult): string => {
  if (result.kind === 'action') return `action:${result.action.id}`;
  if (result.kind === 'agent') return `agent:${result.agent.id}`;
  if (result.kind === 'message') return `message:${result.agent.id}:${result.message.id}`;
  return `file:${result.agent.id}:${result.file.messageId}:${result.file.id}`;
};
/** The words of a message on one line. */
export const messageWords = ({ body }: AgentMessage): string => body.replace(/\s+/g, ' ').trim();
const wordsOf = (result: GlobalSearchResult): string => {
  if (result.kind === 'action') return result.action.label;
  const { name, title, description, preview } = result.agent;
  if (result.kind === 'agent') return [name, title, description, preview].join(' ');
  return result.kind === 'file' ? `${result.file.name} ${name}` : `${messageWords(result.message)} ${name}`;
};

/** What the host has found so far. */
export interface Found<Result> {
  readonly results: readonly Result[];
  /** Null when the host does not count. */
  readonly total: number | null;
  readonly hasMore: boolean;
}
export interface SearchSources {
  readonly agents: readonly GlobalSearchResult[];
  readonly actions: readonly GlobalSearchResult[];
  readonly messages: Found<GlobalSearchResult>;
  readonly files: Found<GlobalSearchResult>;
}
export interface SearchSection {
  readonly kind: Kind;
  readonly title: MessageKey;
  readonly results: readonly GlobalSearchResult[];
  readonly total: number;
  /** There are more, and nobody has counted them. */
  readonly isOpenEnded: boolean;
}

/** So many of each kind show among everything. */
const ALL_SECTION_LIMIT = 5;
const TITLES: Readonly<Record<Kind, MessageKey>> = {
  agent: 'conversation.globalSearch.agents',
  message: 'conversation.globalSearch.messages',
  file: 'conversation.globalSearch.files',
  action: 'conversation.globalSearch.actions',
};

export const searchSections = (tab: SearchTab, query: string, sources: SearchSources): SearchSection[] => {
  const wanted = searchText(query);
  const matches = (results: readonly GlobalSearchResult[]) =>
    wanted === '' ? results : results.filter((result) => searchText(wordsOf(result)).includes(wanted));
  const section = (kind: Kind, all: readonly GlobalSearchResult[], found?: Found<GlobalSearchResult>): SearchSection => {
    const results = matches(all);
    return {
      kind,
      title: TITLES[kind],
      results: tab === 'all' && wanted !== '' && kind !== 'action' ? results.slice(0, ALL_SECTION_LIMIT) : results,
      total: found?.total ?? results.length,
      isOpenEnded: found?.hasMore === true && found.total === null,
    };
  };
  const { agents, actions, messages, files } = sources;
  const sections: Readonly<Record<Kind, SearchSection>> = {
    agent: section('agent', agents),
    message: section('message', messages.results, messages),
    file: section('file', files.results, files),
    action: section('action', actions),
  };
  const kinds: readonly Kind[] =
    tab !== 'all' ? [KIND_OF_TAB[tab]] : wanted === '' ? ['agent'] : ['agent', 'message', 'file', 'action'];
  return kinds.map((kind) => sections[kind]).filter(({ results }) => results.length > 0);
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
