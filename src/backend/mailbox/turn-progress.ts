import type { SteerFallback } from '@tevu/contracts/queue';
import { sourceText } from '@tevu/i18n/source-text';
import type { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import type { TurnAttendance } from './attended-turns.ts';
import type { DelegationJournal } from './delegation/journal.ts';
import type { MailboxHooks } from './hooks.ts';
import type { MailboxRows } from './mailbox-rows.ts';
import type { MailboxState } from './mailbox-state.ts';
import {
  attemptId as attemptOf,
  isExecutionWork,
  isHeldForEdit,
  isStarted,
  type Mail,
  type StoredDelivery,
  type UsageLimitContinuation,
} from './records.ts';

const { sync } = causeHelpers(StoredStateFailure);

export interface FailedAttempt {
  readonly agentId: string;
  readonly threadId: string;
  readonly deliveryId: string;
  readonly failedAttemptId: string;
}

/** How queued mail becomes a turn, ends with it, or comes back. Each step is one write; none of them starts anything. */
export interface TurnProgress {
  /** All or none. Fails when one of them no longer waits. */
  markStarting(deliveryIds: readonly string[]): void;
  /**
   * Right before the input is written to the program: from here on it may have arrived. All or none; fails when one of them
   * is no longer starting, because a person stopped it meanwhile.
   */
  markHandedOver(deliveryIds: readonly string[]): void;
  /** The message goes into a turn that runs already. */
  markSteering(deliveryId: string, turnId: string): void;
  /**
   * The program has the input. Ignored when the delivery ended or went back to the queue meanwhile, unless it went back
   * because nobody knew whether this very turn had got it.
   */
  markRunning(deliveryId: string, turnId: string): void;
  settleDeliveries(deliveryIds: readonly string[], status: 'completed' | 'failed' | 'interrupted', error?: string | null): void;
  /** The start failed and there is no turn: the attempt gets an id, which a retry names. */
  failBeforeTurn(deliveryIds: readonly string[], attemptId: string, error: string): void;

  /** Back to the old place in the queue, when the program certainly never saw the input. */
  returnUnstarted(deliveryIds: readonly string[]): void;
  noteSteerFallback(deliveryId: string, reason: SteerFallback): void;
  /** Back to the old place, after the message did not get into the running turn. */
  restoreUnsteered(deliveryId: string, turnId: string, mayHaveReachedProvider?: boolean): Effect.Effect<void, StoredStateFailure>;
  /** Back to the old place, after the turn was refused; the next one goes on with its work. */
  requeueRefused(deliveryId: string, continuation?: UsageLimitContinuation): Effect.Effect<void, StoredStateFailure>;
  /**
   * The person sends a failed message again, to the end of the queue. False when this attempt was retried already.
   * `verifyThreadMessage` tells whether the chat still shows it as failed.
   */
  retryFailedMessage(
    attempt: FailedAttempt,
    senderId: string | undefined,
    verifyThreadMessage: () => boolean,
    assertWritable?: () => void,
  ): Effect.Effect<boolean, StoredStateFailure>;
}

const BACK_IN_QUEUE = {
  status: 'queued',
  turnId: null,
  error: null,
  steeredAt: undefined,
  handedOver: undefined,
} as const;

interface Collaborators {
  readonly state: MailboxState;
  readonly hooks: MailboxHooks;
  readonly attendance: TurnAttendance;
  readonly journal: DelegationJournal;
}

export const turnProgress = ({ state, hooks, attendance, journal }: Collaborators): TurnProgress => {
  const change = (rows: MailboxRows, { delivery, message }: Mail, changes: Partial<StoredDelivery>): void =>
    rows.putDelivery({ delivery: { ...delivery, ...changes }, message });

  /** Only what has started and not ended: a late step must not bring back what a person cancelled. */
  const startedOf = (deliveryIds: readonly string[]): Mail[] =>
    deliveryIds.flatMap((id) => state.open.get(id) ?? []).filter(({ delivery }) => isStarted(delivery));

  const end = (started: readonly Mail[], eventType: string, changes: Partial<StoredDelivery>): void => {
    if (started.length === 0) return;
    state.write(eventType, (rows) => {
      for (const mail of started) {
        change(rows, mail, changes);
        journal.record(mail, 'ended');
        state.database.afterCommit(() => attendance.forgetSource(mail.message.id));
      }
    });
  };

  const waiting = (deliveryId: string): Mail => {
    const mail = state.open.get(deliveryId);
    if (mail === undefined || mail.delivery.status !== 'queued' || isHeldForEdit(mail.delivery)) {
      throw new Error(sourceText('error.backend.queuedMessageUnavailable'));
    }
    return mail;
  };

  const restoreUnsteered = (deliveryId: string, turnId: string, mayHaveReachedProvider: boolean): void => {
    const restored = state.mail(deliveryId);
    if (restored === null || restored.delivery.turnId !== turnId) return;
    if (restored.delivery.status === 'queued' || restored.delivery.status === 'cancelled') return;
    state.write('delivery.updated', (rows) => {
      if (mayHaveReachedProvider) doubtTurn(rows, restored.delivery, turnId);
      // Should the program show the message after all, it is not started once more.
      change(rows, restored, { ...BACK_IN_QUEUE, ...(mayHaveReachedProvider && { uncertainSteerTurnId: turnId }) });
    });
  };

  /** The turn may hold the message after all, so whatever else it reads is no longer certain to be all of its input. */
  const doubtTurn = (rows: MailboxRows, { id, recipientAgentId }: StoredDelivery, turnId: string): void => {
    const ofTurn = state.mailOfTurn(recipientAgentId, turnId);
    const startingInChat = state.open
      .of(recipientAgentId)
      .filter(({ delivery, message }) => delivery.status === 'starting' && message.taskId === undefined);
    for (const mail of [...ofTurn, ...startingInChat]) attendance.doubtSource(mail, turnId);
    for (const mail of ofTurn) {
      if (mail.delivery.id !== id && mail.delivery.uncertainSteerTurnId === undefined) {
        change(rows, mail, { uncertainSteerTurnId: turnId });
      }
    }
  };

  const retry = (
    { agentId, threadId, deliveryId, failedAttemptId }: FailedAttempt,
    senderId: string | undefined,
    verifyThreadMessage: () => boolean,
  ): boolean => {
    const mail = state.mail(deliveryId);
    const unavailable = () => new Error(sourceText('error.backend.failedMessageRetryUnavailable'));
    if (mail === null || mail.delivery.recipientAgentId !== agentId || !isPlainMessageOf(mail, senderId)) throw unavailable();
    const { delivery, message } = mail;
    if (delivery.retryOf?.threadId === threadId && delivery.retryOf.turnId === failedAttemptId) return false;
    const mayRetry =
      delivery.status === 'failed' &&
      delivery.protectedClaude === undefined &&
      delivery.steeredAt === undefined &&
      attemptOf(delivery) === failedAttemptId &&
      verifyThreadMessage();
    if (!mayRetry) throw unavailable();
    state.write('delivery.retried', (rows) => {
      change(rows, mail, {
        ...BACK_IN_QUEUE,
        queueOrder: rows.nextQueueOrder(agentId),
        claudeRoute: hooks.captureClaudeRoute(agentId),
        retryOf: { threadId, turnId: failedAttemptId },
        mixedTurn: true,
        preTurnFailureId: undefined,
        resumeAfterUsageLimit: undefined,
        steerFallback: undefined,
      });
    });
    attendance.forgetSource(message.id);
    return true;
  };

  return {
    markStarting: (deliveryIds) => {
      const mail = deliveryIds.map(waiting);
      state.write('delivery.starting', (rows) => {
        for (const one of mail) change(rows, one, { status: 'starting', handedOver: undefined });
      });
    },

    markHandedOver: (deliveryIds) => {
      const starting = startedOf(deliveryIds).filter(({ delivery }) => delivery.status === 'starting');
      if (starting.length < deliveryIds.length) throw new Error(sourceText('error.backend.queuedMessageUnavailable'));
      state.write('delivery.handed-over', (rows) => {
        for (const mail of starting) change(rows, mail, { handedOver: true });
      });
    },

    markSteering: (deliveryId, turnId) => {
      const mail = waiting(deliveryId);
      state.write('delivery.steering', (rows) => {
        attendance.join(rows, mail, turnId);
        const steering = { status: 'starting', turnId, steeredAt: new Date().toISOString(), steerFallback: undefined } as const;
        change(rows, state.mail(deliveryId) ?? mail, steering);
      });
    },

    markRunning: (deliveryId, turnId) => {
      const mail = state.open.get(deliveryId);
      const isComing = mail?.delivery.status === 'starting' || mail?.delivery.uncertainSteerTurnId === turnId;
      if (mail === undefined || !isComing || mail.delivery.status === 'running') return;
      state.write('delivery.running', (rows) => {
        attendance.join(rows, mail, turnId);
        change(rows, state.mail(deliveryId) ?? mail, { status: 'running', turnId });
        journal.record(mail, 'started');
      });
    },

    settleDeliveries: (deliveryIds, status, error = null) => end(startedOf(deliveryIds), `delivery.${status}`, { status, error }),

    failBeforeTurn: (deliveryIds, attemptId, error) =>
      end(startedOf(deliveryIds), 'delivery.failed', { status: 'failed', turnId: null, preTurnFailureId: attemptId, error }),

    returnUnstarted: (deliveryIds) => {
      const started = startedOf(deliveryIds);
      if (started.length === 0) return;
      state.write('delivery.updated', (rows) => {
        for (const mail of started) change(rows, mail, BACK_IN_QUEUE);
      });
    },

    noteSteerFallback: (deliveryId, steerFallback) => {
      const mail = state.open.get(deliveryId);
      if (mail?.delivery.status !== 'queued') return;
      state.write('delivery.updated', (rows) => change(rows, mail, { steerFallback }));
    },

    restoreUnsteered: (deliveryId, turnId, mayHaveReachedProvider = true) =>
      sync(() => restoreUnsteered(deliveryId, turnId, mayHaveReachedProvider)),

    requeueRefused: (deliveryId, resumeAfterUsageLimit) =>
      sync(() => {
        const mail = state.mail(deliveryId);
        if (mail === null || mail.delivery.status === 'queued' || mail.delivery.status === 'cancelled') return;
        state.write('delivery.updated', (rows) =>
          change(rows, mail, { ...BACK_IN_QUEUE, ...(resumeAfterUsageLimit && { resumeAfterUsageLimit }) }),
        );
      }),

    retryFailedMessage: (attempt, senderId, verifyThreadMessage, assertWritable) =>
      sync(() => {
        assertWritable?.();
        return retry(attempt, senderId, verifyThreadMessage);
      }),
  };
};

/** Text that the sender typed in a chat window and nothing else: only that can be sent again as it was. */
const isPlainMessageOf = ({ message }: Mail, senderId: string | undefined): boolean =>
  message.sender.kind === 'user' &&
  message.typedInWindow === true &&
  message.senderMember?.id === senderId &&
  !isExecutionWork(message) &&
  message.setup !== true &&
  message.voiceRecording === undefined &&
  message.attachments.length === 0 &&
  message.untrustedQuote === undefined &&
  message.replyToMessageId === null &&
  message.text.trim().length > 0;
