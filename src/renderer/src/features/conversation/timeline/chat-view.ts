import type { ConversationRights } from '@tevu/ui/features/conversation/conversation-rights.ts';
import { createMessageList, type MessageList } from '@tevu/ui/features/message-list/create-message-list.ts';
import { createContext, createEffect, on, untrack, useContext } from 'solid-js';
import type { AgentPermissions } from '../../agents/settings/agent-permissions.ts';
import { useComposers } from '../../composer/composers-context.tsx';
import type { ChatRows } from '../conversations.ts';
import type { AgentMessage } from '../model/agent-message.ts';
import type { AgentProfile } from '../model/agent-profile.ts';
import { type AgentChatTarget, type ChatTarget, rightsIn } from '../model/chat-target.ts';
import { plainRecord } from '../model/stored-record.ts';
import { type ChatSearch, createChatSearch } from '../search/chat-search.ts';
import type { ChatSource } from './chat-source.ts';
import { type ChatJumps, createChatJumps } from './jumps/chat-jumps.ts';
import { createNewMessages, type NewMessages } from './jumps/new-messages.ts';
import { createQuotes, type Quotes } from './jumps/quotes.ts';
import { createReplies, type Replies } from './jumps/replies.ts';
import { createRetry, type Retry } from './messages/retry.ts';
import { createMessagePins, type MessagePins } from './pins/message-pins.ts';
import { createTimelineRows, type TimelineRows } from './rows/timeline-rows.ts';
import { type ChatSteps, createChatSteps } from './steps/chat-steps.ts';

/** What the parts of one open chat share. */
export interface ChatView {
  readonly target: ChatTarget;
  readonly source: ChatSource;
  readonly rights: ConversationRights;
  readonly chat: ChatRows;
  /** The rows as they are drawn. */
  readonly timeline: TimelineRows;
  readonly list: MessageList<AgentMessage>;
  readonly steps: ChatSteps;
  readonly jumps: ChatJumps;
  readonly replies: Replies;
  readonly quotes: Quotes;
  readonly news: NewMessages;
  readonly retry: Retry;
  readonly pins: MessagePins;
  readonly search: ChatSearch;
}
/** Of the chat that an agent has as its own. */
export interface AgentChatView extends ChatView {
  readonly agent: AgentProfile;
  readonly target: AgentChatTarget;
  readonly permissions: AgentPermissions;
}

export const createChatView = (source: ChatSource): ChatView => {
  const composers = useComposers();
  const { target, chat } = source;
  const steps = createChatSteps(
    source.agentId,
    () => chat.threadId,
    () => chat.messages,
  );

  const timeline = createTimelineRows({
    messages: source.rows,
    // What an agent thought and remembered stands above its answer.
    isDrawn: (row) => {
      const { kind, turnId } = plainRecord(row);
      return kind !== 'thinking' && !(kind === 'memory-changes' && steps.hasAnswer(turnId));
    },
    firstUnreadId: () => chat.unreadFrom?.messageId,
    // Those for a busy agent wait in its queue.
    sends: () =>
      chat.windowMode === 'around'
        ? []
        : composers.sendsOf(target).filter(({ isForQueue, state }) => !isForQueue || state === 'failed'),
  });
  createEffect(() => {
    composers.sendsOf(target);
    const rows = chat.messages;
    untrack(() => composers.settle(target, rows));
  });
  // A host that is back may have what it never confirmed.
  createEffect(
    on(
      () => chat.messages.at(-1)?.id,
      (_id, before) => before !== undefined && composers.recheck(target),
    ),
  );

  const list = createMessageList({
    rows: timeline.rows,
    rowKey: timeline.rowKey,
    endsHere: () => chat.windowMode === 'latest',
  });
  const jumps = createChatJumps({ source, timeline, list });
  // Who says something sees it.
  createEffect(
    on(
      () => composers.sendsOf(target).at(-1),
      (send, before) => {
        if (send && !send.isForQueue && send.clientMessageId !== before?.clientMessageId) void jumps.toNewest();
      },
      { defer: true },
    ),
  );
  return {
    target,
    source,
    rights: rightsIn(target),
    chat,
    timeline,
    list,
    steps,
    jumps,
    replies: createReplies(jumps),
    quotes: createQuotes(jumps, list),
    news: createNewMessages({ chat, timeline, list }),
    retry: createRetry(source),
    pins: createMessagePins(target, chat),
    search: createChatSearch({ source, list, jumps }),
  };
};

const ChatViewContext = createContext<ChatView | AgentChatView>();
export const ChatViewProvider = ChatViewContext.Provider;
const useView = (): ChatView | AgentChatView => {
  const view = useContext(ChatViewContext);
  if (!view) throw new Error('A part of a chat stands outside of it.');
  return view;
};
export const useChatView = (): ChatView => useView();
/** For what only the chats of agents have. */
export const useAgentChatView = (): AgentChatView => {
  const view = useView();
  if (!('agent' in view)) throw new Error('A part of an agent stands in another chat.');
  return view;
};
