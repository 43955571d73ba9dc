/** How one message reaches its host, and how to learn later whether it did. */
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { sourceText } from '@tevu/i18n/source-text';
import { conversationPort } from '../../../ports.ts';
import type { PendingSend } from './pending-send.ts';

export type SendOutcome =
  | { readonly messageId: string }
  /** `isRejected`: it never left this page. Else nobody knows whether it arrived. */
  | { readonly failure: unknown; readonly isRejected: boolean };

/** Undefined for a host that gives no proof. */
const senderScopeFor = async ({ target, clientMessageId, senderScope }: PendingSend): Promise<string | undefined> => {
  const { agentId, serverId } = target;
  const prepared = await conversationPort().agent.checkMessageReceipt({ action: 'prepare', agentId, clientMessageId }, serverId);
  const isSameSend = prepared.agentId === agentId && prepared.clientMessageId === clientMessageId;
  if (isSameSend && prepared.outcome === 'unsupported' && serverId !== LOCAL_SERVER_ID) return senderScope;
  if (!isSameSend || prepared.outcome !== 'ready') throw new Error(sourceText('status.agent.messageSenderUnavailable'));
  if (senderScope !== undefined && senderScope !== prepared.senderScope) {
    throw new Error(sourceText('status.agent.messageSenderChanged'));
  }
  return prepared.senderScope;
};

/** `onSenderScope` keeps the proof before the message leaves: the answer may never come. */
export const sendToHost = async (
  send: PendingSend,
  onSenderScope: (senderScope: string) => Promise<unknown>,
): Promise<SendOutcome> => {
  const { target, clientMessageId, draft } = send;
  let expectedSenderScope: string | undefined;
  try {
    expectedSenderScope = await senderScopeFor(send);
    if (expectedSenderScope !== undefined && expectedSenderScope !== send.senderScope) await onSenderScope(expectedSenderScope);
  } catch (failure) {
    return { failure, isRejected: true };
  }
  try {
    const { messageId, deliveries } = await conversationPort().agent.sendMessage(
      {
        agentId: target.agentId,
        text: draft.text,
        clientMessageId,
        ...(draft.attachments.length > 0 && { attachmentDraftIds: draft.attachments.map(({ id }) => id) }),
        ...(draft.replyToMessageId !== null && { replyToMessageId: draft.replyToMessageId }),
        ...(expectedSenderScope !== undefined && { expectedSenderScope }),
      },
      target.serverId,
    );
    return { messageId: deliveries.find(({ recipientAgentId }) => recipientAgentId === target.agentId)?.id ?? messageId };
  } catch (failure) {
    return { failure, isRejected: false };
  }
};

/** The id of the message when the host has it; null when it does not say so. */
export const lookUpOnHost = async ({ target, clientMessageId, senderScope, createdAt }: PendingSend): Promise<string | null> => {
  if (senderScope === undefined) return null;
  const { agentId, serverId } = target;
  const answer = await conversationPort().agent.checkMessageReceipt(
    { action: 'lookup', agentId, clientMessageId, senderScope, createdAt },
    serverId,
  );
  const isSameSend = answer.agentId === agentId && answer.clientMessageId === clientMessageId;
  return isSameSend && answer.outcome === 'confirmed' ? answer.messageId : null;
};
