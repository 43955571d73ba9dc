/*
 * Builds the chat source for an agent's own chat by binding the agent's id to the methods of the
 * conversation context, so the timeline and the search need not know whose chat they handle.
 * Reactions go straight to the conversation port instead. It reads contexts, so it has to be
 * called during component setup.
 */
import { conversationPort } from '../../../ports.ts';
import { useServers } from '../../servers/servers-context.tsx';
import { useConversation } from '../conversation-context.tsx';
import type { AgentProfile } from '../model/agent-profile.ts';
import { type AgentChatTarget, agentChat } from '../model/chat-target.ts';
import type { ChatSource } from './chat-source.ts';

/** The chat that an agent has as its own. */
export const createAgentSource = (agent: AgentProfile): ChatSource & { readonly target: AgentChatTarget } => {
  const conversations = useConversation();
  // Needs an active server at the time of the call. Its id is kept in the target, and reactions go
  // on using it.
  const target = agentChat(useServers().activeServerId()!, agent.id);
  const { id: agentId, serverId } = target;
  return {
    target,
    name: () => agent.name,
    agentId,
    chat: conversations.chat(agentId),
    rows: () => conversations.agentMessages(agentId),
    speakerOf: () => ({ name: agent.name, agent }),
    load: () => conversations.loadAgentChat(agentId),
    loadOlder: () => conversations.loadOlderAgentMessages(agentId),
    loadLatest: () => conversations.loadLatestAgentMessages(agentId),
    loadAround: (messageId) => conversations.loadAgentMessagePage(agentId, messageId),
    loadQuoted: (messageId) => conversations.loadQuotedMessage(agentId, messageId),
    markRead: (throughMessageId) => conversations.markAgentMessagesRead(agentId, throughMessageId),
    search: (query) => conversations.searchAgentMessages(agentId, query),
    react: (messageId, emoji) => conversationPort().agent.setMessageReaction({ agentId, messageId, emoji }, serverId),
  };
};
