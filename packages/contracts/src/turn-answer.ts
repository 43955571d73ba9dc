import { conversationItemTypeRole } from './conversation-item-types.ts';
import type { ConversationMessage } from './conversation-message.ts';

/** The last answer in words that the turn gave: no thought, question, plan or mark. */
export const latestTurnAnswer = (
  messages: readonly ConversationMessage[],
  turnId: string,
): Pick<ConversationMessage, 'id' | 'text'> | null => {
  const answer = messages.findLast(
    (message) =>
      message.turnId === turnId &&
      message.author === 'assistant' &&
      message.text.trim() !== '' &&
      conversationItemTypeRole(message.itemType).latest,
  );
  return answer === undefined ? null : { id: answer.id, text: answer.text };
};
