import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { Accessor, JSX } from 'solid-js';
import { type Plug, plugsOf } from '../../plugs.ts';
import type { HostSearch } from './host-search.ts';

/** Something that the search has found. */
export interface SearchHit {
  /** Unique among everything that is found: begin it with the kind. */
  readonly id: string;
  readonly picture: () => JSX.Element;
  readonly name: string;
  readonly detail?: string | undefined;
  /** Stands behind the name. */
  readonly tag?: string | undefined;
  /** ISO. */
  readonly time?: string | undefined;
  /** What finds it. Absent: its name. */
  readonly words?: string;
  /** Runs once the search has closed. */
  readonly open: () => void;
}

/** What a source has found so far. */
export interface Found<Hit> {
  readonly results: readonly Hit[];
  /** Null when nobody has counted. */
  readonly total: number | null;
  readonly hasMore: boolean;
}

export interface Search {
  /** Without blanks at its ends. */
  readonly query: Accessor<string>;
  /** The hits of the source have a place on the screen. */
  readonly isWanted: Accessor<boolean>;
  /** Its tab is open. */
  readonly isAlone: Accessor<boolean>;
}

export interface SourceHits {
  /** The search leaves out what does not hold the query. */
  readonly found: Accessor<Found<SearchHit>>;
  /** For a source that asks the host. */
  readonly host?: Omit<HostSearch<unknown>, 'found'>;
}

/** Things that the search through everything finds, from the default export of a `*.search-source.ts`. */
export interface SearchSource extends Plug {
  /** Of its section and its tab. Sources with one title share a section. */
  readonly title: MessageKey;
  readonly hasTab?: boolean;
  /** All of it shows before anything is typed. */
  readonly isListed?: boolean;
  /** Among everything, too, more than a few of its hits show. */
  readonly isShort?: boolean;
  /** Called whenever the search opens. */
  readonly useHits: (search: Search) => SourceHits;
}

export const searchSources = plugsOf<SearchSource>(
  import.meta.glob<SearchSource>('../../**/*.search-source.ts', { eager: true, import: 'default' }),
);
