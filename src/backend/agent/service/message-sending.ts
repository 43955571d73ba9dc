import type { FailedMessageRetry } from '@tevu/contracts/message-requests';
import type { DeliveryReceiptInput, DeliveryReceiptResult, QueuedMessageReceipt, SendMessageInput } from '@tevu/contracts/queue';
import { sourceText } from '@tevu/i18n/source-text';
import { Cause, Effect } from 'effect';
import type { Caller } from '../../core/caller.ts';
import { checkUserSendReceipt, userSendKey, userSendScope } from '../attention/send-receipts.ts';
import type { AgentCollaborators } from './collaborators.ts';
import type { FailedTurns } from './failed-turns.ts';
import { type AgentOperationFailed, rewrap, sync } from './failures.ts';

export interface SendOrigin {
  readonly caller: Caller;
  readonly typedInWindow?: boolean;
  /** Runs inside the write; its throw refuses it. */
  readonly assertWritable?: () => void;
}

export interface MessageSending {
  /** The answer comes once the message is on the disk. A repeated client message id gets the receipt of the first send. */
  sendMessage(input: SendMessageInput, origin: SendOrigin): Effect.Effect<QueuedMessageReceipt, AgentOperationFailed>;
  /** Did a message arrive whose receipt was lost? */
  checkMessageReceipt(input: DeliveryReceiptInput, caller: Caller): DeliveryReceiptResult;
  retryFailedMessage(input: FailedMessageRetry, origin: SendOrigin): Effect.Effect<void, AgentOperationFailed>;
  /** Another agent sent a message. It starts a turn, or joins the running one when its recipient takes messages that way. */
  steerAgentMessage(agentId: string, deliveryId: string): void;
}

export const messageSending = (
  { agents: { store }, conversations, events, mailbox, preferences, queue, tasks, turns }: AgentCollaborators,
  failures: FailedTurns,
): MessageSending => {
  const requireVisible = (agentId: string): void => {
    if (store.require(agentId).hiddenAt !== undefined) throw new Error(sourceText('error.backend.recipientHidden'));
  };

  const deliver = (agentId: string, deliveryId: string): Effect.Effect<void, AgentOperationFailed> =>
    Effect.suspend(() => {
      const mode = store.get(agentId)?.busyMessageMode ?? preferences.busyMessageMode.get().mode;
      const turn = mode === 'steer' && mailbox.steersChatTurn(deliveryId) ? turns.controls.steerableTurn(agentId) : null;
      if (turn === null) return sync(() => turns.drain.scheduleDrain(agentId));
      return rewrap(queue.steer({ agentId, deliveryId, expectedTurnId: turn.turnId }, () => {}));
    });

  return {
    steerAgentMessage: (agentId, deliveryId) => {
      const failed = (failure: unknown) => Effect.sync(() => events.emitError('steer_failed', failure, agentId));
      Effect.runFork(Effect.catchCause(deliver(agentId, deliveryId), (cause) => failed(Cause.squash(cause))));
    },

    sendMessage: Effect.fn('AgentService.sendMessage')(function* (input, { caller, typedInWindow, assertWritable }) {
      const { agentId, clientMessageId, attachmentDraftIds, claudeProxyAdmission, expectedSenderScope, ...message } = input;
      const senderId = caller.member?.id ?? null;
      yield* sync(() => {
        assertWritable?.();
        requireVisible(agentId);
        if (message.taskId !== undefined) tasks.requireOpen(agentId, message.taskId);
        if (expectedSenderScope !== undefined && expectedSenderScope !== userSendScope(senderId)) {
          throw new Error(sourceText('status.agent.messageSenderChanged'));
        }
        // Nobody admits sends to an account of Claude yet.
        if (claudeProxyAdmission) throw new Error(sourceText('error.provider.claudeProxyRemoteSendUnsupported'));
      });
      const receipt = yield* rewrap(
        mailbox.enqueue(
          {
            ...message,
            sender: { kind: 'user' },
            recipientAgentIds: [agentId],
            draftIds: attachmentDraftIds,
            senderMember: caller.member ?? undefined,
            typedInWindow,
            desktopSendId: clientMessageId,
            idempotencyKey: clientMessageId && userSendKey(senderId, agentId, clientMessageId),
          },
          assertWritable,
        ),
      );
      yield* sync(() => conversations.sync.emitQueue(agentId));
      const waiting = receipt.deliveries.find(({ status }) => status === 'queued');
      // The message is taken, whatever becomes of its way into the turn.
      if (waiting) yield* Effect.ignore(deliver(agentId, waiting.id));
      return receipt;
    }),

    checkMessageReceipt: (input, { member }) => {
      const { agentId, clientMessageId } = input;
      const identity = { agentId, clientMessageId };
      const senderId = member?.id ?? null;
      if (input.action === 'prepare') return { ...identity, outcome: 'ready', senderScope: userSendScope(senderId) };
      const check = checkUserSendReceipt(mailbox, input, senderId);
      if (check.outcome === 'unknown') return { ...identity, outcome: 'unknown' };
      const { deliveries, messageId } = check.receipt;
      return { ...identity, outcome: 'confirmed', messageId: deliveries[0]?.id ?? messageId };
    },

    retryFailedMessage: Effect.fn('AgentService.retryFailedMessage')(function* (input, { caller, assertWritable }) {
      const { agentId, threadId, deliveryId, failedAttemptId } = input;
      const isShownAsFailed = () =>
        conversations.queries
          .readConversationMessages(agentId, threadId, [deliveryId])
          .some(
            ({ author, delivery, turnId }) => author === 'user' && delivery?.status === 'failed' && turnId === failedAttemptId,
          );
      const admit = yield* sync(() => {
        requireVisible(agentId);
        if (store.require(agentId).threadId !== threadId || turns.drain.isHeld(agentId, 'duplication')) {
          throw new Error(sourceText('error.backend.failedMessageRetryUnavailable'));
        }
        return mailbox.prepareDelivery([agentId]);
      });
      const guard = () => {
        assertWritable?.();
        admit();
      };
      const isNew = yield* rewrap(mailbox.retryFailedMessage(input, caller.member?.id, isShownAsFailed, guard));
      if (!isNew) return;
      yield* sync(() => {
        failures.acknowledgeFailedTurn({ agentId, turnId: failedAttemptId });
        conversations.sync.emitQueue(agentId);
        turns.drain.scheduleDrain(agentId);
      });
    }),
  };
};
