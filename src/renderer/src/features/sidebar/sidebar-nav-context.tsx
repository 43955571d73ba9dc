import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSelector, createSignal, onCleanup } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';
import { type ChatEntry, isSameChat } from '../conversation/model/chat-target.ts';
import { samePlainValue } from '../settings/plain-values.ts';
import { useAgents } from '../workspace/agents-context.tsx';
import type { ListedChat } from '../workspace/chats/chat-kind.ts';
import { useChats } from '../workspace/chats/chats-context.tsx';
import { useOpenedChat } from '../workspace/chats/opened-chat-context.tsx';
import { useLayout } from '../workspace/layout-context.tsx';
import { useAgentStates } from './agent-states-context.tsx';
import { assignedSectionId, chatsBySection, PEOPLE_SECTION, UNASSIGNED_SECTION } from './chat-groups.ts';
import { createChatMoves } from './chat-moves.ts';
import { createSidebarDragEngine } from './drag/drag-engine.ts';
import { useSidebar } from './sidebar-context.tsx';
import { SIDEBAR_HIDDEN_GROUP_OPEN_ID, type SidebarChatFilter } from './sidebar-preferences.ts';

/** The chats that need the person. It is no section of the layout: a chat goes back to its own once it is answered. */
export const NEEDS_YOU_GROUP = '+needs-you';

const HIGHLIGHT_MS = 1000;

export const isSameList = <Entry,>(one: readonly Entry[], other: readonly Entry[]): boolean =>
  one.length === other.length && one.every((entry, index) => entry === other[index]);

/** What the list shows where, and what has the focus in it. */
const createSidebarNav = () => {
  const { t } = useText();
  const { agentList, agentListSettled, agentSetup, activeAgentId } = useAgents();
  const { waitingAgentIds } = useAgentStates();
  const { chats } = useChats();
  const { openedChat } = useOpenedChat();
  const { leftPanelCompact } = useLayout();
  const sidebar = useSidebar();

  // Who stands where.

  /** Chats are known by their ids here, as in the layout of the host. */
  const byId = createMemo(() => new Map(chats().map((chat) => [chat.id, chat])));
  const listedChat = (id: string): ListedChat | undefined => byId().get(id);
  /** The chat that the window shows, or would show without the setup of an agent. */
  const shownChatId = (): string | null => openedChat()?.id ?? activeAgentId();

  const shown = createMemo(() => chats().filter(({ isHidden }) => !isHidden), undefined, { equals: isSameList });
  const hiddenChats = createMemo(() => chats().filter(({ isHidden }) => isHidden), undefined, { equals: isSameList });
  const pinnedChats = createMemo(
    () => sidebar.pinnedItems().flatMap((item) => shown().find((chat) => isSameChat(chat, item)) ?? []),
    undefined,
    { equals: isSameList },
  );
  const inSections = createMemo(() => {
    const pinned = new Set(pinnedChats());
    return shown().filter((chat) => !pinned.has(chat));
  });
  const waitingChats = createMemo(
    () => [
      ...inSections().filter(({ kind, state }) => kind !== 'agent' && state?.kind === 'waiting'),
      ...waitingAgentIds().flatMap((id) => inSections().find((chat) => isSameChat(chat, { kind: 'agent', id })) ?? []),
    ],
    undefined,
    { equals: isSameList },
  );

  const fits = ({ state }: ListedChat, filter: SidebarChatFilter): boolean => {
    if (filter === 'working') return state?.kind === 'working' || (state?.kind === 'routine' && state.phase === 'running');
    if (filter === 'failed') return state?.kind === 'failed' || (state?.kind === 'routine' && state.phase === 'failed');
    return state?.kind === filter;
  };
  /** The open chat stays in sight while its news are read. */
  const filtered = createMemo((before: { filter: SidebarChatFilter | null; ids: ReadonlySet<string> } | undefined) => {
    const filter = sidebar.chatFilter();
    if (filter === null) return { filter, ids: new Set<string>() };
    const stays = (id: string): boolean => id === shownChatId() && before?.filter === filter && before.ids.has(id);
    const ids = inSections().flatMap((chat) => (fits(chat, filter) || stays(chat.id) ? [chat.id] : []));
    return { filter, ids: new Set(ids) };
  });

  /** All chats of each section, whether they show there or not: places are counted among them. */
  const sectionChats = createMemo(() => chatsBySection(shown(), sidebar.sidebarLayout()));
  const shownSectionChats = createMemo(() => {
    const elsewhere = new Set([...pinnedChats(), ...waitingChats()]);
    const { filter, ids } = filtered();
    const isHere = (chat: ListedChat): boolean => !elsewhere.has(chat) && (filter === null || ids.has(chat.id));
    return new Map([...sectionChats()].map(([sectionId, listed]) => [sectionId, listed.filter(isHere)]));
  });
  const chatsOf = (sectionId: string): readonly ListedChat[] => shownSectionChats().get(sectionId) ?? [];

  const [draggedChat, publishDraggedChat] = createSignal<string | null>(null);
  const visibleSectionIds = createMemo(
    () => {
      const isShown = (id: string): boolean => {
        if (id === PEOPLE_SECTION || sidebar.chatFilter() !== null) return chatsOf(id).length > 0;
        // A chat that is dragged can leave its section.
        return id !== UNASSIGNED_SECTION || chatsOf(id).length > 0 || draggedChat() !== null;
      };
      return sidebar.sidebarLayout().order.filter(isShown);
    },
    undefined,
    { equals: isSameList },
  );
  const sectionLabel = (sectionId: string): string => {
    if (sectionId === PEOPLE_SECTION) return t('sidebar.section.people');
    const { sections } = sidebar.sidebarLayout();
    const custom = sections.find(({ id }) => id === sectionId);
    return custom?.name ?? t(sections.length > 0 ? 'sidebar.section.unassigned' : 'sidebar.section.agents');
  };

  // The way of the keyboard through it.

  const isOpen = (groupId: string): boolean => !sidebar.sectionIsCollapsed(groupId);
  const idsOf = (entries: readonly ChatEntry[]): string[] => entries.map(({ id }) => id);
  /** Everything that can have the focus, from top to bottom: chats by their id, and the heads of groups. */
  const itemKeys = createMemo(
    () => [
      ...idsOf(pinnedChats()),
      ...(waitingChats().length > 0 ? [NEEDS_YOU_GROUP] : []),
      ...(isOpen(NEEDS_YOU_GROUP) ? idsOf(waitingChats()) : []),
      ...visibleSectionIds().flatMap((id) => [id, ...(isOpen(id) ? idsOf(chatsOf(id)) : [])]),
      ...(hiddenChats().length > 0 ? [SIDEBAR_HIDDEN_GROUP_OPEN_ID] : []),
      ...(sidebar.hiddenGroupIsOpen() ? idsOf(hiddenChats()) : []),
    ],
    undefined,
    { equals: samePlainValue },
  );
  const [focusedKey, setFocusedKey] = createSignal<string | null>(null);
  const tabStop = createMemo(() => {
    const keys = itemKeys();
    return [focusedKey(), shownChatId()].find((key) => key !== null && keys.includes(key)) ?? keys[0];
  });

  const [element, setElement] = createSignal<HTMLElement | null>(null);
  const elementOf = (key: string): HTMLElement | null | undefined =>
    element()?.querySelector<HTMLElement>(`[data-item="${CSS.escape(key)}"]`);

  const focusItem = (key: string): void => {
    setFocusedKey(key);
    elementOf(key)?.focus();
  };

  /** What the open menu belongs to: an item, or the list itself. */
  const [openMenu, setOpenMenu] = createSignal<string | null>(null);

  // A new agent is pointed out for a moment.
  const [newAgentId, setNewAgentId] = createSignal<string | null>(null);
  createEffect(
    (before: { readonly ids: ReadonlySet<string>; readonly isSettled: boolean }) => {
      const ids = new Set(agentList().map(({ id }) => id));
      const isSettled = agentListSettled();
      const added = [...ids].filter((id) => !before.ids.has(id));
      if (isSettled && before.isSettled && added.length === 1) setNewAgentId(added[0]!);
      return { ids, isSettled };
    },
    { ids: new Set<string>(), isSettled: false },
  );
  createEffect(() => {
    if (newAgentId() === null) return;
    const timer = setTimeout(() => setNewAgentId(null), HIGHLIGHT_MS);
    onCleanup(() => clearTimeout(timer));
  });

  const moves = createChatMoves({
    sidebar,
    chatOf: listedChat,
    sectionLabel,
    sectionChatIds: (sectionId) => idsOf(sectionChats().get(sectionId) ?? []),
    shownChatIds: (sectionId) => idsOf(chatsOf(sectionId)),
    shownPinnedIds: () => idsOf(pinnedChats()),
    visibleSectionIds,
    sectionOf: (chatId) => assignedSectionId(sidebar.sidebarLayout(), listedChat(chatId) ?? { kind: 'agent', id: chatId }),
  });

  return {
    listedChat,
    shownChatId,
    pinnedChats,
    waitingChats,
    hiddenChats,
    visibleSectionIds,
    chatsOf,
    sectionLabel,
    filterCount: (filter: SidebarChatFilter): number => inSections().filter((chat) => fits(chat, filter)).length,
    /** Nobody is there at all. */
    isEmpty: () => agentListSettled() && chats().length === 0,

    itemKeys,
    isTabStop: createSelector(tabStop),
    focusedKey,
    setFocusedKey,
    isActive: createSelector(() => (agentSetup() ? null : shownChatId())),
    isNew: createSelector(newAgentId),
    openMenu,
    setOpenMenu,

    element,
    setElement,
    elementOf,
    focusItem,
    /** For a focus whose place is gone. */
    keepFocus: (): void => {
      const key = tabStop();
      if (document.activeElement === document.body && key !== undefined) focusItem(key);
    },

    moves,
    draggedChat,
    drag: createSidebarDragEngine({
      isCompact: leftPanelCompact,
      isMutable: sidebar.layoutMutable,
      getAgentList: element,
      publishDraggedChat,
      moves,
    }),
  };
};
const sidebarNav = createSimpleContext({ name: 'SidebarNav', init: createSidebarNav });
export const SidebarNavProvider = sidebarNav.provider;
export const useSidebarNav = sidebarNav.use;
