import {
  AppWindowIcon,
  ArrowDownIcon,
  ArrowUpIcon,
  BellIcon,
  BellOffIcon,
  BotIcon,
  Columns2Icon,
  CopyIcon,
  EyeIcon,
  EyeOffIcon,
  FolderInputIcon,
  FolderPlusIcon,
  PencilIcon,
  PinIcon,
  PinOffIcon,
  SettingsIcon,
  TrashIcon,
} from '@tevu/ui/icon.tsx';
import { ContextMenu } from '@tevu/ui/menu.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { For, Match, Show, Switch } from 'solid-js';
import { appPort } from '../../ports.ts';
import { useAgentActions } from '../agents/agent-actions-context.tsx';
import { useOpenAgentSettings } from '../agents/settings/open-agent-settings.ts';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { useServers } from '../servers/servers-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import type { ListedChat } from '../workspace/chats/chat-kind.ts';
import { useChats } from '../workspace/chats/chats-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import { isCustomSection, isMovable, PEOPLE_SECTION, UNASSIGNED_SECTION } from './chat-groups.ts';
import { useSidebar } from './sidebar-context.tsx';
import type { SidebarQuestion } from './sidebar-dialogs.tsx';
import { useSidebarNav } from './sidebar-nav-context.tsx';

interface AskProps {
  /** Opens a dialog about it. */
  readonly ask: (question: SidebarQuestion) => void;
}

/** Where the chat can go in the sidebar. */
const ChatPlaces = (props: { readonly chat: ListedChat }) => {
  const { t } = useText();
  const { moves } = useSidebarNav();
  const sidebar = useSidebar();
  const { id } = props.chat;
  const isPinned = () => sidebar.pinnedItems().some((item) => item.id === id);
  const sectionId = () => sidebar.sidebarLayout().agentAssignments[id] ?? UNASSIGNED_SECTION;
  return (
    <>
      <Show when={!props.chat.isHidden}>
        <ContextMenu.Item
          icon={isPinned() ? <PinOffIcon /> : <PinIcon />}
          onSelect={() => (isPinned() ? moves.unpin(id) : moves.pin(id))}
        >
          {t(isPinned() ? 'sidebar.agentMenu.unpin' : 'sidebar.agentMenu.pin')}
        </ContextMenu.Item>
      </Show>
      <Show when={sidebar.layoutMutable()}>
        <ContextMenu.Sub>
          <ContextMenu.SubTrigger icon={<FolderInputIcon />}>{t('sidebar.agentMenu.moveTo')}</ContextMenu.SubTrigger>
          <ContextMenu.SubContent>
            <ContextMenu.RadioGroup
              aria-label={t('sidebar.agentMenu.moveTo')}
              value={sectionId()}
              onChange={(next) => void (next === sectionId() || moves.appendChat(id, next))}
            >
              <For each={sidebar.sidebarLayout().sections}>
                {(section) => <ContextMenu.RadioItem value={section.id}>{section.name}</ContextMenu.RadioItem>}
              </For>
              <ContextMenu.RadioItem value={UNASSIGNED_SECTION}>{t('agent.prompt.noSection')}</ContextMenu.RadioItem>
            </ContextMenu.RadioGroup>
            <ContextMenu.Separator />
            <ContextMenu.Item icon={<FolderPlusIcon />} onSelectAfterClose={() => sidebar.startCreateSection(id)}>
              {t('sidebar.new.section')}
            </ContextMenu.Item>
          </ContextMenu.SubContent>
        </ContextMenu.Sub>
      </Show>
    </>
  );
};

/** What a person can do with an agent from its row. */
const SidebarAgentContextMenu = (props: AskProps & { readonly agent: AgentProfile; readonly chat: ListedChat }) => {
  const { t } = useText();
  const { activeServerId } = useServers();
  const { panes, updateAgent } = useAgents();
  const { openBeside } = useNavigation();
  const { duplicateAgent, setAgentHiddenByUser } = useAgentActions();
  const openAgentSettings = useOpenAgentSettings();
  const { id } = props.agent;
  const isHidden = () => props.chat.isHidden === true;
  const setNotifications = (notifications: boolean): void => {
    updateAgent(id, { notifications }).catch((error: unknown) => {
      toast.error(t('sidebar.agentMenu.muteFailed', { name: props.agent.name }), { error });
    });
  };
  return (
    <>
      <ContextMenu.Item
        icon={<AppWindowIcon />}
        onSelect={() => void appPort().openChatWindow({ serverId: activeServerId()!, agentId: id })}
      >
        {t('sidebar.agentMenu.openWindow')}
      </ContextMenu.Item>
      <Show when={panes.canStandBeside(id)}>
        <ContextMenu.Item icon={<Columns2Icon />} onSelectAfterClose={() => void openBeside(id)}>
          {t('sidebar.agentMenu.openBeside')}
        </ContextMenu.Item>
      </Show>
      <ContextMenu.Separator />
      <ChatPlaces chat={props.chat} />
      <ContextMenu.Item
        icon={props.agent.notifications ? <BellOffIcon /> : <BellIcon />}
        onSelect={() => setNotifications(!props.agent.notifications)}
      >
        {t(props.agent.notifications ? 'sidebar.agentMenu.mute' : 'sidebar.agentMenu.unmute')}
      </ContextMenu.Item>
      <ContextMenu.Item icon={<SettingsIcon />} onSelect={() => openAgentSettings(id)}>
        {t('agentSettings.title')}
      </ContextMenu.Item>
      <ContextMenu.Item icon={<PencilIcon />} onSelectAfterClose={() => props.ask({ kind: 'rename-agent', id })}>
        {t('sidebar.agentMenu.rename')}
      </ContextMenu.Item>
      <ContextMenu.Item icon={<CopyIcon />} onSelect={() => void duplicateAgent(id)}>
        {t('sidebar.agentMenu.duplicate')}
      </ContextMenu.Item>
      <ContextMenu.Item
        icon={isHidden() ? <EyeIcon /> : <EyeOffIcon />}
        onSelect={() => void setAgentHiddenByUser(id, !isHidden())}
      >
        {t(isHidden() ? 'sidebar.agentMenu.show' : 'sidebar.agentMenu.hide')}
      </ContextMenu.Item>
      <ContextMenu.Separator />
      <ContextMenu.Item destructive icon={<TrashIcon />} onSelectAfterClose={() => props.ask({ kind: 'delete-agent', id })}>
        {t('sidebar.agentMenu.delete')}
      </ContextMenu.Item>
    </>
  );
};

const SectionMenu = (props: AskProps & { readonly sectionId: string }) => {
  const { t } = useText();
  const { openAgentSetup } = useAgents();
  const { duplicateSection } = useAgentActions();
  const { moves, sectionLabel, visibleSectionIds } = useSidebarNav();
  const sidebar = useSidebar();
  const { sectionId } = props;
  const isCustom = () => isCustomSection(sidebar.sidebarLayout(), sectionId);
  const place = () => visibleSectionIds().indexOf(sectionId);
  return (
    <>
      <Show when={sectionId !== PEOPLE_SECTION}>
        <ContextMenu.Item
          icon={<BotIcon />}
          onSelectAfterClose={() => openAgentSetup({ sectionId: isCustom() ? sectionId : null })}
        >
          {t('sidebar.sectionMenu.newAgent', { name: sectionLabel(sectionId) })}
        </ContextMenu.Item>
        <ContextMenu.Separator />
      </Show>
      <Show when={isCustom()}>
        <ContextMenu.Item icon={<PencilIcon />} onSelectAfterClose={() => sidebar.startRenameSection(sectionId)}>
          {t('sidebar.sectionMenu.rename')}
        </ContextMenu.Item>
        <ContextMenu.Item icon={<CopyIcon />} onSelect={() => void duplicateSection(sectionId)}>
          {t('sidebar.sectionMenu.duplicate')}
        </ContextMenu.Item>
      </Show>
      <ContextMenu.Item icon={<ArrowUpIcon />} disabled={place() <= 0} onSelect={() => void moves.moveSection(sectionId, -1)}>
        {t('sidebar.sectionMenu.moveUp')}
      </ContextMenu.Item>
      <ContextMenu.Item
        icon={<ArrowDownIcon />}
        disabled={place() === visibleSectionIds().length - 1}
        onSelect={() => void moves.moveSection(sectionId, 1)}
      >
        {t('sidebar.sectionMenu.moveDown')}
      </ContextMenu.Item>
      <Show when={isCustom()}>
        <ContextMenu.Separator />
        <ContextMenu.Item
          destructive
          icon={<TrashIcon />}
          onSelectAfterClose={() => props.ask({ kind: 'delete-section', id: sectionId })}
        >
          {t('sidebar.sectionMenu.delete')}
        </ContextMenu.Item>
      </Show>
    </>
  );
};

const ListMenu = () => {
  const { t } = useText();
  const { openAgentSetup } = useAgents();
  const { makes } = useChats();
  const sidebar = useSidebar();
  return (
    <>
      <ContextMenu.Item icon={<BotIcon />} onSelectAfterClose={() => openAgentSetup()}>
        {t('sidebar.new.agent')}
      </ContextMenu.Item>
      <For each={makes()}>
        {({ label, icon: MakeIcon, run }) => (
          <ContextMenu.Item icon={<MakeIcon />} onSelectAfterClose={run}>
            {label}
          </ContextMenu.Item>
        )}
      </For>
      <Show when={sidebar.layoutMutable()}>
        <ContextMenu.Item icon={<FolderPlusIcon />} onSelectAfterClose={() => sidebar.startCreateSection()}>
          {t('sidebar.new.section')}
        </ContextMenu.Item>
      </Show>
    </>
  );
};

/** The menu of a chat that is not with an agent. */
const OtherChatMenu = (props: { readonly chat: ListedChat }) => (
  <>
    <Show when={isMovable(props.chat)}>
      <ChatPlaces chat={props.chat} />
    </Show>
    {props.chat.menu?.()}
  </>
);

/** The one menu of the list: it is about the item on which it was opened. */
export const SidebarContextMenu = (props: AskProps & { readonly item: string }) => {
  const { t } = useText();
  const { agentOf } = useAgents();
  const { listedChat, sectionLabel, visibleSectionIds, keepFocus } = useSidebarNav();
  const label = (): string => {
    const name = listedChat(props.item)?.name ?? (visibleSectionIds().includes(props.item) ? sectionLabel(props.item) : null);
    return name === null ? t('sidebar.menu.label') : t('sidebar.agentMenu.label', { name });
  };
  return (
    // The row may have gone meanwhile, or stand elsewhere.
    <ContextMenu.Content aria-label={label()} onCloseAutoFocus={() => queueMicrotask(keepFocus)}>
      <Switch fallback={<ListMenu />}>
        <Match when={listedChat(props.item)} keyed>
          {(chat) => (
            <Show when={chat.kind === 'agent' && agentOf(chat.id)} fallback={<OtherChatMenu chat={chat} />} keyed>
              {(agent) => <SidebarAgentContextMenu agent={agent} chat={chat} ask={props.ask} />}
            </Show>
          )}
        </Match>
        <Match when={visibleSectionIds().includes(props.item) && props.item} keyed>
          {(sectionId) => <SectionMenu sectionId={sectionId} ask={props.ask} />}
        </Match>
      </Switch>
    </ContextMenu.Content>
  );
};
