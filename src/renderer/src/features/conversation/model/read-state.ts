/** What is unread in a chat. The host counts what it has stored; the window may know newer messages already. */
import { conversationItemTypeRole } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationReadState } from '@tevu/contracts/conversation-snapshot';
import { isTranscriptMessage } from './message-projection.ts';

export const NOTHING_UNREAD: ConversationReadState = { unreadCount: 0, firstUnreadMessageId: null, throughMessageId: null };

/** Counts as unread until somebody has seen it: the host's rule. */
export const isIncomingMessage = ({ author, itemType }: ConversationMessage): boolean =>
  author !== 'user' && conversationItemTypeRole(itemType).unread;

/** What a chat is marked read through. A message that waits stands below answers that are still to come. */
export const newestReadable = (messages: readonly ConversationMessage[]): ConversationMessage | undefined =>
  messages.findLast(isTranscriptMessage);

/**
 * The state counted anew over a chat's newest messages. Where the last read one is not among them, the known count holds, and
 * only grows: by those of `arrived`, and to what can be seen.
 */
export const readStateForMessages = (
  state: ConversationReadState,
  messages: readonly ConversationMessage[],
  arrived: readonly ConversationMessage[] = [],
): ConversationReadState => {
  const lastRead = messages.findLastIndex(({ id }) => id === state.throughMessageId);
  const unread = messages.slice(lastRead + 1).filter(isIncomingMessage);
  const [firstUnread] = unread;
  if (lastRead !== -1) return { ...state, unreadCount: unread.length, firstUnreadMessageId: firstUnread?.id ?? null };
  const unreadCount = Math.max(state.unreadCount + arrived.filter(isIncomingMessage).length, unread.length);
  return { ...state, unreadCount, firstUnreadMessageId: state.firstUnreadMessageId ?? firstUnread?.id ?? null };
};
