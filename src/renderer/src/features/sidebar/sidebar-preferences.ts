/*
 * Keeps three choices for each server: the pinned chats, the collapsed sections, and the chat
 * filter with the tabs offered for it. Each storage key holds one record from server id to value,
 * so an update replaces the entry of its own server and carries the others along. Saved data is
 * checked by decoder rules, and a server without an entry reads as the default. What the sidebar
 * asks for is derived from these values at reading, not stored again.
 */
import { filled, listing, mapOf, oneOf, optional, prepared, type Rule, record, spare } from '@tevu/contracts/decoder-kit';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { createMemo } from 'solid-js';
import { samePlainValue } from '../settings/plain-values.ts';
import { createStoredValue } from '../workspace/stored-value.ts';

const SIDEBAR_PINS_STORAGE_KEY = 'tevu:sidebar-pins';
const SIDEBAR_TABS_STORAGE_KEY = 'tevu:sidebar-tabs';
const SIDEBAR_COLLAPSED_STORAGE_KEY = 'tevu:sidebar-collapsed';

/** Stands among the collapsed sections while the hidden agents show: they are closed unless the person opens them. */
export const SIDEBAR_HIDDEN_GROUP_OPEN_ID = '+hidden-open';

export const SIDEBAR_CHAT_FILTERS = ['unread', 'working', 'failed', 'limited'] as const;
export type SidebarChatFilter = (typeof SIDEBAR_CHAT_FILTERS)[number];
/** The filters that are offered before the person chooses. */
const FIRST_TABS: readonly SidebarChatFilter[] = ['unread', 'working'];

const id = filled(INPUT_LIMITS.identifier);
const pin = record({ kind: oneOf(['agent', 'channel', 'person']), id });
interface SidebarPinnedItem {
  readonly kind: 'agent' | 'channel';
  readonly id: string;
}
/**
 * The kind is part of the key, so an agent and a channel with the same id are two pins.
 */
const sidebarPinnedItemKey = ({ kind, id: itemId }: Pick<SidebarPinnedItem, 'kind' | 'id'>): string => `${kind}:${itemId}`;
/** Older builds could pin people too. */
const normalizeSidebarPinnedItems = (items: readonly { readonly kind: string; readonly id: string }[]): SidebarPinnedItem[] => {
  const chats = items.flatMap(({ kind, id: itemId }) => (kind === 'person' ? [] : [{ kind, id: itemId } as SidebarPinnedItem]));
  // A Map keeps the place of the first entry with a key: agent a, channel c, agent a becomes agent
  // a, channel c.
  return [...new Map(chats.map((item) => [sidebarPinnedItemKey(item), item])).values()];
};

const filter = oneOf(SIDEBAR_CHAT_FILTERS);
/**
 * The two fields are read apart from each other, so a filter that is unknown does not cost the
 * person the saved tabs.
 */
const tabs = record({ filter: spare(filter, 'sidebar filter'), tabs: optional(listing(filter, 'sidebar filter')) });

/**
 * Entries with a blank server id are taken out before the rule sees the record. What is not a
 * record goes on unchanged, for the rule to judge.
 */
const byServer = <Value>(rule: Rule<Value>): Rule<Record<string, Value>> =>
  prepared(mapOf(rule), (saved) =>
    isDynamicRecord(saved) ? Object.fromEntries(Object.entries(saved).filter(([serverId]) => serverId.trim() !== '')) : saved,
  );

/** Something that the person chose for each server. */
const createServerChoice = <Value extends object>(key: string, rule: Rule<Value>, none: Value, serverId: string) => {
  // The stored value spans all servers, so the memo below compares contents: a change for another
  // server does not wake the readers of this one.
  const stored = createStoredValue<Record<string, Value>>(key, byServer(rule), {});
  return {
    value: createMemo(() => stored.value()[serverId] ?? none, none, { equals: samePlainValue }),
    update: (change: (value: Value) => Value): void =>
      stored.update(({ [serverId]: value = none, ...others }) => {
        const next = change(value);
        // A choice equal to the default is not stored. Unpinning the last chat gives an empty
        // list, and the server's entry leaves the record.
        return samePlainValue(next, none) ? others : { ...others, [serverId]: next };
      }),
  };
};

const toggled = <Entry>(entries: readonly Entry[], entry: Entry): Entry[] =>
  entries.includes(entry) ? entries.filter((other) => other !== entry) : [...entries, entry];

/** How this person looks at the chats of a server. It stays on this computer, and all its windows share it. */
export const createSidebarPreferences = (serverId: string) => {
  const pins = createServerChoice(SIDEBAR_PINS_STORAGE_KEY, listing(pin, 'pinned chat'), [], serverId);
  const collapsed = createServerChoice(SIDEBAR_COLLAPSED_STORAGE_KEY, listing(id, 'collapsed section'), [], serverId);
  const chosen = createServerChoice(SIDEBAR_TABS_STORAGE_KEY, tabs, {}, serverId);
  // Only a missing list falls back. An empty one is a choice too, and stays empty.
  const chatTabs = (): readonly SidebarChatFilter[] => chosen.value().tabs ?? FIRST_TABS;
  return {
    pinnedItems: createMemo(() => normalizeSidebarPinnedItems(pins.value())),
    changePinnedItems: (change: (items: readonly SidebarPinnedItem[]) => readonly SidebarPinnedItem[]): void =>
      pins.update((items) => [...change(normalizeSidebarPinnedItems(items))]),

    sectionIsCollapsed: (sectionId: string): boolean => collapsed.value().includes(sectionId),
    toggleSection: (sectionId: string): void => collapsed.update((ids) => toggled(ids, sectionId)),
    hiddenGroupIsOpen: (): boolean => collapsed.value().includes(SIDEBAR_HIDDEN_GROUP_OPEN_ID),

    /** Null shows all chats. One that is no longer offered does not count. */
    chatFilter: (): SidebarChatFilter | null => {
      const { filter: chosenFilter } = chosen.value();
      // With the first tabs, a saved filter of failed reads as null. It stays stored, and counts
      // again once its tab is offered.
      return chosenFilter !== undefined && chatTabs().includes(chosenFilter) ? chosenFilter : null;
    },
    setChatFilter: (next: SidebarChatFilter | null): void =>
      chosen.update(({ filter: _former, ...others }) => (next === null ? others : { ...others, filter: next })),
    chatTabs,
    toggleChatTab: (tab: SidebarChatFilter): void =>
      chosen.update((value) => {
        // The first toggle starts from the tabs on show: adding failed saves unread, working and
        // failed. Filtering the known list keeps its order, whatever the order of the clicks.
        const next = toggled(value.tabs ?? FIRST_TABS, tab);
        return { ...value, tabs: SIDEBAR_CHAT_FILTERS.filter((known) => next.includes(known)) };
      }),
  };
};
