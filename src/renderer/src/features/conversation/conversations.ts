/**
 * The chats of the shown server's agents, as the window holds them: the value of `useConversation()`. Chats and rows are live:
 * read their fields where you draw them.
 */
import type { ConversationPage, ConversationReadState, LinkRecoveryEvent } from '@tevu/contracts/conversation-snapshot';
import type { AgentApproval } from '@tevu/contracts/ipc-approvals';
import type { AgentMessage } from './model/agent-message.ts';
import type { ByKey } from './turns.ts';

/** One chat: a stretch of its rows without gaps, and what is known of the rest. */
export interface ChatRows {
  /** Null until somebody has written. */
  readonly threadId: string | null;
  /**
   * Oldest first. The list is a new one when rows come, go, move or change in anything but growing text; a row stays the same
   * object. So what works on the whole list runs seldom, and a streaming answer costs its own row alone.
   */
  readonly messages: readonly AgentMessage[];
  /** Quoted messages that are not among the rows, by id. */
  readonly references: ByKey<AgentMessage>;
  /** Quoted messages that exist no more. */
  readonly missingReferences: ByKey<true>;
  readonly page: { readonly hasOlder: boolean; readonly olderCount?: number | undefined; readonly oldestAt?: string | undefined };
  /** "around": the rows stand around an older message, and there is a gap between them and the newest ones. */
  readonly windowMode: 'latest' | 'around';
  readonly durableApprovals: readonly AgentApproval[];
  /** False while only the newest messages are known, or none. */
  readonly loaded: boolean;
  readonly loading: boolean;
  readonly loadError: string | null;
  readonly olderLoading: boolean;
  readonly olderError: string | null;
  readonly read: ConversationReadState;
  /**
   * Where the unread messages began when the person came, or looked away. It stays after they are read, for the divider, until the
   * chat is left or the person marks it read.
   */
  readonly unreadFrom: { readonly messageId: string; readonly count: number } | null;
}

export interface AgentChat extends ChatRows {
  readonly agentId: string;
}

export interface Conversations {
  /** Never null: a chat of which nothing is known is empty. */
  readonly chat: (agentId: string) => AgentChat;
  /** The rows to draw: without the question that waits for its answer, which is drawn apart. */
  readonly agentMessages: (agentId: string) => readonly AgentMessage[];

  /**
   * For a component that shows a chat: loads it and keeps all its rows for as long as the component lives. While `isReadable`
   * holds and the window has the focus, new answers count as read.
   */
  readonly showChat: (agentId: string, isReadable?: () => boolean) => void;
  /** Again, after a failure. */
  readonly loadAgentChat: (agentId: string) => Promise<void>;
  readonly loadOlderAgentMessages: (agentId: string) => Promise<void>;
  /** Shows the rows around a message. Null when another place was asked for meanwhile; rejects when the message is gone. */
  readonly loadAgentMessagePage: (agentId: string, messageId: string) => Promise<ConversationPage | null>;
  /** For a quoted message that stands neither among the rows nor in `references` or `missingReferences`. */
  readonly loadQuotedMessage: (agentId: string, messageId: string) => Promise<void>;
  /** Back to the newest rows. */
  readonly loadLatestAgentMessages: (agentId: string) => Promise<void>;

  /** By agent; missing when nothing is unread. */
  readonly unreadReplies: ByKey<number>;
  /** Agents that have answered since the person last looked. */
  readonly recentReplies: ByKey<true>;
  readonly clearRecentReply: (agentId: string) => void;
  readonly clearRecentReplies: () => void;
  /** The chat counts as read as soon as it is on the screen. `explicit`: the person opened it, and has seen what is new. */
  readonly requestConversationRead: (agentId: string, explicit?: boolean) => void;
  /** Null: up to the newest message. */
  readonly markAgentMessagesRead: (agentId: string, throughMessageId: string | null) => Promise<void>;
  readonly markAllAgentMessagesRead: () => Promise<void>;
  /** At most 100 messages, the newest first. */
  readonly searchAgentMessages: (
    agentId: string,
    query: string,
  ) => Promise<{ readonly messages: readonly AgentMessage[]; readonly total: number }>;
  /** Outages that ended, by `threadKey(agentId, threadId)`. */
  readonly linkRecoveries: ByKey<readonly LinkRecoveryEvent[]>;
}
