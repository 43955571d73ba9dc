import { randomUUID } from 'node:crypto';
import type { AgentSummary } from '@tevu/contracts/agents';
import { isProviderId } from '@tevu/contracts/agents';
import { decodeRecord, requiredString } from '@tevu/contracts/decoder-kit';
import { Cause, Effect, Exit } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import { causeHelpers, wrappingFailure } from '../../core/effect-boundary.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { DeliveryContext } from '../../mailbox/views.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import type { ChannelTurns } from '../../neighbours/channels.ts';
import type { TaskQueues } from '../../neighbours/task-queues.ts';
import type { UsageLimitGate } from '../../neighbours/usage-limits.ts';
import { type AgentProviderClient, AppServerError } from '../../providers/clients/contract.ts';
import { isMissingProviderSessionError, isProviderTimeout } from '../../providers/clients/provider-diagnostics.ts';
import { readableProviderFailure } from '../../providers/runtime/failure-reports.ts';
import { agentOf, namesOf, type TurnAgents, type TurnHooks, type TurnProviders } from './collaborators.ts';
import type { Lane } from './lanes.ts';
import type { StartingTurn } from './running-turns.ts';
import type { SessionParameters } from './session-parameters.ts';
import type { ThreadLifecycle } from './thread-lifecycle.ts';
import { type TurnInput, withHandoff } from './turn-input.ts';
import type { TurnLifecycle } from './turn-lifecycle.ts';

const logger = createTevuLogger('turns');

class StartFailed extends wrappingFailure('StartFailed') {}
const { rewrap, sync } = causeHelpers(StartFailed);

/** The program got nothing: something changed in the last moment. */
class StartWithdrawn extends Error {
  override readonly name = 'StartWithdrawn';
}

/**
 * done: the messages are in a turn, failed for good, or are asked for in the program. waits: they are back in the queue until
 * somebody drains the agent. passing: the same, but it may work in a moment.
 */
export type StartOutcome = 'done' | 'waits' | 'passing';

export interface DeliveryStartPorts {
  readonly database: DatabaseCore;
  readonly agents: TurnAgents;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly providers: TurnProviders;
  readonly threads: ThreadLifecycle;
  readonly lifecycle: TurnLifecycle;
  readonly parameters: SessionParameters;
  readonly input: TurnInput;
  readonly channels: ChannelTurns;
  readonly tasks: AgentTaskTurns;
  readonly taskQueues: TaskQueues;
  readonly usageLimits: UsageLimitGate;
  readonly hooks: TurnHooks;
  readonly assertDeliveryRoute: (agent: AgentSummary, context: DeliveryContext | null) => void;
  /** The program may have the input, or not: it must be asked. */
  readonly startUnconfirmed: (starting: StartingTurn) => void;
}

const PASSING_FAILURES = 3;

/** How far a start has come tells what its failure means. */
interface Attempt {
  readonly lane: Lane;
  readonly agent: AgentSummary;
  readonly batch: readonly DeliveryContext[];
  /** Passing ones, in a row. */
  readonly earlierFailures: number;
  stage: 'provider' | 'session' | 'request';
  /** From here on the program may have the input. */
  starting: StartingTurn | null;
}

const decodeStartedTurn = (value: unknown): string =>
  requiredString(decodeRecord(decodeRecord(value, 'turn answer').turn, 'turn'), 'id');

/** Hands waiting messages to the agent's program. None is lost on the way, and none is handed over twice. */
export class DeliveryStart {
  readonly #ports: DeliveryStartPorts;

  constructor(ports: DeliveryStartPorts) {
    this.#ports = ports;
  }

  readonly run = Effect.fn('DeliveryStart.run')(
    { self: this },
    function* (lane: Lane, first: DeliveryContext, earlierFailures: number): Effect.fn.Return<StartOutcome> {
      const { agents, mailbox, threads } = this.#ports;
      const agent = agentOf(agents, lane.agentId);
      if (agent === null) return 'waits';
      const batch = this.#batchOf(first);
      const ids = idsOf(batch);
      threads.applyPendingRuntimeRefresh(agent, new Set(ids));
      // Somebody may have taken one of them out of the queue since.
      const isMarked = yield* Effect.isSuccess(sync(() => mailbox.markStarting(ids)));
      if (!isMarked) return 'passing';
      this.#showQueue(agent.id);
      // All of this at once would hold up whatever else waits.
      yield* Effect.yieldNow;
      const attempt: Attempt = { lane, agent, batch, earlierFailures, stage: 'provider', starting: null };
      const release = threads.holdRuntimeRefresh(agent.id, lane.taskId !== null);
      const exit = yield* Effect.exit(this.#start(attempt)).pipe(Effect.ensuring(Effect.sync(release)));
      if (Exit.isSuccess(exit)) return 'done';
      const failure = Cause.squash(exit.cause);
      return this.#failed(attempt, failure instanceof StartFailed ? failure.cause : failure);
    },
  );

  /** Everything that the same turn reads: what teammates answered, then the person's messages in the order of the queue. */
  #batchOf(first: DeliveryContext): DeliveryContext[] {
    const { mailbox } = this.#ports;
    const { id, sender } = first.delivery;
    const answers = mailbox.repliesToStartWith(id);
    const rest = [first, ...mailbox.userMessagesToStartWith(id)];
    return sender.kind === 'user' ? [...answers, ...rest] : [...rest, ...answers];
  }

  readonly #start = Effect.fn('DeliveryStart.start')(
    { self: this },
    function* (attempt: Attempt, isSecondTry = false): Effect.fn.Return<void, StartFailed> {
      const { agent, lane, batch } = attempt;
      const { lifecycle, providers, threads } = this.#ports;
      attempt.stage = 'provider';
      const client = yield* rewrap(providers.ensureClientForAgent(agent));
      attempt.stage = 'session';
      const threadId = yield* sync(() => this.#threadOf(lane, batch));
      const externalThreadId = yield* rewrap(threads.ensureProviderThread(agent, client, threadId));
      const params = yield* sync(() => this.#params(attempt, client, externalThreadId));
      attempt.stage = 'request';
      const starting: StartingTurn = {
        agentId: agent.id,
        threadId,
        externalThreadId,
        client,
        deliveryIds: idsOf(batch),
        origin: batch.some(({ delivery }) => delivery.sender.kind === 'user')
          ? 'user'
          : (batch[0]?.delivery.sender.kind ?? 'unknown'),
        isStopped: false,
        turnId: null,
        onTaken: () => threads.handoffTaken(externalThreadId),
      };
      const assertDispatch = () => this.#handOver(attempt, starting);
      const asked = yield* Effect.result(client.request('turn/start', params, decodeStartedTurn, { assertDispatch }));
      if (asked._tag === 'Success') {
        lifecycle.inputTaken(starting, asked.success);
        return;
      }
      const { cause } = asked.failure;
      if (!isSecondTry && isMissingProviderSessionError(cause, client.provider)) {
        // The program has let the session go: it is loaded again, or another takes its place.
        lifecycle.turns.unexpect(starting);
        attempt.starting = null;
        this.#ports.conversations.runtime.threads.unloadThread(externalThreadId);
        return yield* this.#start(attempt, true);
      }
      return yield* new StartFailed({ cause });
    },
  );

  #threadOf({ agentId, taskId }: Lane, [first]: readonly DeliveryContext[]): string {
    const { agents, channels, database, tasks } = this.#ports;
    const threadId = taskId === null ? channels.threadOf(first?.delivery.id ?? '') : tasks.threadId(taskId);
    if (threadId !== null) return threadId;
    if (taskId !== null) throw new StartWithdrawn('The task was closed.');
    return database.transaction(() => agents.ensureThreadIdNow(agentId));
  }

  #params({ agent, batch }: Attempt, client: AgentProviderClient, externalThreadId: string): object {
    const { agents, hooks, input, parameters, threads } = this.#ports;
    const items = input.of(batch, namesOf(agents));
    hooks.assertModelServes(
      agent,
      items.some(({ type }) => type !== 'text'),
    );
    const [first] = batch;
    const isRepeated = batch.some(
      ({ explicitRetry, resumeAfterUsageLimit }) => explicitRetry || resumeAfterUsageLimit !== undefined,
    );
    const needsNoAnswer = batch.every(
      ({ delivery }) => delivery.sender.kind === 'agent' && delivery.expectsReply === false && delivery.replyToMessageId === null,
    );
    return {
      threadId: externalThreadId,
      ...parameters.turn(agent, client),
      clientUserMessageId: first?.delivery.id,
      ...(isRepeated && client.provider !== 'codex' && { clientTurnId: randomUUID() }),
      ...(needsNoAnswer && { answerOptional: true }),
      input: withHandoff(items, threads.pendingHandoff(externalThreadId)),
    };
  }

  /** Right before the program gets the input. A throw sends nothing. */
  #handOver(attempt: Attempt, starting: StartingTurn): void {
    const { assertDeliveryRoute, database, hooks, lifecycle, mailbox, taskQueues } = this.#ports;
    const { agent, batch } = attempt;
    try {
      if (hooks.isStopping()) throw new Error('The application is closing.');
      for (const context of batch) {
        if (taskQueues.admission(context.delivery.id) === 'held') throw new Error('A task queue holds the message.');
        assertDeliveryRoute(agent, context);
      }
      database.transaction(() => {
        for (const { delivery, protectedClaude } of batch) if (protectedClaude) mailbox.recordClaudeHandoff(delivery.id);
        mailbox.markHandedOver(starting.deliveryIds);
      });
    } catch (cause) {
      throw new StartWithdrawn('The start was withdrawn.', { cause });
    }
    attempt.starting = starting;
    lifecycle.turns.expect(starting);
  }

  // What a failure means: see each row's place in the queue and in the chat.

  #failed(attempt: Attempt, cause: unknown): StartOutcome {
    const { starting, agent, batch, earlierFailures, stage } = attempt;
    const { lifecycle, providers, usageLimits } = this.#ports;
    const client = providers.clientForAgent(agent);
    if (starting?.turnId != null) return 'done';
    const isAnswer =
      cause instanceof AppServerError || (client !== null && isMissingProviderSessionError(cause, client.provider));
    if (starting !== null && !isAnswer) {
      this.#ports.startUnconfirmed(starting);
      return 'done';
    }
    if (starting !== null) lifecycle.turns.unexpect(starting);
    if (cause instanceof StartWithdrawn) {
      logger.info('A message stays in the queue.', { agentId: agent.id }, cause.cause);
      return this.#returnToQueue(attempt, 'waits');
    }
    if (stage === 'provider') {
      const comesBack = isProviderId(agent.provider) && providers.isRecovering(agent.provider);
      if (!comesBack) this.#ports.hooks.emitError('provider_unavailable', cause, agent.id);
      return this.#returnToQueue(attempt, 'waits');
    }
    const { message } = readableProviderFailure(
      client?.provider ?? 'acp',
      cause instanceof Error ? cause : new Error(String(cause)),
    );
    if (usageLimits.takesRefusedTurn({ agentId: agent.id, model: agent.model, message })) {
      return this.#returnToQueue(attempt, 'waits');
    }
    const isPassing = stage === 'session' && (isProviderTimeout(cause) || client?.running !== true);
    if (isPassing && earlierFailures < PASSING_FAILURES) return this.#returnToQueue(attempt, 'passing');
    this.giveUp(agent.id, idsOf(batch), message);
    return 'done';
  }

  #returnToQueue({ agent, batch }: Attempt, outcome: StartOutcome): StartOutcome {
    this.#ports.mailbox.returnUnstarted(idsOf(batch));
    this.#showQueue(agent.id);
    return outcome;
  }

  /** The messages show as failed, and a person can send them again. */
  giveUp(agentId: string, deliveryIds: readonly string[], message: string): void {
    const { hooks, mailbox, tasks } = this.#ports;
    const attemptId = randomUUID();
    mailbox.failBeforeTurn(deliveryIds, attemptId, message);
    const taskId = mailbox.taskIdForDelivery(deliveryIds[0] ?? '');
    if (taskId === null) hooks.startFailed(agentId, attemptId);
    this.#showQueue(agentId);
    if (taskId === null) hooks.emitError('turn_start_failed', new Error(message), agentId);
    else tasks.startFailed(taskId, attemptId, message);
  }

  #showQueue(agentId: string): void {
    try {
      this.#ports.conversations.sync.emitQueue(agentId);
    } catch (failure) {
      this.#ports.hooks.emitError('delivery_reconciliation_pending', failure, agentId);
      this.#ports.conversations.sync.retryDeliveryReconciliation(agentId);
    }
  }
}

const idsOf = (batch: readonly DeliveryContext[]): string[] => batch.map(({ delivery }) => delivery.id);
