/*
 * Draws the head of the sidebar in two forms. Compact, it is a single button that expands the
 * sidebar; otherwise it holds the server name, the two history buttons and the menu for making new
 * things. The labels of the history buttons come from the neighbouring history entries, looked up
 * among the chats, so they change as the person moves about. What the menu offers is gathered from
 * the agents, chats and sidebar contexts.
 */
import { BotIcon, ChevronLeftIcon, ChevronRightIcon, FolderPlusIcon, PanelLeftIcon, PlusIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { DropdownMenu } from '@tevu/ui/menu.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import type { ChatEntry } from '../../conversation/model/chat-target.ts';
import { serverDisplayName } from '../../servers/server-name.ts';
import { useServers } from '../../servers/servers-context.tsx';
import { useSidebar } from '../../sidebar/sidebar-context.tsx';
import { isMac, usePlatform } from '../../window/platform-context.tsx';
import { useAgents } from '../agents-context.tsx';
import { chatHistoryKeys } from '../chat-history.ts';
import { useChats } from '../chats/chats-context.tsx';
import { useLayout } from '../layout-context.tsx';
import { useNavigation } from '../navigation-context.tsx';
import { PlaceName } from './place-name.tsx';
import { ServerMenu } from './server-menu.tsx';
import './sidebar-topbar.css';

/**
 * Worked out once, as the platform does not change while the window is open. The tooltips show
 * these keys behind the labels.
 */
const KEYS = chatHistoryKeys(isMac);

/** Where the person is, the way back, and what can be made new. */
export const SidebarTopbar = () => {
  const text = useText();
  const { t } = text;
  const { appInfo } = usePlatform();
  const { activeServer } = useServers();
  const { leftPanelCompact, expandSidebar } = useLayout();
  const { openAgentSetup } = useAgents();
  // The chats context supplies its own entries for the menu, each with a label, an icon and an
  // action, so a further kind needs no change here.
  const { chatOf, makes } = useChats();
  const { layoutMutable, startCreateSection } = useSidebar();
  const { history, goInHistory } = useNavigation();
  // Gives an empty name both when there is no entry and when its chat cannot be found, which the
  // labels below treat alike.
  const nameOf = (entry: ChatEntry | undefined): string => chatOf(entry)?.name ?? '';
  // With a previous chat named Ada the label is the backTo text with that name; without a name it
  // is the plain back text. An entry whose chat is not found therefore still has a working button,
  // since disabling depends on the entry and not on the name.
  const backLabel = (): string => {
    const name = nameOf(history.previous());
    return name ? t('sidebar.topbar.backTo', { name }) : t('sidebar.topbar.back');
  };
  // The same for the next entry.
  const forwardLabel = (): string => {
    const name = nameOf(history.next());
    return name ? t('sidebar.topbar.forwardTo', { name }) : t('sidebar.topbar.forward');
  };

  // Until appInfo is there, the server name stands as a plain heading without a menu. The menu
  // items act only after the menu has closed, so a dialog or field they open does not compete with
  // it for the focus. The entry for a new section exists only while the layout can be changed.
  return (
    <header class="sidebar-topbar" data-compact={leftPanelCompact() ? '' : undefined}>
      <Show
        when={!leftPanelCompact()}
        fallback={
          <IconButton
            label={t('sidebar.topbar.expand')}
            placement="right"
            data-sound-open=""
            aria-controls="agent-sidebar"
            aria-expanded="false"
            onClick={expandSidebar}
          >
            <PanelLeftIcon />
          </IconButton>
        }
      >
        <Show
          when={appInfo()}
          fallback={
            <h1 class="server-name">
              <Show when={activeServer()}>{(server) => <PlaceName server={serverDisplayName(server(), text)} />}</Show>
            </h1>
          }
        >
          <ServerMenu />
        </Show>
        <IconButton
          size="icon-sm"
          label={backLabel()}
          tooltip={`${backLabel()}  ${KEYS.back}`}
          data-sound-navigate=""
          disabled={!history.previous()}
          onClick={() => goInHistory(-1)}
        >
          <ChevronLeftIcon />
        </IconButton>
        <IconButton
          size="icon-sm"
          label={forwardLabel()}
          tooltip={`${forwardLabel()}  ${KEYS.forward}`}
          data-sound-navigate=""
          disabled={!history.next()}
          onClick={() => goInHistory(1)}
        >
          <ChevronRightIcon />
        </IconButton>
        <DropdownMenu placement="bottom-end">
          <DropdownMenu.Trigger as={IconButton} size="icon-sm" label={t('sidebar.new.menu')} data-ui-click="sidebar_new_menu">
            <PlusIcon />
          </DropdownMenu.Trigger>
          <DropdownMenu.Content>
            <DropdownMenu.Item icon={<BotIcon />} data-ui-click="sidebar_new_agent" onSelectAfterClose={() => openAgentSetup()}>
              {t('sidebar.new.agent')}
            </DropdownMenu.Item>
            <For each={makes()}>
              {({ label, icon: MakeIcon, run }) => (
                <DropdownMenu.Item icon={<MakeIcon />} onSelectAfterClose={run}>
                  {label}
                </DropdownMenu.Item>
              )}
            </For>
            <Show when={layoutMutable()}>
              <DropdownMenu.Item icon={<FolderPlusIcon />} onSelectAfterClose={() => startCreateSection()}>
                {t('sidebar.new.section')}
              </DropdownMenu.Item>
            </Show>
          </DropdownMenu.Content>
        </DropdownMenu>
      </Show>
    </header>
  );
};
