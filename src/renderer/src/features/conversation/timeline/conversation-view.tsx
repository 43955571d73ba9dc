import { Show } from 'solid-js';
import { Composer } from '../../composer/composer.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { ChatCards } from '../cards/chat-cards.tsx';
import { ChatContent } from '../content/chat-content.tsx';
import { useConversation } from '../conversation-context.tsx';
import { ConversationHeader } from '../header/conversation-header.tsx';
import type { AgentProfile } from '../model/agent-profile.ts';
import { ChatList } from './chat-list.tsx';
import { ChatViewProvider, createChatView } from './chat-view.ts';
import './conversation-view.css';

const AgentConversation = (props: { agent: AgentProfile }) => {
  const view = createChatView(props.agent);
  useConversation().showChat(view.agent.id);
  return (
    <ChatViewProvider value={view}>
      <ChatContent>
        <ConversationHeader />
        <ChatList />
        <ChatCards agentId={view.agent.id} />
        <div class="conversation-dock">
          <Composer agentId={view.agent.id} />
        </div>
      </ChatContent>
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
