import { type Accessor, createEffect, createSignal, on, onCleanup } from 'solid-js';
import type { Found } from './search-sources.ts';

interface Page<Result> {
  readonly results: readonly Result[];
  readonly total?: number;
  readonly nextCursor: string | null;
}

export interface HostSearch<Result> {
  readonly found: Accessor<Found<Result>>;
  readonly hasFailed: Accessor<boolean>;
  readonly isSearching: Accessor<boolean>;
  readonly retry: () => void;
  readonly readMore: () => void;
}

/** Whoever types goes on typing. */
const PAUSE_MS = 120;

/** Lets the host search for the words of the moment, page by page. Null: there is nothing to look for. */
export const createHostSearch = <Result>(
  words: Accessor<string | null>,
  read: (query: string, cursor?: string) => Promise<Page<Result>>,
): HostSearch<Result> => {
  const [found, setFound] = createSignal<Found<Result>>({ results: [], total: null, hasMore: false });
  const [hasFailed, setFailed] = createSignal(false);
  const [isSearching, setSearching] = createSignal(false);
  let cursor: string | null = null;
  let latest = 0;

  const readPage = async (query: string, from?: string): Promise<void> => {
    latest += 1;
    const mine = latest;
    setSearching(true);
    setFailed(false);
    try {
      const { results, total = null, nextCursor } = await read(query, from);
      if (mine !== latest) return;
      cursor = nextCursor;
      setFound((before) => ({
        results: from === undefined ? results : [...before.results, ...results],
        total,
        hasMore: nextCursor !== null,
      }));
    } catch {
      if (mine === latest) setFailed(true);
    }
    if (mine === latest) setSearching(false);
  };
  createEffect(
    on(words, (query) => {
      latest += 1;
      if (query === null) {
        setFound({ results: [], total: null, hasMore: false });
        setSearching(false);
        return;
      }
      setSearching(true);
      const timer = setTimeout(() => void readPage(query), PAUSE_MS);
      onCleanup(() => clearTimeout(timer));
    }),
  );
  onCleanup(() => {
    latest += 1;
  });
  return {
    found,
    hasFailed,
    isSearching,
    retry: () => void readPage(words() ?? ''),
    readMore: () => {
      if (cursor !== null && !isSearching()) void readPage(words() ?? '', cursor);
    },
  };
};
