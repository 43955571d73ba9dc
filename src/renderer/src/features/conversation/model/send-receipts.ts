/** Whether a message reached its host, and who sent it, when the answer to the send was lost. */
import type { DeliveryReceiptInput, DeliveryReceiptResult, SenderScope } from '@tevu/contracts/queue';
import { sourceText } from '@tevu/i18n/source-text';

export type ReceiptCheck = (input: DeliveryReceiptInput, serverId: string) => Promise<DeliveryReceiptResult>;

interface Send {
  readonly agentId: string;
  readonly clientMessageId: string;
}
const isAnswerTo = (answer: DeliveryReceiptResult, { agentId, clientMessageId }: Send): boolean =>
  answer.agentId === agentId && answer.clientMessageId === clientMessageId;

/**
 * The proof of who sends, from the host's answer to "prepare". Undefined for a joined server that gives none. Throws when the
 * message must not leave: nobody proves the sender, or it is another one than at the first try.
 */
export const preparedSenderScope = (
  prepared: DeliveryReceiptResult,
  send: Send & { readonly serverId: string; readonly expected?: SenderScope | undefined },
): SenderScope | undefined => {
  const isAnswer = isAnswerTo(prepared, send);
  if (send.serverId !== 'local' && isAnswer && prepared.outcome === 'unsupported') return send.expected;
  if (!isAnswer || prepared.outcome !== 'ready') throw new Error(sourceText('status.agent.messageSenderUnavailable'));
  if (send.expected !== undefined && send.expected !== prepared.senderScope) {
    throw new Error(sourceText('status.agent.messageSenderChanged'));
  }
  return prepared.senderScope;
};

/** Asks once whether the host has a message. Anything but "confirmed" leaves it open. */
export const lookupPendingReceipt = async (
  check: ReceiptCheck,
  { agentId, serverId }: { readonly agentId: string; readonly serverId: string },
  pending: { readonly clientMessageId: string; readonly createdAt: string; readonly senderScope?: SenderScope },
): Promise<DeliveryReceiptResult> => {
  const { clientMessageId, createdAt } = pending;
  const send = { agentId, clientMessageId };
  let { senderScope } = pending;
  if (senderScope === undefined) {
    const prepared = await check({ action: 'prepare', ...send }, serverId);
    if (prepared.outcome === 'ready' && isAnswerTo(prepared, send)) senderScope = prepared.senderScope;
  }
  if (senderScope === undefined) return { outcome: 'unsupported', ...send };
  return await check({ action: 'lookup', ...send, senderScope, createdAt }, serverId);
};
