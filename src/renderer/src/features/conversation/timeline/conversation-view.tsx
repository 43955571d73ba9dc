import { Show } from 'solid-js';
import { Composer } from '../../composer/composer.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { ChatContent } from '../content/chat-content.tsx';
import { useConversation } from '../conversation-context.tsx';
import { ConversationHeader } from '../header/conversation-header.tsx';
import type { AgentProfile } from '../model/agent-profile.ts';
import { SidePanel } from '../panel/side-panel.tsx';
import { SidePanelProvider, useSidePanel } from '../panel/side-panel-context.ts';
import { ChatList } from './chat-list.tsx';
import { ChatViewProvider, createChatView, useChatView } from './chat-view.ts';
import './conversation-view.css';
import { PinnedMessages } from './pins/pinned-messages.tsx';

/** The chat, and the panel beside it. */
const ChatAndPanel = () => {
  const { agent } = useChatView();
  const { measure, sidePanelCovers, sidePanelOpen } = useSidePanel();
  return (
    <div class="conversation" ref={measure} data-panel={sidePanelOpen() ? (sidePanelCovers() ? 'over' : 'beside') : undefined}>
      <div class="conversation-chat" inert={sidePanelCovers()}>
        <ConversationHeader />
        <PinnedMessages />
        <ChatList />
        <div class="conversation-dock">
          <Composer agentId={agent.id} />
        </div>
      </div>
      <Show when={sidePanelOpen()}>
        <SidePanel />
      </Show>
    </div>
  );
};

const AgentConversation = (props: { agent: AgentProfile }) => {
  const view = createChatView(props.agent);
  useConversation().showChat(view.agent.id);
  return (
    <ChatViewProvider value={view}>
      <SidePanelProvider>
        <ChatContent>
          <ChatAndPanel />
        </ChatContent>
      </SidePanelProvider>
    </ChatViewProvider>
  );
};

/** Everything on the sheet of one chat. Make a new one for each agent. */
export const ConversationView = (props: { agentId: string }) => {
  const { agentOf } = useAgents();
  return (
    <Show when={agentOf(props.agentId)} keyed>
      {/* An agent is the same record for as long as it is there. */}
      {(agent) => <AgentConversation agent={agent} />}
    </Show>
  );
};
