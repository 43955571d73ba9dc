import type { TurnOrigin } from '@tevu/contracts/agent-events';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import { latestTurnAnswer } from '@tevu/contracts/turn-answer';
import type { ConversationTurnTrace } from '@tevu/contracts/turn-records';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { DeliveryContext } from '../../mailbox/views.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import type { RoutineScheduler } from '../../neighbours/routines.ts';
import type { UsageLimitGate } from '../../neighbours/usage-limits.ts';
import type { ProviderTurnStatus } from '../../providers/clients/contract.ts';
import { markIncompleteImage } from '../images/incomplete-image.ts';
import type { TurnHooks } from './collaborators.ts';
import { traceMessage } from './turn-trace.ts';

const logger = createTevuLogger('turns');

/** A report can come shortly before the turn that it belongs to. */
const TURN_USAGE_MARGIN_MS = 60_000;
const WORK_STEPS_LIMIT = 6000;

/** All that is known of a turn at its end. After a restart that is little. */
export interface EndedTurn {
  readonly agentId: string;
  readonly threadId: string;
  readonly turnId: string;
  readonly origin?: TurnOrigin;
  readonly deliveryIds?: ReadonlySet<string>;
  readonly model?: string;
  readonly trace?: ConversationTurnTrace | null;
  readonly error?: string | null;
  readonly hasNoUpdate?: boolean;
  /** The program was asked to end it. */
  readonly isStopped?: boolean;
}

export interface TurnEndPorts {
  readonly database: DatabaseCore;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly routines: RoutineScheduler;
  readonly tasks: AgentTaskTurns;
  readonly usageLimits: UsageLimitGate;
  readonly hooks: TurnHooks;
  readonly scheduleDrain: (agentId: string) => void;
}

interface AutomaticAnswer {
  readonly agentId: string;
  readonly deliveryIds: readonly string[];
}

/** Ends a turn: its chat, its messages and what others wait for change together, once. */
export class TurnEnd {
  readonly #ports: TurnEndPorts;

  constructor(ports: TurnEndPorts) {
    this.#ports = ports;
  }

  /** Throws when nothing could be stored; then nothing has changed, and it can be called again. */
  settle(ended: EndedTurn, reported: ProviderTurnStatus): void {
    const isSilent = reported === 'completed' && this.#isSilent(ended);
    const turn = isSilent ? { ...ended, error: ended.error ?? sourceText('error.agent.noAnswer') } : ended;
    const status = isSilent ? 'failed' : reported;
    const { mailbox, conversations, hooks, scheduleDrain } = this.#ports;
    const { agentId, threadId, turnId } = turn;
    const deliveries = this.#deliveriesOf(turn);
    if (status === 'failed' && this.#isTakenBack(turn)) {
      this.#requeue(turn, deliveries);
      return;
    }

    const error = status === 'failed' ? (turn.error ?? sourceText('error.agent.turnFailed')) : null;
    const isQuiet = this.#isQuiet(turn, deliveries);
    const answers = conversations.runtime.change(
      { agentId, threadId },
      { type: 'turn.completed', detail: { turnId, status } },
      (snapshot) => {
        if (snapshot.activeTurnId === turnId) snapshot.activeTurnId = null;
        this.#endMessages(snapshot, turn, status, isQuiet);
        this.#keepTrace(snapshot.messages, turn);
        mailbox.settleDeliveries(
          deliveries.map(({ delivery }) => delivery.id),
          status,
          error,
        );
        for (const { delivery } of deliveries) conversations.sync.syncDeliveryMessage(snapshot, delivery.id);
        const answer = status === 'completed' ? latestTurnAnswer(snapshot.messages, turnId) : null;
        return answer === null ? [] : deliveries.flatMap((context) => this.#answer(turn, context, answer.text));
      },
    );
    this.#tell(turn, deliveries, status, isQuiet);
    if (turn.error) this.#showError(turn, turn.error);
    for (const answer of answers) {
      this.#showQueue(answer.agentId);
      for (const deliveryId of answer.deliveryIds) hooks.steerAgentMessage(answer.agentId, deliveryId);
      scheduleDrain(answer.agentId);
    }
    scheduleDrain(agentId);
  }

  /** A person wrote, and nothing came of it: no word, no step, no card. Without a trace nobody knows. */
  #isSilent(turn: EndedTurn): boolean {
    const { agentId, threadId, turnId, trace, hasNoUpdate } = turn;
    if (trace === undefined || hasNoUpdate || trace?.steps.some(({ kind }) => kind === 'tool')) return false;
    const { messages } = this.#ports.conversations.runtime.ensureSnapshot(agentId, threadId);
    const hasSaid = messages.some(
      (message) =>
        message.turnId === turnId &&
        message.author !== 'user' &&
        message.itemType !== 'commentary' &&
        (message.text.trim() !== '' || message.imageGeneration !== undefined || Boolean(message.attachments?.length)),
    );
    return !hasSaid && this.#deliveriesOf(turn).some(({ delivery }) => delivery.sender.kind === 'user');
  }

  #deliveriesOf({ agentId, turnId, deliveryIds = new Set() }: EndedTurn): DeliveryContext[] {
    const { mailbox } = this.#ports;
    const known = mailbox.findDeliveriesByTurn(agentId, turnId);
    const ids = new Set(known.map(({ delivery }) => delivery.id));
    // A message can have gone into another turn since: a person took it back from this one.
    const unmarked = [...deliveryIds]
      .filter((id) => !ids.has(id))
      .flatMap((id) => mailbox.getDelivery(id) ?? [])
      .filter(({ delivery }) => delivery.status === 'starting' && delivery.turnId === null);
    return [...known, ...unmarked];
  }

  #endMessages({ messages }: ConversationSnapshot, { turnId }: EndedTurn, status: ProviderTurnStatus, isQuiet: boolean): void {
    for (const message of messages) {
      if (message.turnId !== turnId || message.author !== 'assistant') continue;
      if (message.status === 'streaming') {
        message.status = status;
        markIncompleteImage(message, status);
      }
      if (isQuiet && message.text !== '' && message.itemType !== 'commentary') message.itemType = 'routine_quiet_answer';
    }
  }

  #keepTrace(messages: readonly ConversationMessage[], { agentId, turnId, trace, model }: EndedTurn): void {
    const holder = trace ? traceMessage(messages, turnId) : null;
    if (!trace || holder === null) return;
    const since = new Date(Date.parse(trace.startedAt) - TURN_USAGE_MARGIN_MS).toISOString();
    const totals = attempt('The usage of a turn could not be read for its trace.', () =>
      this.#ports.conversations.usage.readTurnTotals(agentId, turnId, since),
    );
    holder.trace = { ...trace, ...totals, ...(model !== undefined && { model }) };
  }

  /** Only runs of routines that may end quietly, one of which had nothing to tell. */
  #isQuiet({ hasNoUpdate, error }: EndedTurn, deliveries: readonly DeliveryContext[]): boolean {
    return (
      hasNoUpdate === true &&
      !error &&
      deliveries.length > 0 &&
      deliveries.every(({ delivery }) => this.#ports.routines.mayEndQuietly(delivery.id))
    );
  }

  /** An agent that was asked something and did not reply by itself has answered with what it said last. */
  #answer({ agentId, turnId }: EndedTurn, { delivery: request }: DeliveryContext, text: string): AutomaticAnswer[] {
    const { mailbox, database } = this.#ports;
    const { messageId, sender } = request;
    if (sender.kind !== 'agent') return [];
    const origin = mailbox.chainOriginAgentId(messageId);
    const isWaitedFor =
      origin !== null &&
      origin !== agentId &&
      mailbox.expectsReply(messageId) &&
      !mailbox.hasReplyFrom(messageId, agentId) &&
      !mailbox.hasAgentMessageFromTurnTo(agentId, turnId, sender.agentId);
    if (!isWaitedFor) return [];
    // The asking agent may be on its way out: that must not keep the turn from ending.
    const receipt = attempt('The answer to another agent could not be sent.', () =>
      database.transaction(() =>
        mailbox.enqueueNow({
          sender: { kind: 'agent', agentId },
          recipientAgentIds: [sender.agentId],
          text,
          replyToMessageId: messageId,
          taskId: this.#openTask(mailbox.answerTaskId(agentId, messageId, [sender.agentId])),
          sourceTurnId: turnId,
          expectsReply: false,
          idempotencyKey: `auto-result:${turnId}:${messageId}`,
        }),
      ),
    );
    return receipt === null ? [] : [{ agentId: sender.agentId, deliveryIds: receipt.deliveries.map(({ id }) => id) }];
  }

  #openTask(taskId: string | null): string | undefined {
    return taskId !== null && this.#ports.tasks.threadId(taskId) !== null ? taskId : undefined;
  }

  #tell(turn: EndedTurn, deliveries: readonly DeliveryContext[], status: ProviderTurnStatus, isQuiet: boolean): void {
    const { agentId, threadId, turnId, origin = deliveries[0]?.delivery.sender.kind ?? 'unknown' } = turn;
    this.#showQueue(agentId);
    this.#ports.hooks.emit({
      type: 'turn-completed',
      agentId,
      threadId,
      turnId,
      status,
      origin,
      ...(isQuiet && { quiet: true as const }),
    });
  }

  #showQueue(agentId: string): void {
    const { conversations, hooks } = this.#ports;
    try {
      conversations.sync.emitQueue(agentId);
    } catch (failure) {
      hooks.emitError('delivery_reconciliation_pending', failure, agentId);
      conversations.sync.retryDeliveryReconciliation(agentId);
    }
  }

  #showError({ agentId, threadId }: EndedTurn, message: string): void {
    const { hooks, tasks } = this.#ports;
    const taskId = tasks.taskForThread(threadId);
    if (taskId === null) hooks.emitError('agent_error', new Error(message), agentId);
    else tasks.taskFailed(taskId, message);
  }

  // Turns that a provider refused for now.

  #isTakenBack({ agentId, model, error }: EndedTurn): boolean {
    return Boolean(error && model !== undefined && this.#ports.usageLimits.takesRefusedTurn({ agentId, model, message: error }));
  }

  /** The messages wait again, with what the turn has done already. */
  #requeue(turn: EndedTurn, deliveries: readonly DeliveryContext[]): void {
    const { mailbox, conversations } = this.#ports;
    const { agentId, threadId, turnId, trace } = turn;
    for (const { delivery, resumeAfterUsageLimit: earlier } of deliveries) {
      const workSteps = [earlier?.workSteps, workStepsOf(trace)].filter(Boolean).join('\n\n').slice(-WORK_STEPS_LIMIT);
      const previousTurnIds = [...new Set([...(earlier?.previousTurnIds ?? []), ...(earlier ? [earlier.turnId] : [])])];
      Effect.runSync(mailbox.requeueRefused(delivery.id, { turnId, workSteps, previousTurnIds }));
    }
    const event = { type: 'turn.completed', detail: { turnId, status: 'interrupted' } };
    conversations.runtime.change({ agentId, threadId }, event, (snapshot) => {
      this.#endMessages(snapshot, turn, 'interrupted', false);
      if (snapshot.activeTurnId === turnId) snapshot.activeTurnId = null;
      for (const { delivery } of deliveries) conversations.sync.syncDeliveryMessage(snapshot, delivery.id);
    });
    this.#tell(turn, deliveries, 'interrupted', false);
    this.#ports.scheduleDrain(agentId);
  }
}

const workStepsOf = (trace: ConversationTurnTrace | null | undefined): string =>
  (trace?.steps ?? [])
    .flatMap(({ kind, command, toolName, target, text }) =>
      kind === 'tool' ? (command ? `$ ${command}` : [toolName, target ?? text].filter(Boolean).join(' ')) : [],
    )
    .join('\n');

/** For what may fail without keeping a turn from its end. */
const attempt = <Result>(complaint: string, work: () => Result): Result | null => {
  try {
    return work();
  } catch (failure) {
    logger.warn(complaint, failure);
    return null;
  }
};
