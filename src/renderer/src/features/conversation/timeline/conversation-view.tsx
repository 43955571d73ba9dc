import { AgentStateAvatar } from '@tevu/ui/features/agent-state/agent-state-avatar.tsx';
import { Show } from 'solid-js';
import { createAgentPermissions } from '../../agents/settings/agent-permissions.ts';
import { Composer } from '../../composer/composer.tsx';
import { useAgentStates } from '../../sidebar/agent-states-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { ChatCards } from '../cards/chat-cards.tsx';
import { EmptyChat } from '../cards/empty-chat.tsx';
import { ChatContent } from '../content/chat-content.tsx';
import { useConversation } from '../conversation-context.tsx';
import { ApprovalBadge } from '../header/approval-badge.tsx';
import { ConversationHeader } from '../header/conversation-header.tsx';
import { ModelChangeBadge } from '../header/model-change-badge.tsx';
import type { AgentProfile } from '../model/agent-profile.ts';
import { SidePanel } from '../panel/side-panel.tsx';
import { SidePanelProvider, useSidePanel } from '../panel/side-panel-context.ts';
import { createAgentSource } from './agent-source.ts';
import { ChatList } from './chat-list.tsx';
import { type AgentChatView, ChatViewProvider, createChatView, useAgentChatView } from './chat-view.ts';
import './conversation-view.css';
import { AgentActivity } from './marks/agent-activity.tsx';
import { PinnedMessages } from './pins/pinned-messages.tsx';

/** The chat, and the panel beside it. */
const ChatAndPanel = () => {
  const { agent } = useAgentChatView();
  const { agentState } = useAgentStates();
  const { measure, sidePanelCovers, sidePanelOpen } = useSidePanel();
  return (
    <div class="conversation" ref={measure} data-panel={sidePanelOpen() ? (sidePanelCovers() ? 'over' : 'beside') : undefined}>
      <div class="conversation-chat" inert={sidePanelCovers()}>
        <ConversationHeader face={<AgentStateAvatar agent={agent} state={agentState(agent.id)} live />}>
          <ModelChangeBadge />
          <ApprovalBadge />
        </ConversationHeader>
        <PinnedMessages />
        <ChatList
          activity={<AgentActivity />}
          cards={<ChatCards agentId={agent.id} />}
          empty={<EmptyChat agentId={agent.id} />}
        />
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
  const { agent } = props;
  const source = createAgentSource(agent);
  const view: AgentChatView = {
    ...createChatView(source),
    agent,
    target: source.target,
    permissions: createAgentPermissions(agent, source.target.serverId),
  };
  useConversation().showChat(agent.id);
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
