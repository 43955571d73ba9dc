import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSelector, createSignal, onCleanup } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { samePlainValue } from '../settings/plain-values.ts';
import { useAgents } from '../workspace/agents-context.tsx';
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

const isSameList = <Entry,>(one: readonly Entry[], other: readonly Entry[]): boolean =>
  one.length === other.length && one.every((entry, index) => entry === other[index]);

/** What the list shows where, and what has the focus in it. */
const createSidebarNav = () => {
  const { t } = useText();
  const { agentList, agentListSettled, agentOf, agentSetup, activeAgentId, userHiddenAgentIds } = useAgents();
  const { agentState, waitingAgentIds } = useAgentStates();
  const { leftPanelCompact } = useLayout();
  const sidebar = useSidebar();

  // Who stands where.

  const chatsWhere = (holds: (agent: AgentProfile) => boolean) => agentList().filter(holds);
  const shown = createMemo(() => chatsWhere(({ id }) => !userHiddenAgentIds().has(id)), undefined, { equals: isSameList });
  const hiddenAgents = createMemo(() => chatsWhere(({ id }) => userHiddenAgentIds().has(id)), undefined, { equals: isSameList });
  const pinnedAgents = createMemo(
    () => sidebar.pinnedItems().flatMap(({ id }) => shown().find((agent) => agent.id === id) ?? []),
    undefined,
    { equals: isSameList },
  );
  const inSections = createMemo(() => {
    const pinned = new Set(pinnedAgents());
    return shown().filter((agent) => !pinned.has(agent));
  });
  const waitingAgents = createMemo(
    () => waitingAgentIds().flatMap((id) => inSections().find((agent) => agent.id === id) ?? []),
    undefined,
    { equals: isSameList },
  );

  const fits = (agentId: string, filter: SidebarChatFilter): boolean => {
    const state = agentState(agentId);
    if (filter === 'working') return state?.kind === 'working' || (state?.kind === 'routine' && state.phase === 'running');
    if (filter === 'failed') return state?.kind === 'failed' || (state?.kind === 'routine' && state.phase === 'failed');
    return state?.kind === filter;
  };
  /** The open chat stays in sight while its news are read. */
  const filtered = createMemo((before: { filter: SidebarChatFilter | null; ids: ReadonlySet<string> } | undefined) => {
    const filter = sidebar.chatFilter();
    if (filter === null) return { filter, ids: new Set<string>() };
    const stays = (id: string): boolean => id === activeAgentId() && before?.filter === filter && before.ids.has(id);
    const ids = inSections().flatMap(({ id }) => (fits(id, filter) || stays(id) ? [id] : []));
    return { filter, ids: new Set(ids) };
  });

  /** All chats of each section, whether they show there or not: places are counted among them. */
  const sectionChats = createMemo(() => chatsBySection(shown(), sidebar.sidebarLayout()));
  const shownSectionChats = createMemo(() => {
    const elsewhere = new Set([...pinnedAgents(), ...waitingAgents()]);
    const { filter, ids } = filtered();
    const isHere = (agent: AgentProfile): boolean => !elsewhere.has(agent) && (filter === null || ids.has(agent.id));
    return new Map([...sectionChats()].map(([sectionId, agents]) => [sectionId, agents.filter(isHere)]));
  });
  const chatsOf = (sectionId: string): readonly AgentProfile[] => shownSectionChats().get(sectionId) ?? [];

  const [draggedChat, publishDraggedChat] = createSignal<string | null>(null);
  const visibleSectionIds = createMemo(
    () => {
      const isShown = (id: string): boolean => {
        if (id === PEOPLE_SECTION) return false;
        if (sidebar.chatFilter() !== null) return chatsOf(id).length > 0;
        // A chat that is dragged can leave its section.
        return id !== UNASSIGNED_SECTION || chatsOf(id).length > 0 || draggedChat() !== null;
      };
      return sidebar.sidebarLayout().order.filter(isShown);
    },
    undefined,
    { equals: isSameList },
  );
  const sectionLabel = (sectionId: string): string => {
    const { sections } = sidebar.sidebarLayout();
    const custom = sections.find(({ id }) => id === sectionId);
    return custom?.name ?? t(sections.length > 0 ? 'sidebar.section.unassigned' : 'sidebar.section.agents');
  };

  // The way of the keyboard through it.

  const isOpen = (groupId: string): boolean => !sidebar.sectionIsCollapsed(groupId);
  const idsOf = (agents: readonly AgentProfile[]): string[] => agents.map(({ id }) => id);
  /** Everything that can have the focus, from top to bottom: chats by their id, and the heads of groups. */
  const itemKeys = createMemo(
    () => [
      ...idsOf(pinnedAgents()),
      ...(waitingAgents().length > 0 ? [NEEDS_YOU_GROUP] : []),
      ...(isOpen(NEEDS_YOU_GROUP) ? idsOf(waitingAgents()) : []),
      ...visibleSectionIds().flatMap((id) => [id, ...(isOpen(id) ? idsOf(chatsOf(id)) : [])]),
      ...(hiddenAgents().length > 0 ? [SIDEBAR_HIDDEN_GROUP_OPEN_ID] : []),
      ...(sidebar.hiddenGroupIsOpen() ? idsOf(hiddenAgents()) : []),
    ],
    undefined,
    { equals: samePlainValue },
  );
  const [focusedKey, setFocusedKey] = createSignal<string | null>(null);
  const tabStop = createMemo(() => {
    const keys = itemKeys();
    return [focusedKey(), activeAgentId()].find((key) => key !== null && keys.includes(key)) ?? keys[0];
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
    nameOf: (agentId) => agentOf(agentId)?.name ?? '',
    sectionLabel,
    sectionChatIds: (sectionId) => idsOf(sectionChats().get(sectionId) ?? []),
    shownChatIds: (sectionId) => idsOf(chatsOf(sectionId)),
    shownPinnedIds: () => idsOf(pinnedAgents()),
    visibleSectionIds,
    sectionOf: (agentId) => assignedSectionId(sidebar.sidebarLayout(), agentId),
  });

  return {
    pinnedAgents,
    waitingAgents,
    hiddenAgents,
    visibleSectionIds,
    chatsOf,
    sectionLabel,
    filterCount: (filter: SidebarChatFilter): number => inSections().filter(({ id }) => fits(id, filter)).length,
    /** Nobody is there at all. */
    isEmpty: () => agentListSettled() && agentList().length === 0,

    itemKeys,
    isTabStop: createSelector(tabStop),
    focusedKey,
    setFocusedKey,
    isActive: createSelector(() => (agentSetup() ? null : activeAgentId())),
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
