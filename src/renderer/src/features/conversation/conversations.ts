/** The agents' chats as the window holds them: the value of `useConversation()`. Records are live: read them where you draw. */
import type { ConversationPage, ConversationReadState, LinkRecoveryEvent } from '@tevu/contracts/conversation-snapshot';
import type { AgentApproval } from '@tevu/contracts/ipc-approvals';
import type { SendMessageInput } from '@tevu/contracts/queue';
import type { AgentMessage } from './model/agent-message.ts';
import type { ByKey, PendingPrompt } from './turns.ts';

/** One chat: a stretch of its rows without gaps, and what is known of the rest. */
export interface AgentChat {
  readonly agentId: string;
  /** Null until somebody has written. */
  readonly threadId: string | null;
  /**
   * Oldest first. The list is a new one when rows come, go, move or change in anything but growing text; a row stays the same
   * object. So whatever works on the whole list runs seldom, and a streaming answer costs only its own row.
   */
  readonly messages: readonly AgentMessage[];
  /** Quoted messages that are not among the rows, by id. */
  readonly references: ByKey<AgentMessage>;
  /** Quoted messages that exist no more. */
  readonly missingReferences: ByKey<true>;
  readonly page: { readonly hasOlder: boolean; readonly olderCount?: number; readonly oldestAt?: string };
  /** "around": the rows stand around an older message, and newer ones than the last row exist. */
  readonly windowMode: 'latest' | 'around';
  readonly durableApprovals: readonly AgentApproval[];
  readonly linkRecoveries: readonly LinkRecoveryEvent[];
  /** False while all that is known of the chat is its newest messages, or nothing. */
  readonly loaded: boolean;
  readonly loading: boolean;
  readonly loadError: string | null;
  readonly olderLoading: boolean;
  readonly olderError: string | null;
  readonly read: ConversationReadState | null;
}

export interface MessageSend extends SendMessageInput {
  readonly serverId?: string;
  /** Told before the message leaves: proves later who sent it. */
  readonly onSenderScope?: (senderScope: string) => void;
}
export type MessageSendResult =
  | { readonly messageId: string; readonly senderScope?: string }
  /** `rejected`: it never left the page. Else nobody knows whether it arrived. */
  | { readonly failure: unknown; readonly senderScope?: string; readonly rejected?: true };

export interface Conversations {
  /** Never null: a chat of which nothing is known is empty. */
  readonly chat: (agentId: string) => AgentChat;
  /** The rows to draw: without the question that waits for its answer, which is drawn apart. */
  readonly agentMessages: (agentId: string) => readonly AgentMessage[];
  /** The question that waits in the agent's own chat, with its whole text. */
  readonly openPrompt: (agentId: string) => PendingPrompt | null;

  /**
   * For a component that shows a chat, with the agent as a function: loads the chat, keeps all its rows, and lets them go when the
   * component does. While `isReadable` holds and the window has the focus, new answers count as read.
   */
  readonly showChat: (agentId: () => string | null | undefined, isReadable?: () => boolean) => void;
  readonly loadAgentChat: (agentId: string) => Promise<void>;
  readonly loadOlderAgentMessages: (agentId: string) => Promise<void>;
  /** Shows the rows around a message. Null when another page was asked for meanwhile; rejects when the message is gone. */
  readonly loadAgentMessagePage: (agentId: string, messageId: string) => Promise<ConversationPage | null>;
  /** Back to the newest rows. */
  readonly loadLatestAgentMessages: (agentId: string) => Promise<void>;

  /** Unread messages by agent; missing when there are none. */
  readonly unreadReplies: ByKey<number>;
  /** Agents that answered since the person last looked. */
  readonly recentReplies: ByKey<true>;
  readonly clearRecentReply: (agentId: string) => void;
  readonly clearRecentReplies: () => void;
  /** The chat is to be marked read as soon as it is loaded. `explicit`: the person opened it. */
  readonly requestConversationRead: (agentId: string, explicit?: boolean) => void;
  readonly markAgentMessagesRead: (agentId: string, throughMessageId: string | null) => Promise<void>;
  readonly markAllAgentMessagesRead: () => Promise<void>;
  /** Message ids by relevance, at most 100. */
  readonly searchAgentMessages: (
    agentId: string,
    query: string,
  ) => Promise<{ readonly messageIds: readonly string[]; readonly total: number }>;

  /** For the outgoing queue alone, which keeps a message until this one has an answer. */
  readonly sendMessage: (message: MessageSend) => Promise<MessageSendResult>;
}
