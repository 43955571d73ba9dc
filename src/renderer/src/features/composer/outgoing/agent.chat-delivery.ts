import { MESSAGE_RECEIPTS_CAPABILITY } from '@tevu/contracts/server-capabilities';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { sourceText } from '@tevu/i18n/source-text';
import { tracked } from '../../../analytics/tracked.ts';
import { conversationPort } from '../../../ports.ts';
import { serverSupportsCapability } from '../../servers/server-capabilities.ts';
import type { ChatDelivery } from './chat-delivery.ts';
import type { PendingSend } from './pending-send.ts';

/** Undefined for a host that gives no proof. */
const senderScopeFor = async ({ target, clientMessageId, senderScope }: PendingSend): Promise<string | undefined> => {
  const { id: agentId, serverId } = target;
  const prepared = await conversationPort().agent.checkMessageReceipt({ action: 'prepare', agentId, clientMessageId }, serverId);
  const isSameSend = prepared.agentId === agentId && prepared.clientMessageId === clientMessageId;
  if (isSameSend && prepared.outcome === 'unsupported' && serverId !== LOCAL_SERVER_ID) return senderScope;
  if (!isSameSend || prepared.outcome !== 'ready') throw new Error(sourceText('status.agent.messageSenderUnavailable'));
  if (senderScope !== undefined && senderScope !== prepared.senderScope) {
    throw new Error(sourceText('status.agent.messageSenderChanged'));
  }
  return prepared.senderScope;
};

/** To an agent, in its own chat. */
export default {
  id: 'agent',
  order: 10,
  recognisesRepeats: (server) => serverSupportsCapability(server, MESSAGE_RECEIPTS_CAPABILITY),

  send: async (send, onSenderScope) => {
    const { target, clientMessageId, draft } = send;
    let expectedSenderScope: string | undefined;
    try {
      expectedSenderScope = await senderScopeFor(send);
      if (expectedSenderScope !== undefined && expectedSenderScope !== send.senderScope) await onSenderScope(expectedSenderScope);
    } catch (failure) {
      return { failure, isRejected: true };
    }
    try {
      const sending = conversationPort().agent.sendMessage(
        {
          agentId: target.id,
          text: draft.text,
          clientMessageId,
          ...(draft.attachments.length > 0 && { attachmentDraftIds: draft.attachments.map(({ id }) => id) }),
          ...(draft.replyToMessageId !== null && { replyToMessageId: draft.replyToMessageId }),
          ...(expectedSenderScope !== undefined && { expectedSenderScope }),
        },
        target.serverId,
      );
      const { messageId, deliveries } = await tracked(sending, {
        event: 'message_send',
        properties: {
          channel: 'agent',
          server_kind: target.serverId === LOCAL_SERVER_ID ? 'local' : 'remote',
          attachment_count: draft.attachments.length,
          attachment_kinds: draft.attachments.map(({ kind }) => kind),
          is_reply: draft.replyToMessageId !== null,
        },
        ofAnswer: (answer) => ({ delivery_count: answer.deliveries.length }),
        failureCode: 'send_failed',
      });
      return { messageId: deliveries.find(({ recipientAgentId }) => recipientAgentId === target.id)?.id ?? messageId };
    } catch (failure) {
      return { failure, isRejected: false };
    }
  },

  lookUp: async ({ target, clientMessageId, senderScope, createdAt }) => {
    if (senderScope === undefined) return null;
    const { id: agentId, serverId } = target;
    const answer = await conversationPort().agent.checkMessageReceipt(
      { action: 'lookup', agentId, clientMessageId, senderScope, createdAt },
      serverId,
    );
    const isSameSend = answer.agentId === agentId && answer.clientMessageId === clientMessageId;
    return isSameSend && answer.outcome === 'confirmed' ? answer.messageId : null;
  },
} satisfies ChatDelivery;
