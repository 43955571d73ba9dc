import { cutText } from '@tevu/contracts/clip-text';
import { AGENT_SETUP_ITEM_TYPE } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { AgentExchangeSummary } from '@tevu/contracts/prompts';
import { requiredStringColumn } from '../database/rows.ts';
import type { MailboxState } from './mailbox-state.ts';
import { attemptId, isExecutionWork, type Mail, type StoredMessage, senderAgentId } from './records.ts';
import { attachmentSummaryOf, type MailViews } from './views.ts';

const ENDED_ROWS = 100;

/** The mailbox as the chats show it. */
export interface ChatRows {
  /**
   * The rows that the mailbox gives to the agent's own chat, oldest first: everything unfinished and the newest 100 others,
   * no older than `fromCreatedAt`. A message bears the id of its delivery where it arrived, and its own where it was sent.
   */
  conversationMessages(agentId: string, options?: { readonly fromCreatedAt?: string }): ConversationMessage[];
  /** What was sent to an agent, as the chat shows it in which the agent reads it. */
  conversationMessage(deliveryId: string): ConversationMessage | null;
  /** The other agents that ever wrote to this one: their chats show how its queue moves. */
  senderAgentIdsForRecipient(agentId: string): string[];
}

type Exchange = Pick<AgentExchangeSummary, 'recipientAgentIds' | 'deliveries'>;

export const chatRows = (state: MailboxState, views: MailViews): ChatRows => {
  const receivedBy = (agentId: string, from: string): Mail[] => {
    const open = state.open
      .of(agentId)
      .filter(({ delivery, message }) => !isExecutionWork(message) && delivery.createdAt >= from);
    const ended = state.mails(
      `WHERE delivery.recipient_agent_id = ? AND delivery.in_chat = 1 AND delivery.created_at >= ?
         AND delivery.status NOT IN ('queued', 'starting', 'running')
       ORDER BY delivery.created_at DESC, delivery.rowid DESC LIMIT ?`,
      agentId,
      from,
      ENDED_ROWS,
    );
    // What became of a handoff stands on its card already; the message about it is for the agent's model.
    return [...ended.reverse(), ...open].filter(({ message }) => message.delegationApprovalResult === undefined);
  };

  const sentBy = (agentId: string, from: string): StoredMessage[] => {
    const isUnfinished = ({ id }: StoredMessage) => state.open.ofMessage(id).length > 0;
    const unfinished = new Map(
      Array.from(state.open.all(), ({ message }) => message)
        .filter((message) => senderAgentId(message) === agentId && isShownToSender(message) && message.createdAt >= from)
        .map((message) => [message.id, message]),
    );
    const newest = state.messages(
      `WHERE sender_agent_id = ? AND created_at >= ? AND channel_id IS NULL AND result_task_id IS NULL
         AND sent_outside_chat IS NULL
       ORDER BY created_at DESC, rowid DESC LIMIT ?`,
      agentId,
      from,
      ENDED_ROWS,
    );
    return [...newest.filter((message) => !isUnfinished(message)).reverse(), ...unfinished.values()];
  };

  /** What became of the messages, for all recipients. */
  const exchangesOf = (messages: readonly StoredMessage[]): Map<string, Exchange> => {
    const exchanges = new Map<string, Exchange>();
    const mail = state.mails(
      'WHERE delivery.message_id IN (SELECT value FROM json_each(?)) ORDER BY delivery.rowid',
      JSON.stringify(messages.map(({ id }) => id)),
    );
    for (const { id, messageId, recipientAgentId, status, position, error } of views.queueRows(mail)) {
      const exchange = exchanges.get(messageId) ?? { recipientAgentIds: [], deliveries: [] };
      exchange.recipientAgentIds.push(recipientAgentId);
      exchange.deliveries.push({
        id,
        recipientAgentId,
        status,
        position,
        error: error && cutText(error, INPUT_LIMITS.messageText),
      });
      exchanges.set(messageId, exchange);
    }
    return exchanges;
  };

  return {
    conversationMessages: (agentId, { fromCreatedAt = '' } = {}) => {
      const received = receivedBy(agentId, fromCreatedAt);
      const sent = sentBy(agentId, fromCreatedAt);
      const betweenAgents = [...received.map(({ message }) => message), ...sent].filter((one) => one.sender.kind === 'agent');
      const exchanges = exchangesOf(betweenAgents);
      const rows = [
        ...received.map((mail) => receivedRow(mail, exchanges.get(mail.message.id), views)),
        ...sent.flatMap((message) => sentRow(message, agentId, exchanges.get(message.id)) ?? []),
      ];
      return rows.sort((one, other) => one.createdAt.localeCompare(other.createdAt));
    },

    conversationMessage: (deliveryId) => {
      const mail = state.mail(deliveryId);
      return mail && receivedRow(mail, exchangesOf([mail.message]).get(mail.message.id), views);
    },

    senderAgentIdsForRecipient: (agentId) =>
      state.database.connection
        .rows(
          // Steps from sender to sender, however many messages each of them sent.
          `WITH RECURSIVE sender (id) AS (
             SELECT min(sender_agent_id) FROM projection_deliveries
             WHERE recipient_agent_id = :agentId AND sender_agent_id IS NOT NULL
             UNION ALL
             SELECT (SELECT min(sender_agent_id) FROM projection_deliveries
                     WHERE recipient_agent_id = :agentId AND sender_agent_id > sender.id)
             FROM sender WHERE sender.id IS NOT NULL)
           SELECT id FROM sender WHERE id IS NOT NULL AND id <> :agentId`,
          { agentId },
        )
        .map((row) => requiredStringColumn(row, 'id')),
  };
};

const isShownToSender = ({ channelId, taskResult, sentOutsideChat }: StoredMessage): boolean =>
  channelId === undefined && taskResult === undefined && sentOutsideChat !== true;

const receivedRow = ({ delivery, message }: Mail, exchange: Exchange | undefined, views: MailViews): ConversationMessage => {
  const { sender, senderMember, untrustedQuote, taskResult, desktopSendId, voiceRecording } = message;
  const turnId = attemptId(delivery);
  const row: ConversationMessage = {
    id: delivery.id,
    author: sender.kind === 'agent' ? 'agent' : 'user',
    source: sender.kind,
    text: message.text,
    createdAt: message.createdAt,
    status: delivery.status === 'failed' ? 'failed' : 'completed',
    replyToMessageId: message.replyToMessageId,
    attachments: message.attachments.map(attachmentSummaryOf),
    delivery: views.conversationDelivery({ delivery, message }),
    ...(turnId !== null && { turnId }),
    ...(senderMember && { senderMember }),
    ...(message.setup === true && { itemType: AGENT_SETUP_ITEM_TYPE }),
    ...(taskResult && { taskResult }),
  };
  if (sender.kind === 'agent') {
    const fromOther = sender.agentId !== delivery.recipientAgentId;
    return {
      ...row,
      itemType: 'agent-exchange',
      senderAgentId: sender.agentId,
      ...(fromOther && exchange && { exchange: exchangeOf(message, 'incoming', sender.agentId, exchange) }),
    };
  }
  return {
    ...row,
    ...(sender.kind === 'routine' && {
      routine: {
        routineId: sender.routineId,
        runId: sender.runId,
        name: sender.routineName,
        scheduledFor: sender.scheduledFor,
      },
    }),
    ...(untrustedQuote && { untrustedQuote }),
    ...(desktopSendId !== undefined && { desktopSendId }),
    ...(voiceRecording && { voiceRecording: attachmentSummaryOf(voiceRecording) }),
  };
};

/** Nothing for a message that the agent sent only to itself. */
const sentRow = (message: StoredMessage, agentId: string, exchange: Exchange | undefined): ConversationMessage | null =>
  exchange === undefined || exchange.recipientAgentIds.every((id) => id === agentId)
    ? null
    : {
        id: message.id,
        author: 'agent',
        source: 'agent',
        itemType: 'agent-exchange',
        senderAgentId: agentId,
        text: message.text,
        createdAt: message.createdAt,
        status: 'completed',
        replyToMessageId: message.replyToMessageId,
        attachments: message.attachments.map(attachmentSummaryOf),
        exchange: exchangeOf(message, 'outgoing', agentId, exchange),
        ...(message.sourceTurnId !== undefined && { turnId: message.sourceTurnId }),
      };

const exchangeOf = (
  { id, replyToMessageId, expectsReply }: StoredMessage,
  direction: AgentExchangeSummary['direction'],
  agentId: string,
  exchange: Exchange,
): AgentExchangeSummary => ({
  direction,
  messageId: id,
  senderAgentId: agentId,
  replyToMessageId,
  ...exchange,
  ...(expectsReply === false && { expectsReply }),
});
