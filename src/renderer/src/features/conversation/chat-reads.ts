import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationReadState } from '@tevu/contracts/conversation-snapshot';
import { useText } from '@tevu/ui/text.tsx';
import { onCleanup, untrack } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { agentChat } from './model/chat-target.ts';
import type { LiveChat } from './model/live-chat.ts';
import { isIncomingMessage, newestReadable, readStateForMessages } from './model/read-state.ts';
import { createKeyedStore } from './model/stored-record.ts';
import { useUiErrors } from './ui-errors-context.tsx';

/** What one window has marked read shows in the others too. */
interface SharedRead {
  readonly serverId: string;
  readonly agentId: string;
  readonly read: ConversationReadState;
}

interface Marking {
  /** Marks of a chat reach the host one after the other. */
  queue: Promise<unknown>;
  newest: string | null;
  /** The person opened the chat, or a mark has failed: it is to be marked even though something was unread before. */
  isOwed: boolean;
  /** The host has told how far the chat is read. */
  isKnown: boolean;
}

/** What is unread in the chats of one server, and what of it the person has seen. */
export const createChatReads = (find: (agentId: string) => LiveChat | undefined) => {
  const { t } = useText();
  const { appFocused } = usePlatform();
  const { appendUiError } = useUiErrors();
  const serverId = useServers().activeServerId()!;
  const isCurrent = createScopeGuard();
  const unreadReplies = createKeyedStore<number>();
  const recentReplies = createKeyedStore<true>();
  const markings = new WeakMap<LiveChat, Marking>();
  const markingOf = (chat: LiveChat): Marking => {
    const marking = markings.get(chat) ?? { queue: Promise.resolve(), newest: null, isOwed: false, isKnown: false };
    markings.set(chat, marking);
    return marking;
  };

  const channel = new BroadcastChannel('tevu:chat-reads');
  channel.onmessage = ({ data }: MessageEvent<SharedRead>) => {
    const chat = data.serverId === serverId ? find(data.agentId) : undefined;
    if (chat) take(chat, data.read);
  };
  onCleanup(() => channel.close());

  const isReadable = (chat: LiveChat): boolean => untrack(() => appFocused() && [...chat.viewers].some((isRead) => isRead()));

  const set = (chat: LiveChat, read: ConversationReadState): void => {
    const { unreadCount: count, firstUnreadMessageId: messageId } = read;
    chat.change({ read, ...(chat.viewers.size > 0 && count > 0 && messageId && { unreadFrom: { messageId, count } }) });
    unreadReplies.set(chat.agentId, count > 0 ? count : undefined);
  };
  /** The host's count, with what the window knows beyond it. */
  const take = (chat: LiveChat, read: ConversationReadState): void => {
    markingOf(chat).isKnown = true;
    set(chat, readStateForMessages(read, chat.log.newestMessages));
  };

  const mark = async (chat: LiveChat, throughMessageId: string): Promise<void> => {
    const marking = markingOf(chat);
    const { agentId } = chat;
    const before = untrack(() => chat.state.read);
    marking.newest = throughMessageId;
    marking.isOwed = false;
    set(chat, { unreadCount: 0, firstUnreadMessageId: null, throughMessageId });
    const answer = marking.queue.then(() =>
      conversationPort().agent.markConversationRead({ agentId, throughMessageId }, serverId),
    );
    marking.queue = answer.catch(() => {});
    try {
      const read = await answer;
      channel.postMessage({ serverId, agentId, read } satisfies SharedRead);
      if (isCurrent() && marking.newest === throughMessageId) take(chat, read);
    } catch (failure) {
      const isNewest = (): boolean => isCurrent() && marking.newest === throughMessageId;
      if (isNewest()) {
        marking.isOwed = true;
        take(chat, before);
        // Another window may have read on, and a mark whose answer was lost may count.
        conversationPort()
          .agent.readConversationPage({ agentId, anchor: { type: 'latest' }, limit: 1 }, serverId)
          .then(
            ({ readState }) => readState && isNewest() && marking.isOwed && take(chat, readState),
            () => {},
          );
      }
      throw failure;
    }
  };
  const markSeen = (chat: LiveChat): void => {
    const newest = newestReadable(chat.log.newestMessages);
    if (!newest) return;
    mark(chat, newest.id).catch((failure) =>
      appendUiError(agentChat(serverId, chat.agentId), failure, t('chat.errorStatus.readState')),
    );
  };

  return {
    unreadReplies,
    recentReplies,
    take,
    mark,

    /** The person looks at the chat: what is unread in it has been seen. */
    markOwed: (chat: LiveChat): void => {
      const marking = markingOf(chat);
      if (!marking.isOwed || !chat.log.isLoaded || !isReadable(chat)) return;
      marking.isOwed = false;
      if (untrack(() => chat.state.read.unreadCount) > 0) markSeen(chat);
    },
    /** The chat could not be loaded: what news have brought of it is before the person's eyes all the same. */
    markDrawn: (chat: LiveChat): void => {
      const marking = markingOf(chat);
      const newest = newestReadable(chat.log.newestMessages);
      if (!marking.isOwed || !newest || newest.id === marking.newest || !isReadable(chat)) return;
      markSeen(chat);
    },
    owe: (chat: LiveChat): void => {
      markingOf(chat).isOwed = true;
    },

    /** What the person had not seen before stays unread until they say so; what comes before their eyes does not become it. */
    noteMessages: (chat: LiveChat, arrived: readonly ConversationMessage[]): void => {
      const before = untrack(() => chat.state.read);
      const { isKnown, isOwed } = markingOf(chat);
      const isAnswered = arrived.some(isIncomingMessage);
      if (isAnswered && !isReadable(chat)) recentReplies.set(chat.agentId, true);
      if (!isKnown) return;
      if (isAnswered && isReadable(chat) && (before.unreadCount === 0 || isOwed)) markSeen(chat);
      else set(chat, readStateForMessages(before, chat.log.newestMessages, arrived));
    },
  };
};
export type ChatReads = ReturnType<typeof createChatReads>;
