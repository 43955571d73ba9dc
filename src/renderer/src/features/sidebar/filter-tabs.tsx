import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { PinIcon, SlidersHorizontalIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { DropdownMenu } from '@tevu/ui/menu.tsx';
import { SlidingTabs } from '@tevu/ui/sliding-tabs.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import './filter-tabs.css';
import { useSidebar } from './sidebar-context.tsx';
import { useSidebarNav } from './sidebar-nav-context.tsx';
import { SIDEBAR_CHAT_FILTERS, type SidebarChatFilter } from './sidebar-preferences.ts';

const LABELS: Readonly<Record<SidebarChatFilter, MessageKey>> = {
  unread: 'sidebar.filter.unread',
  working: 'sidebar.filter.working',
  failed: 'sidebar.filter.failed',
  limited: 'sidebar.filter.limited',
};
const ALL = 'all';

/** Which chats the list shows. While a chat is dragged, and none is pinned yet, it can be pinned here. */
export const SidebarChatFilterTabs = () => {
  const { t } = useText();
  const { draggedChat, filterCount, pinnedChats } = useSidebarNav();
  const sidebar = useSidebar();
  let row!: HTMLDivElement;
  /** The row scrolls sideways, and fades where there is more. */
  const measure = (): void => {
    row.toggleAttribute('data-more-start', row.scrollLeft > 1);
    row.toggleAttribute('data-more-end', row.scrollWidth - row.clientWidth - row.scrollLeft > 1);
  };
  return (
    <div class="sidebar-filters">
      <SlidingTabs.Root
        value={sidebar.chatFilter() ?? ALL}
        onChange={(next) => sidebar.setChatFilter(next === ALL ? null : (next as SidebarChatFilter))}
      >
        <div ref={row} class="sidebar-filter-row" onScroll={measure}>
          <SlidingTabs.List size="sm" aria-label={t('sidebar.filter.label')}>
            <SlidingTabs.Trigger value={ALL}>{t('sidebar.filter.all')}</SlidingTabs.Trigger>
            <For each={sidebar.chatTabs()}>
              {(filter) => (
                <SlidingTabs.Trigger value={filter}>
                  {t(LABELS[filter])}
                  <Show when={filterCount(filter)}>{(count) => <span class="sidebar-filter-count">{count()}</span>}</Show>
                </SlidingTabs.Trigger>
              )}
            </For>
          </SlidingTabs.List>
        </div>
      </SlidingTabs.Root>
      <DropdownMenu placement="bottom-end" gutter={6}>
        <DropdownMenu.Trigger as={IconButton} size="icon-xs" label={t('sidebar.filter.edit')}>
          <SlidersHorizontalIcon />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content aria-label={t('sidebar.filter.edit')}>
          <For each={SIDEBAR_CHAT_FILTERS}>
            {(filter) => (
              <DropdownMenu.CheckboxItem
                checked={sidebar.chatTabs().includes(filter)}
                onChange={() => sidebar.toggleChatTab(filter)}
              >
                {t(LABELS[filter])}
              </DropdownMenu.CheckboxItem>
            )}
          </For>
        </DropdownMenu.Content>
      </DropdownMenu>
      <Show when={draggedChat() !== null && pinnedChats().length === 0}>
        <div class="sidebar-pin-drop" aria-hidden="true">
          <PinIcon />
          {t('sidebar.drop.pin')}
        </div>
      </Show>
    </div>
  );
};
