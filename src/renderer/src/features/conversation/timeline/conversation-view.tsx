import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { MessageList } from '@tevu/ui/features/message-list/message-list.tsx';
import { Show } from 'solid-js';
import { Composer } from '../../composer/composer.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useConversation } from '../conversation-context.tsx';
import type { AgentProfile } from '../model/agent-profile.ts';
import { ChatRow } from './chat-row.tsx';
import { ChatViewProvider, createChatView } from './chat-view.ts';
import './conversation-view.css';

const AgentConversation = (props: { agent: AgentProfile }) => {
  const view = createChatView(props.agent);
  useConversation().showChat(view.agent.id);
  return (
    <ChatViewProvider value={view}>
      <header class="conversation-header">
        <AgentAvatar agent={view.agent} live />
        <h2 class="conversation-name">{view.agent.name}</h2>
      </header>
      <MessageList list={view.list} label={view.agent.name}>
        {(row) => <ChatRow row={row} />}
      </MessageList>
      <div class="conversation-dock">
        <Composer agentId={view.agent.id} />
      </div>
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
