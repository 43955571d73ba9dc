import type { ChatWindowTarget } from '@tevu/contracts/app-records';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, lazy, Match, onMount, Show, Switch } from 'solid-js';
import { ServerUnreachableNotice } from '../servers/server-load-notices.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { useAgents } from './agents-context.tsx';
import { useChats } from './chats/chats-context.tsx';
import { useOpenedChat } from './chats/opened-chat-context.tsx';
import { OpenedChatSheet } from './chats/opened-chat-sheet.tsx';
import { useLayout } from './layout-context.tsx';
import { OpenChat } from './open-chat.tsx';
import { SplitArea } from './panes/split-area.tsx';
import { SpacesEmpty } from './spaces/spaces-empty.tsx';
import { useSpaces } from './spaces-context.tsx';

const WorkspaceAgentSetup = lazy(async () => ({
  default: (await import('../agents/workspace-agent-setup.tsx')).WorkspaceAgentSetup,
}));

/** The sheet while no chat is open. In a small window the chats themselves come into view. */
const NoChat = () => {
  const { t } = useText();
  const { setDrawerOpen } = useLayout();
  onMount(() => setDrawerOpen(true));
  return (
    <main class="sheet sheet-hint">
      <p>{t('settings.agentSelect.placeholder')}</p>
    </main>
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
  const { agentListSettled, agentSetup, panes } = useAgents();
  const { chatOf } = useChats();
  const { openedChat } = useOpenedChat();
  const isWithoutSpace = createMemo(() => hostSpaces()?.spaces().length === 0);
  return (
    <Switch fallback={<main class="sheet" />}>
      <Match when={chatWindow}>{(target) => <OnlyChat target={target()} />}</Match>
      <Match when={spacesUnreachable()}>
        <main class="sheet">
          <ServerUnreachableNotice onRetry={() => void reloadSpaces()} />
        </main>
      </Match>
      <Match when={isWithoutSpace()}>
        <main class="sheet">
          <SpacesEmpty canManage={hostSpaces()!.canManage()} />
        </main>
      </Match>
      <Match when={agentSetup()}>
        <main class="sheet">
          <WorkspaceAgentSetup />
        </main>
      </Match>
      <Match when={chatOf(openedChat())}>{(chat) => <OpenedChatSheet chat={chat()} />}</Match>
      <Match when={panes.layout()}>{(layout) => <SplitArea layout={layout()} />}</Match>
      <Match when={agentListSettled()}>
        <NoChat />
      </Match>
    </Switch>
  );
};
