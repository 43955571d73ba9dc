import { createMessageList, type MessageList } from '@tevu/ui/features/message-list/create-message-list.ts';
import { type Accessor, createContext, createMemo, useContext } from 'solid-js';
import { useServers } from '../../servers/servers-context.tsx';
import { useConversation } from '../conversation-context.tsx';
import type { AgentChat } from '../conversations.ts';
import type { AgentMessage } from '../model/agent-message.ts';
import type { AgentProfile } from '../model/agent-profile.ts';
import { type ChatSteps, createChatSteps } from './steps/chat-steps.ts';

/** What the parts of one open chat share. */
export interface ChatView {
  readonly agent: AgentProfile;
  readonly serverId: string;
  readonly chat: AgentChat;
  /** As they are drawn. */
  readonly rows: Accessor<readonly AgentMessage[]>;
  readonly list: MessageList<AgentMessage>;
  readonly steps: ChatSteps;
}

export const createChatView = (agent: AgentProfile): ChatView => {
  const conversations = useConversation();
  const chat = conversations.chat(agent.id);
  const rows = createMemo(() => conversations.agentMessages(agent.id).filter(({ kind }) => kind !== 'thinking'));
  return {
    agent,
    serverId: useServers().activeServerId()!,
    chat,
    rows,
    list: createMessageList({ rows, rowKey: ({ id }) => id }),
    steps: createChatSteps(agent.id, () => chat.messages),
  };
};

const ChatViewContext = createContext<ChatView>();
export const ChatViewProvider = ChatViewContext.Provider;
export const useChatView = (): ChatView => {
  const view = useContext(ChatViewContext);
  if (!view) throw new Error('A part of a chat stands outside of it.');
  return view;
};
