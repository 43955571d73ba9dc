import { randomUUID } from 'node:crypto';
import { open } from 'node:fs/promises';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type {
  AgentTaskResult,
  MessageSender,
  QueuedMessageReceipt,
  QueueSender,
  UiPlace,
  UntrustedQuote,
} from '@tevu/contracts/queue';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { createTevuLogger } from '../core/logger.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import { databasePath } from '../database/open-database.ts';
import { requiredStringColumn } from '../database/rows.ts';
import type { ChatStart, TurnAttendance } from './attended-turns.ts';
import type { DelegationBudget } from './delegation/budget-requests.ts';
import type { DelegationJournal } from './delegation/journal.ts';
import { DelegationAdmissionError, isAdmitted, isHandoff } from './delegation/positions.ts';
import type { MailboxDeliveryGate } from './delivery-gate.ts';
import { takeDrafts } from './drafts.ts';
import type { MailboxHooks } from './hooks.ts';
import type { MailboxState } from './mailbox-state.ts';
import {
  isExecutionWork,
  type MessageDelegation,
  type MessagingOrigin,
  type ProtectedClaudeSend,
  type StoredDelivery,
  type StoredMessage,
} from './records.ts';
import { messagingReturnOf } from './replies.ts';
import type { DeliveryContext, MailViews } from './views.ts';

const logger = createTevuLogger('mailbox');
const { sync } = causeHelpers(StoredStateFailure);

/**
 * A commit survives the end of the application, but not yet a power cut: the database leaves the disk's timing to the
 * system. Whoever sent a message deletes their own copy on the receipt, so its log goes to the disk first.
 */
const flushToDisk = async (userDataPath: string): Promise<void> => {
  try {
    await using log = await open(`${databasePath(userDataPath)}-wal`, 'r+');
    await log.datasync();
  } catch (failure) {
    logger.warn('A message could not be flushed to the disk.', failure);
  }
};

export interface NewMessage {
  readonly sender: QueueSender;
  readonly recipientAgentIds: readonly string[];
  readonly text: string;
  readonly replyToMessageId?: string | null;
  /** A second message with the same key is not stored: its sender gets the receipt of the first. */
  readonly idempotencyKey?: string;
  /** Prepared files that the message takes along. */
  readonly draftIds?: readonly string[];
  readonly voiceRecordingDraftId?: string;
  readonly senderMember?: MessageSender;
  readonly typedInWindow?: boolean;
  readonly desktopSendId?: string;
  readonly setup?: boolean;
  readonly untrustedQuote?: UntrustedQuote;
  readonly uiPlace?: UiPlace;
  /** False when nobody waits for an answer. */
  readonly expectsReply?: boolean;
  /** Where the message runs when it is not for the recipient's own chat. */
  readonly taskId?: string;
  readonly channelId?: string;
  readonly messaging?: MessagingOrigin;
  /** The turn in which an agent sends it; tells where an answer goes back to. */
  readonly sourceTurnId?: string;
  readonly taskResult?: AgentTaskResult;
  readonly delegation?: MessageDelegation;
  readonly delegationApprovalResult?: { readonly requestId: string; readonly rootMessageId: string };
  readonly protectedClaude?: ProtectedClaudeSend;
  /** What the person chose to start with the message; it must have one recipient. */
  readonly chatStart?: ChatStart;
}

export interface Sending {
  /**
   * Stores a message with one delivery for each recipient, together with the caller's transaction when one is open.
   * `atCommit` runs last inside the write and can still refuse it.
   */
  enqueueNow(message: NewMessage, atCommit?: () => void): QueuedMessageReceipt;
  /** The same for a sender who forgets the message once it is answered: not even a power cut loses it then. */
  enqueue(message: NewMessage, atCommit?: () => void): Effect.Effect<QueuedMessageReceipt, StoredStateFailure>;
  /** Null also for a message that is older than `createdSince`. */
  receiptForKey(key: string, createdSince?: string): QueuedMessageReceipt | null;
  deliveryForKey(key: string): DeliveryContext | null;
  /** Forgets the keys of one family whose messages are older than that time, but for protected sends. */
  forgetIdempotencyKeys(prefix: string, createdBefore: string): void;
  /** Fails when the recipients take no messages; answers the check to run again inside the write. */
  prepareDelivery(agentIds: readonly string[]): () => void;
}

interface Collaborators {
  readonly state: MailboxState;
  readonly views: MailViews;
  readonly hooks: MailboxHooks;
  readonly gate: MailboxDeliveryGate;
  readonly attendance: TurnAttendance;
  readonly budget: DelegationBudget;
  readonly journal: DelegationJournal;
}

export const sending = ({ state, views, hooks, gate, attendance, budget, journal }: Collaborators): Sending => {
  const { database } = state;

  const messageIdForKey = (key: string, createdSince = ''): string | null => {
    const row = database.connection.row(
      'SELECT message_id FROM mailbox_idempotency_keys WHERE idempotency_key = ? AND created_at >= ?',
      key,
      createdSince,
    );
    return row && requiredStringColumn(row, 'message_id');
  };

  const assertMayBeSent = ({ recipientAgentIds, draftIds = [], delegation, ...message }: NewMessage): void => {
    if (recipientAgentIds.length === 0 || new Set(recipientAgentIds).size < recipientAgentIds.length) {
      throw new Error('A message needs recipients, each of them once.');
    }
    if (draftIds.length > INPUT_LIMITS.attachments) {
      throw new Error(sourceText('error.attachment.tooMany', { limit: INPUT_LIMITS.attachments }));
    }
    const handsOn = message.taskResult === undefined && message.delegationApprovalResult === undefined;
    if (delegation !== undefined && handsOn && !isAdmitted(state, budget, delegation)) throw new DelegationAdmissionError();
    gate.prepare(recipientAgentIds);
  };

  /** What follows from the place in which an agent sends: where its answer goes back to, and whose chat shows it. */
  const placeOfSender = ({ sender, sourceTurnId }: NewMessage): Partial<StoredMessage> => {
    if (sender.kind !== 'agent' || sourceTurnId === undefined) return {};
    const work = state.mailOfTurn(sender.agentId, sourceTurnId).find(({ message }) => isExecutionWork(message));
    if (work === undefined) return { sourceTurnId };
    const { taskId, messaging } = work.message;
    return { sourceTurnId, sentOutsideChat: true, senderTaskId: taskId, messagingReturn: messaging };
  };

  const messageOf = (input: NewMessage): Omit<StoredMessage, 'attachments' | 'voiceRecording'> => {
    const { sender, recipientAgentIds, text, replyToMessageId = null, typedInWindow, desktopSendId, setup, expectsReply } = input;
    const isPersons = sender.kind === 'user';
    return {
      id: randomUUID(),
      sender,
      text,
      replyToMessageId,
      createdAt: new Date().toISOString(),
      senderMember: input.senderMember,
      typedInWindow: typedInWindow === true ? true : undefined,
      desktopSendId: isPersons && typedInWindow === true ? desktopSendId : undefined,
      setup: setup === true ? true : undefined,
      untrustedQuote: input.untrustedQuote,
      uiPlace: input.uiPlace,
      expectsReply: expectsReply === false ? false : undefined,
      taskId: input.taskId,
      channelId: input.channelId,
      messaging:
        input.messaging ?? (sender.kind === 'agent' ? messagingReturnOf(state, replyToMessageId, recipientAgentIds) : undefined),
      taskResult: input.taskResult,
      delegation: input.delegation,
      delegationApprovalResult: input.delegationApprovalResult,
      ...placeOfSender(input),
    };
  };

  const enqueueNow: Sending['enqueueNow'] = (input, atCommit) => {
    const { idempotencyKey, draftIds = [], voiceRecordingDraftId, recipientAgentIds, chatStart } = input;
    const known = idempotencyKey === undefined ? null : messageIdForKey(idempotencyKey);
    if (known !== null) return views.receiptOf(known);
    assertMayBeSent(input);
    const facts = messageOf(input);
    state.write('message.enqueued', (rows) => {
      const [voiceRecording] = takeDrafts(state, rows, voiceRecordingDraftId === undefined ? [] : [voiceRecordingDraftId]);
      const message: StoredMessage = { ...facts, attachments: takeDrafts(state, rows, draftIds), voiceRecording };
      rows.putMessage(message);
      for (const recipientAgentId of recipientAgentIds) {
        const delivery: StoredDelivery = {
          id: randomUUID(),
          messageId: message.id,
          recipientAgentId,
          status: 'queued',
          turnId: null,
          error: null,
          createdAt: message.createdAt,
          queueOrder: rows.nextQueueOrder(recipientAgentId),
          protectedClaude: input.protectedClaude,
          claudeRoute: hooks.captureClaudeRoute(recipientAgentId),
        };
        rows.putDelivery({ delivery, message });
        if (chatStart !== undefined) {
          const source = { ...chatStart, messageId: message.id, deliveryId: delivery.id };
          database.afterCommit(() => attendance.keepSource(source));
        }
      }
      if (idempotencyKey !== undefined) rows.putKey(idempotencyKey, message);
      if (message.delegation !== undefined && isHandoff(message)) journal.notify(message.delegation.rootMessageId);
      atCommit?.();
    });
    return views.receiptOf(facts.id);
  };

  return {
    enqueueNow,
    enqueue: Effect.fn('MailboxStore.enqueue')(function* (message, atCommit) {
      const receipt = yield* sync(() => enqueueNow(message, atCommit));
      yield* Effect.promise(() => flushToDisk(database.userDataPath));
      return receipt;
    }),

    receiptForKey: (key, createdSince) => {
      const messageId = messageIdForKey(key, createdSince);
      return messageId === null ? null : views.receiptOf(messageId);
    },

    deliveryForKey: (key) => {
      const messageId = messageIdForKey(key);
      return messageId === null ? null : views.context(state.mailOf(messageId)[0] ?? null);
    },

    forgetIdempotencyKeys: (prefix, createdBefore) => {
      database.connection.run(
        `DELETE FROM mailbox_idempotency_keys AS key
         WHERE idempotency_key >= :prefix AND idempotency_key < :prefix || char(1114111) AND created_at < :createdBefore
           AND NOT EXISTS (SELECT 1 FROM projection_deliveries
                           WHERE message_id = key.message_id AND delivery_json ->> '$.protectedClaude' IS NOT NULL)`,
        { prefix, createdBefore },
      );
    },

    prepareDelivery: (agentIds) => gate.prepare(agentIds),
  };
};
