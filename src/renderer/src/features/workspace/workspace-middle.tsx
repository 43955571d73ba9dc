import type { ChatWindowTarget } from '@tevu/contracts/app-records';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, lazy, Match, onMount, type ParentProps, Show, Switch } from 'solid-js';
import { useKeptAgent } from '../agents/setup/kept-agent-context.ts';
import { ServerUnreachableNotice } from '../servers/server-load-notices.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { useAgents } from './agents-context.tsx';
import { useChats } from './chats/chats-context.tsx';
import { useOpenedChat } from './chats/opened-chat-context.tsx';
import { OpenedChatSheet } from './chats/opened-chat-sheet.tsx';
import { useLayout } from './layout-context.tsx';
import { OpenChat } from './open-chat.tsx';
import { SplitArea } from './panes/split-area.tsx';
import { ShowChatsButton } from './show-chats-button.tsx';
import { SpacesEmpty } from './spaces/spaces-empty.tsx';
import { useSpaces } from './spaces-context.tsx';

const WorkspaceAgentSetup = lazy(async () => ({
  default: (await import('../agents/workspace-agent-setup.tsx')).WorkspaceAgentSetup,
}));

/** Without a chat. In a small window it leads to the chats, as their headers do. */
const PlainSheet = (props: ParentProps<{ readonly isHint?: boolean }>) => {
  const { isSmallWindow } = useLayout();
  return (
    <main class="sheet" classList={{ 'sheet-hint': props.isHint }}>
      <Show when={isSmallWindow()}>
        <div class="sheet-bar">
          <ShowChatsButton />
        </div>
      </Show>
      {props.children}
    </main>
  );
};

/** The sheet while no chat is open. In a small window the chats themselves come into view. */
const NoChat = () => {
  const { t } = useText();
  const { setDrawerOpen } = useLayout();
  onMount(() => setDrawerOpen(true));
  return (
    <PlainSheet isHint>
      <p>{t('settings.agentSelect.placeholder')}</p>
    </PlainSheet>
  );
};

/** The whole of a chat window. */
const OnlyChat = (props: { target: ChatWindowTarget }) => {
  const { t } = useText();
  const { agentListSettled, agentOf } = useAgents();
  const agent = () => agentOf(props.target.agentId);
  createEffect(() => {
    const name = agent()?.name;
    if (name !== undefined) document.title = name;
  });
  return (
    <main class="sheet" classList={{ 'sheet-hint': !agent() }}>
      <Show when={agent()} fallback={<Show when={agentListSettled()}>{t('error.agent.gone')}</Show>}>
        <OpenChat agentId={props.target.agentId} />
      </Show>
    </main>
  );
};

/** What lies on the desk. */
export const WorkspaceMiddle = () => {
  const { chatWindow } = usePlatform();
  const { hostSpaces, reloadSpaces, spacesUnreachable } = useSpaces();
  const { agentListSettled, agentSetup, creatingAgent, panes } = useAgents();
  const { keptAgent } = useKeptAgent();
  const { chatOf } = useChats();
  const { openedChat } = useOpenedChat();
  const isWithoutSpace = createMemo(() => hostSpaces()?.spaces().length === 0);
  return (
    <Switch fallback={<main class="sheet" />}>
      <Match when={chatWindow}>{(target) => <OnlyChat target={target()} />}</Match>
      <Match when={spacesUnreachable()}>
        <PlainSheet>
          <ServerUnreachableNotice onRetry={() => void reloadSpaces()} />
        </PlainSheet>
      </Match>
      <Match when={isWithoutSpace()}>
        <PlainSheet>
          <SpacesEmpty canManage={hostSpaces()!.canManage()} />
        </PlainSheet>
      </Match>
      <Match when={agentSetup()}>
        <PlainSheet>
          {/* What was written before comes first. */}
          <Show when={keptAgent() !== undefined || creatingAgent()}>
            <WorkspaceAgentSetup />
          </Show>
        </PlainSheet>
      </Match>
      <Match when={chatOf(openedChat())}>{(chat) => <OpenedChatSheet chat={chat()} />}</Match>
      <Match when={panes.layout()}>{(layout) => <SplitArea layout={layout()} />}</Match>
      <Match when={agentListSettled()}>
        <NoChat />
      </Match>
    </Switch>
  );
};
