import { join } from 'node:path';
import type { SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { Effect } from 'effect';
import type { StoredStateFailure } from '../../core/stored-state-failure.ts';
import type { ResourceScope } from '../resource-scope.ts';
import { SidebarLayoutStore } from './sidebar-layout-store.ts';
import { spaceLayoutKey } from './space-view.ts';

type Listener = (layoutKey: string | null, layout: SidebarLayoutSnapshot) => void;

export interface SpaceSidebarLayoutsOptions {
  readonly userDataPath: string;
  /** Every chat that exists, in the order in which the sidebar lists what nobody has ordered. */
  readonly chatIds: () => readonly string[];
}

/** One layout for each space, read at its first use. The first space keeps the one from before there were spaces: key null. */
export class SpaceSidebarLayouts {
  readonly #options: SpaceSidebarLayoutsOptions;
  readonly #stores = new Map<string | null, SidebarLayoutStore>();
  readonly #listeners = new Set<Listener>();

  constructor(options: SpaceSidebarLayoutsOptions) {
    this.#options = options;
  }

  /** Of the space in which the request acts. */
  forScope(scope: ResourceScope): SidebarLayoutStore {
    return this.forSpace(spaceLayoutKey(scope));
  }

  forSpace(layoutKey: string | null): SidebarLayoutStore {
    const known = this.#stores.get(layoutKey);
    if (known) return known;
    const store = new SidebarLayoutStore(this.#pathOf(layoutKey), this.#options.chatIds());
    store.subscribe((layout) => {
      for (const listener of this.#listeners) listener(layoutKey, layout);
    });
    this.#stores.set(layoutKey, store);
    return store;
  }

  /** The chats that an action of the scope may touch. */
  chatIdsOf(scope: ResourceScope): string[] {
    return this.#options.chatIds().filter((id) => scope.owns('agent', id) || scope.owns('channel', id));
  }

  /** A layout that was not read yet drops the chat when it is. */
  removeAgent(chatId: string): Effect.Effect<void, StoredStateFailure> {
    return Effect.forEach([...this.#stores.values()], (store) => store.removeAgent(chatId), { discard: true });
  }

  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  #pathOf(layoutKey: string | null): string {
    const { userDataPath } = this.#options;
    return layoutKey === null
      ? join(userDataPath, 'sidebar-layout.json')
      : join(userDataPath, 'sidebar-layouts', `${encodeURIComponent(layoutKey)}.json`);
  }
}
