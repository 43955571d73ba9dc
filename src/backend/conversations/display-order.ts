import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { compareTexts, orderKeys } from '../database/message-order.ts';

/** Its part in a turn: 0 for what a person or another agent said, 1 for thoughts, 3 for answers, 2 for the rest. */
export const turnMessageRank = ({ author, itemType, exchange }: ConversationMessage): 0 | 1 | 2 | 3 => {
  if (author === 'user' || exchange?.direction === 'incoming') return 0;
  if (author !== 'assistant') return 2;
  if (itemType === 'commentary' || itemType === 'plan') return 1;
  return exchange?.direction === 'outgoing' ? 2 : 3;
};

/** Puts a chat's messages, in place, into the order in which people see them; the stored rows have the same one. */
export const sortConversationMessages = (messages: ConversationMessage[]): ConversationMessage[] => {
  const inputs = new Map(
    messages.map((message, ordinal) => [
      message.id,
      { id: message.id, turnId: message.turnId || null, createdAt: message.createdAt, ordinal, rank: turnMessageRank(message) },
    ]),
  );
  const keys = orderKeys([...inputs.values()]);
  return messages.sort((one, other) => {
    const key = keys.get(one.id);
    const otherKey = keys.get(other.id);
    if (key === undefined || otherKey === undefined) return 0;
    return (
      compareTexts(key.groupStart, otherKey.groupStart) ||
      key.groupFirst - otherKey.groupFirst ||
      key.turnRank - otherKey.turnRank ||
      compareTexts(one.createdAt, other.createdAt) ||
      (inputs.get(one.id)?.ordinal ?? 0) - (inputs.get(other.id)?.ordinal ?? 0)
    );
  });
};

/** Whether text added to the message would move what people read of another turn below it. */
export const otherTurnSortsAfter = (messages: readonly ConversationMessage[], message: ConversationMessage): boolean => {
  const isOther = ({ turnId }: ConversationMessage) => turnId !== undefined && turnId !== '' && turnId !== message.turnId;
  if (!message.turnId || !messages.includes(message) || !messages.some(isOther)) return false;
  const sorted = sortConversationMessages([...messages]);
  return sorted.slice(sorted.indexOf(message) + 1).some(isOther);
};
