/** Answers a window or a member that lost the answer to a send: did the message arrive? Asking changes nothing. */
import { createHash } from 'node:crypto';
import type { DeliveryReceiptInput, QueuedMessageReceipt } from '@tevu/contracts/queue';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';

const HOUR_MS = 3_600_000;
const OLDEST_CHECK_MS = 12 * HOUR_MS;
const OLDEST_MESSAGE_MS = 24 * HOUR_MS;

/** One message of one sender to one agent. Without a sender: the person at this computer. */
export const userSendKey = (senderId: string | null, agentId: string, clientMessageId: string): string =>
  `user-send:${JSON.stringify([senderId, agentId, clientMessageId])}`;

/** Names a sender towards its own pages, which learn nothing else from it. */
export const userSendScope = (senderId: string | null): string =>
  createHash('sha256')
    .update(`send-scope:${JSON.stringify(senderId)}`)
    .digest('hex');

export type SendReceiptCheck =
  | { readonly outcome: 'confirmed'; readonly receipt: QueuedMessageReceipt }
  | { readonly outcome: 'unknown'; readonly reason: 'scope' | 'expired' | 'missing' };

export const checkUserSendReceipt = (
  mailbox: Pick<MailboxStore, 'receiptForKey'>,
  { agentId, clientMessageId, senderScope, createdAt }: Omit<DeliveryReceiptInput & { action: 'lookup' }, 'action'>,
  senderId: string | null,
  now: number = Date.now(),
): SendReceiptCheck => {
  if (senderScope !== userSendScope(senderId)) return { outcome: 'unknown', reason: 'scope' };
  const age = now - Date.parse(createdAt);
  if (!(age >= 0 && age < OLDEST_CHECK_MS)) return { outcome: 'unknown', reason: 'expired' };
  const since = new Date(now - OLDEST_MESSAGE_MS).toISOString();
  const receipt = mailbox.receiptForKey(userSendKey(senderId, agentId, clientMessageId), since);
  return receipt === null ? { outcome: 'unknown', reason: 'missing' } : { outcome: 'confirmed', receipt };
};
