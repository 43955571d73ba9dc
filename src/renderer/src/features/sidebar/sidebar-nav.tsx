import { ContextMenu } from '@tevu/ui/menu.tsx';
import { createScrollFades } from '@tevu/ui/scroll-fades.ts';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSignal, For, on, onCleanup, Show } from 'solid-js';
import { PartNotice } from '../../part-notice.tsx';
import { AgentBeingMadeRow } from '../agents/setup/agent-being-made-row.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useLayout } from '../workspace/layout-context.tsx';
import { SidebarChatFilterTabs } from './filter-tabs.tsx';
import { SidebarContextMenu } from './sidebar-menu.tsx';
import { NEEDS_YOU_GROUP, SidebarNavProvider, useSidebarNav } from './sidebar-nav-context.tsx';
import { SidebarGroup, SidebarLayoutSection, SidebarSectionEditor } from './sidebar-section.tsx';
import './sidebar-nav.css';
import { PinnedChats } from './pinned-chats.tsx';
import { openRowMenuFromKeyboard } from './row-menu.ts';
import { useSidebar } from './sidebar-context.tsx';
import { SidebarDialogs, type SidebarQuestion } from './sidebar-dialogs.tsx';
import { SIDEBAR_HIDDEN_GROUP_OPEN_ID } from './sidebar-preferences.ts';

const STEPS: Readonly<Record<string, -1 | 1>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 };

/** One Tab stop for the whole list: arrows go through it, and with Alt they move what has the focus. */
const createListKeys = () => {
  const list = useSidebarNav();
  const sidebar = useSidebar();
  const isPinned = (key: string): boolean => list.pinnedChats().some(({ id }) => id === key);
  const isSection = (key: string): boolean => list.visibleSectionIds().includes(key);

  const move = async (key: string, step: -1 | 1): Promise<void> => {
    if (isPinned(key)) {
      const ids = list.pinnedChats().map(({ id }) => id);
      const onto = ids[ids.indexOf(key) + step];
      if (onto) list.moves.reorderPinned(key, onto);
    } else if (isSection(key)) await list.moves.moveSection(key, step);
    else await list.moves.moveChat(key, step);
    list.focusItem(key);
  };
  const toggle = (key: string, isOpening: boolean): boolean => {
    const isGroup = isSection(key) || key === NEEDS_YOU_GROUP || key === SIDEBAR_HIDDEN_GROUP_OPEN_ID;
    const isOpen = key === SIDEBAR_HIDDEN_GROUP_OPEN_ID ? sidebar.hiddenGroupIsOpen() : !sidebar.sectionIsCollapsed(key);
    if (isGroup && isOpen !== isOpening) sidebar.toggleSection(key);
    return isGroup;
  };

  return (event: KeyboardEvent): void => {
    openRowMenuFromKeyboard(event);
    const key = (event.target as HTMLElement).dataset.item;
    if (event.defaultPrevented || key === undefined || event.ctrlKey || event.metaKey || event.shiftKey) return;
    const step = STEPS[event.key];
    const isSideways = event.key === 'ArrowLeft' || event.key === 'ArrowRight';
    const keys = list.itemKeys();
    if (event.altKey) {
      // Sideways they go through the history of chats.
      if (step === undefined || isSideways !== isPinned(key)) return;
      void move(key, step);
    } else if (isSideways && !isPinned(key)) {
      if (!toggle(key, event.key === 'ArrowRight')) return;
    } else {
      const place = keys.indexOf(key);
      const next = { Home: 0, End: keys.length - 1 }[event.key] ?? (step === undefined ? undefined : place + step);
      if (next === undefined) return;
      if (keys[next] !== undefined) list.focusItem(keys[next]);
    }
    event.preventDefault();
    event.stopPropagation();
  };
};

/** The focus stays on its row when that is drawn anew elsewhere, or in its place, and the open chat comes into view. */
const followRows = () => {
  const list = useSidebarNav();
  let hasFocus = false;
  createEffect(
    on(list.itemKeys, (keys, before = []) => {
      const key = list.focusedKey();
      if (!hasFocus || key === null || document.activeElement !== document.body) return;
      // What came after a row that is gone stands in its place now.
      const place = Math.min(before.indexOf(key), keys.length - 1);
      const next = keys.includes(key) ? key : keys[place];
      if (next !== undefined) list.elementOf(next)?.focus({ preventScroll: true });
    }),
  );
  const openItem = createMemo(() => list.itemKeys().find((key) => key === list.shownChatId()));
  createEffect(on(openItem, (key) => key !== undefined && list.elementOf(key)?.scrollIntoView({ block: 'nearest' })));
  return {
    onFocusIn: ({ target }: FocusEvent): void => {
      hasFocus = true;
      const key = (target as HTMLElement).dataset.item;
      if (key !== undefined) list.setFocusedKey(key);
    },
    onFocusOut: ({ currentTarget, target }: FocusEvent): void => {
      const element = currentTarget as Element;
      queueMicrotask(() => {
        // A row that was taken away has lost it too.
        if ((target as Element).isConnected) hasFocus = element.contains(document.activeElement);
      });
    },
  };
};

const Sections = () => {
  const { t } = useText();
  const list = useSidebarNav();
  const sidebar = useSidebar();
  const isCreating = () => sidebar.sectionEditor()?.target.kind === 'create';
  return (
    <>
      <Show when={list.waitingChats().length > 0}>
        <SidebarGroup
          groupKey={NEEDS_YOU_GROUP}
          name={t('sidebar.section.needsYou')}
          chats={list.waitingChats()}
          isOpen={!sidebar.sectionIsCollapsed(NEEDS_YOU_GROUP)}
          onToggle={() => sidebar.toggleSection(NEEDS_YOU_GROUP)}
        />
      </Show>
      <For each={list.visibleSectionIds()}>{(sectionId) => <SidebarLayoutSection sectionId={sectionId} />}</For>
      <Show when={sidebar.chatFilter() !== null && list.visibleSectionIds().length === 0}>
        <p class="sidebar-note">{t('sidebar.filter.nothing')}</p>
      </Show>
      <Show when={isCreating()}>
        <SidebarSectionEditor />
      </Show>
      <Show when={list.hiddenChats().length > 0}>
        <SidebarGroup
          groupKey={SIDEBAR_HIDDEN_GROUP_OPEN_ID}
          name={t('sidebar.hidden.title')}
          chats={list.hiddenChats()}
          isOpen={sidebar.hiddenGroupIsOpen()}
          onToggle={() => sidebar.toggleSection(SIDEBAR_HIDDEN_GROUP_OPEN_ID)}
        />
      </Show>
    </>
  );
};

const ListArea = () => {
  const { t } = useText();
  const { agentListSettled, agentListUnreachable, reloadAgents } = useAgents();
  const { leftPanelCompact } = useLayout();
  const sidebar = useSidebar();
  const list = useSidebarNav();
  const [question, setQuestion] = createSignal<SidebarQuestion | null>(null);
  const [menuItem, setMenuItem] = createSignal('');
  const fades = createScrollFades();
  onCleanup(fades.stop);
  const focusEvents = followRows();
  const followKeys = createListKeys();

  const aimMenu = (event: MouseEvent): void => {
    const place = (event.target as Element).closest('.sidebar-row, .sidebar-section-head, [data-pinned-key]');
    setMenuItem(place?.querySelector<HTMLElement>('[data-item]')?.dataset.item ?? '');
  };
  /** What the question was about may be gone, and with it the place of the focus. */
  const closeDialog = (): void => {
    setQuestion(null);
    setTimeout(list.keepFocus);
  };
  const isReady = () => agentListSettled() && sidebar.sidebarLayoutSettled();

  return (
    <div class="sidebar-nav" data-compact={leftPanelCompact() ? '' : undefined}>
      <Show when={!leftPanelCompact() && !list.isEmpty()}>
        <SidebarChatFilterTabs />
      </Show>
      <ContextMenu onOpenChange={(open) => list.setOpenMenu(open ? menuItem() : null)}>
        <ContextMenu.Trigger
          ref={(element: HTMLElement) => {
            list.setElement(element);
            fades.bind(element);
          }}
          class="sidebar-chats"
          classList={fades.classes()}
          onScroll={fades.measure}
          onContextMenu={aimMenu}
          onKeyDown={followKeys}
          {...focusEvents}
          onDragStart={list.drag.onDragStart}
        >
          <div ref={fades.watch}>
            <Show when={isReady()}>
              <AgentBeingMadeRow />
              <PinnedChats />
              <Sections />
            </Show>
            <Show when={agentListUnreachable() && !agentListSettled()}>
              <PartNotice text={t('sidebar.load.failed')} action={t('common.retry')} onAction={() => void reloadAgents()} />
            </Show>
          </div>
        </ContextMenu.Trigger>
        <SidebarContextMenu item={menuItem()} ask={setQuestion} />
      </ContextMenu>
      <div role="status" class="tevu-visually-hidden">
        {sidebar.reorderAnnouncement()}
      </div>
      <SidebarDialogs question={question()} onClose={closeDialog} />
    </div>
  );
};

/** Every chat of the shown space, in the sections that the person made. */
export const SidebarNav = () => (
  <SidebarNavProvider>
    <ListArea />
  </SidebarNavProvider>
);
