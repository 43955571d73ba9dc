import type { MailboxState } from './mailbox-state.ts';
import { type MessagingOrigin, type StoredMessage, senderAgentId } from './records.ts';

/** Who asked whom, and where an answer belongs. */
export interface Replies {
  expectsReply(messageId: string): boolean;
  hasReplyFrom(messageId: string, agentId: string): boolean;
  /** The agents that got the request and ended without an answer. */
  unansweredRecipients(requestId: string): string[];
  /** The agent that began the chain of replies which ends in this message. */
  chainOriginAgentId(messageId: string): string | null;
  /** Whether the message that is replied to came from the one recipient; "answer": it asked for a reply. */
  replyKind(senderId: string, replyToMessageId: string | null, recipientIds: readonly string[]): 'answer' | 'reply' | null;
  /** The side task of the asking agent that an answer goes back to. */
  answerTaskId(senderId: string, replyToMessageId: string | null, recipientIds: readonly string[]): string | null;
  /** Whether the agent wrote to the other one during that turn. */
  hasAgentMessageFromTurnTo(agentId: string, turnId: string, recipientId: string): boolean;
}

/** The request that an agent's answer to a single recipient goes back to, when it was that recipient who asked. */
const askedBy = (state: MailboxState, replyToMessageId: string | null, recipientIds: readonly string[]): StoredMessage | null => {
  if (replyToMessageId === null || recipientIds.length !== 1) return null;
  const request = state.message(replyToMessageId);
  return request !== null && senderAgentId(request) === recipientIds[0] ? request : null;
};

/** The chat platform conversation in which an answer runs: the one that the request came from. */
export const messagingReturnOf = (
  state: MailboxState,
  replyToMessageId: string | null,
  recipientIds: readonly string[],
): MessagingOrigin | undefined => askedBy(state, replyToMessageId, recipientIds)?.messagingReturn;

export const replies = (state: MailboxState): Replies => {
  const answersTo = (messageId: string): StoredMessage[] => state.messages('WHERE reply_to_message_id = ?', messageId);
  const wasSentTo = ({ id }: StoredMessage, agentId: string): boolean =>
    state.mailOf(id).some(({ delivery }) => delivery.recipientAgentId === agentId);

  return {
    expectsReply: (messageId) => {
      const message = state.message(messageId);
      return message !== null && message.expectsReply !== false;
    },

    hasReplyFrom: (messageId, agentId) => answersTo(messageId).some((answer) => senderAgentId(answer) === agentId),

    unansweredRecipients: (requestId) => {
      const answered = new Set(answersTo(requestId).map(senderAgentId));
      return state
        .mailOf(requestId)
        .filter(({ delivery }) => ['failed', 'interrupted', 'cancelled'].includes(delivery.status))
        .map(({ delivery }) => delivery.recipientAgentId)
        .filter((agentId) => !answered.has(agentId));
    },

    chainOriginAgentId: (messageId) => {
      const visited = new Set<string>();
      let message = state.message(messageId);
      while (message !== null && !visited.has(message.id)) {
        visited.add(message.id);
        const earlier = message.replyToMessageId === null ? null : state.message(message.replyToMessageId);
        if (earlier === null) return senderAgentId(message);
        message = earlier;
      }
      return null;
    },

    replyKind: (senderId, replyToMessageId, recipientIds) => {
      const request = askedBy(state, replyToMessageId, recipientIds);
      if (request === null || !wasSentTo(request, senderId)) return null;
      return request.expectsReply === false ? 'reply' : 'answer';
    },

    answerTaskId: (senderId, replyToMessageId, recipientIds) => {
      const request = askedBy(state, replyToMessageId, recipientIds);
      return request?.senderTaskId !== undefined && wasSentTo(request, senderId) ? request.senderTaskId : null;
    },

    hasAgentMessageFromTurnTo: (agentId, turnId, recipientId) =>
      state
        .messages('WHERE source_turn_id = ? AND sender_agent_id = ?', turnId, agentId)
        .some(({ id }) => state.mailOf(id).some(({ delivery }) => delivery.recipientAgentId === recipientId)),
  };
};
