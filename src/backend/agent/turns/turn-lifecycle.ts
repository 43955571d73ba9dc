import { isProviderId } from '@tevu/contracts/agents';
import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import type { ThreadScope } from '../../conversations/provider-threads.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import type { ContextCompaction } from '../../neighbours/context-compaction.ts';
import type { ImageGeneration } from '../../neighbours/image-generation.ts';
import type { RoutineScheduler } from '../../neighbours/routines.ts';
import type { UsageLimitGate } from '../../neighbours/usage-limits.ts';
import {
  type AgentProviderClient,
  AppServerError,
  type ProviderNotification,
  type ProviderNotificationParams,
  type ProviderTurnStatus,
  RequestTimeoutError,
  type ThreadItem,
} from '../../providers/clients/contract.ts';
import { decodeThreadItem } from '../../providers/clients/thread-items.ts';
import { readableProviderFailure } from '../../providers/runtime/failure-reports.ts';
import { agentsNamed } from '../roster/agents-named.ts';
import { AnswerStream } from './answer-stream.ts';
import {
  agentOf,
  type BackgroundWorkList,
  type StepDetails,
  type ToolSteps,
  type TurnAgents,
  type TurnAttention,
  type TurnHooks,
} from './collaborators.ts';
import type { IdleSessions } from './idle-sessions.ts';
import { LeftAtWork } from './left-at-work.ts';
import { type NetworkProbe, OfflineWatch, type OutageMarks } from './offline-watch.ts';
import { type RunningTurn, RunningTurns, type StartingTurn, type TurnPlace } from './running-turns.ts';
import { ThreadOrder } from './thread-order.ts';
import { type EndedTurn, TurnEnd } from './turn-end.ts';
import { TurnLists } from './turn-lists.ts';
import { TurnTrace } from './turn-trace.ts';
import { UsageCollector } from './usage-collector.ts';

const logger = createTevuLogger('turns');

/** How long a program may take to say that it will stop a turn. */
const INTERRUPT_ANSWER_MS = 1500;
/** And then to end it. */
const INTERRUPT_GRACE_MS = 10_000;
/** Between tries to store the end of a turn; the last one repeats. */
const END_RETRIES_MS = [500, 2000, 10_000];

export interface TurnLifecycleOptions {
  readonly database: DatabaseCore;
  readonly agents: TurnAgents;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly attention: TurnAttention;
  readonly backgroundWork: BackgroundWorkList;
  readonly idleSessions: IdleSessions;
  readonly steps: ToolSteps;
  readonly details: StepDetails;
  readonly routines: RoutineScheduler;
  readonly tasks: AgentTaskTurns;
  readonly usageLimits: UsageLimitGate;
  readonly compaction: ContextCompaction;
  readonly images: ImageGeneration;
  readonly outages: OutageMarks;
  readonly networkProbe: NetworkProbe;
  readonly hooks: TurnHooks;
  readonly scheduleDrain: (agentId: string) => void;
  /** The program may have the input, or not: it must be asked. */
  readonly startUnconfirmed: (starting: StartingTurn) => void;
}

/**
 * Turns what agent programs report into chats. The news of one thread are handled strictly in their order, and every turn ends
 * exactly once, whatever its program repeats, leaves out or takes with it when it dies.
 */
export class TurnLifecycle {
  readonly turns = new RunningTurns();
  readonly #options: TurnLifecycleOptions;
  readonly #order = new ThreadOrder();
  readonly #answers: AnswerStream;
  readonly #lists: TurnLists;
  readonly #left: LeftAtWork;
  readonly #usage: UsageCollector;
  readonly #end: TurnEnd;
  readonly #offline: OfflineWatch;
  readonly #traces = new WeakMap<RunningTurn, TurnTrace>();
  /** Turns that compact a conversation: nobody's work. */
  readonly #compactions = new Map<string, string>();
  readonly #timers = new Set<NodeJS.Timeout>();

  constructor(options: TurnLifecycleOptions) {
    const { conversations, networkProbe, outages } = options;
    this.#options = options;
    this.#answers = new AnswerStream(conversations);
    this.#lists = new TurnLists(conversations.runtime);
    this.#left = new LeftAtWork(options.backgroundWork);
    this.#usage = new UsageCollector(conversations.usage);
    this.#end = new TurnEnd(options);
    this.#offline = new OfflineWatch({
      probe: networkProbe,
      outages,
      stop: (turn, message) => this.#stopOffline(turn, message),
    });
  }

  /** Never throws: a program must not suffer from what becomes of its news. */
  handleNotification(notification: ProviderNotification, client: AgentProviderClient): void {
    const { params } = notification;
    if (!isDynamicRecord(params) || !isString(params.threadId)) return;
    this.#order.run(params.threadId, () => this.#handle(notification, client));
  }

  #handle(notification: ProviderNotification, client: AgentProviderClient): void | Promise<void> {
    switch (notification.method) {
      case 'turn/started':
        return this.#started(client, notification.params);
      case 'turn/completed':
        return this.#completed(client, notification.params);
      case 'tevu/sessionSettings/updated':
      case 'tevu/background-work':
      case 'tevu/context-compaction':
        return this.#handleThreadNews(notification, client);
      case 'tevu/subagents':
        return this.#showSubagents(client, notification.params);
      case 'thread/tokenUsage/updated':
        this.#options.compaction.updateBudget(notification.params.threadId, notification.params);
        return this.#countUsage(notification, client);
      case 'tevu/usage':
        return this.#countUsage(notification, client);
      case 'item/started':
      case 'item/completed':
      case 'item/agentMessage/delta':
      case 'turn/plan/updated':
      case 'error': {
        const { threadId, turnId } = notification.params;
        const turn = this.turns.find(client, threadId, turnId);
        if (turn !== null && !turn.isEnding) this.#handleTurnNews(notification, turn);
        return;
      }
      default:
        return;
    }
  }

  // Beginning.

  #started(client: AgentProviderClient, { threadId, turn, unprompted }: ProviderNotificationParams['turn/started']): void {
    const scope = this.#options.conversations.runtime.threads.openThreadScope(threadId, client);
    if (scope === null || this.#isKnown(turn.id)) return;
    if (this.#options.compaction.claimTurn(scope.agentId, threadId, turn.id)) {
      this.#compactions.set(turn.id, scope.agentId);
      return;
    }
    const starting = unprompted ? null : this.turns.expected(client, threadId);
    this.#begin({ ...scope, externalThreadId: threadId, client }, turn.id, starting);
  }

  /** The program answered that the input is in this turn, which it may have told already, or which may even have ended. */
  inputTaken(starting: StartingTurn, turnId: string): void {
    this.#order.run(starting.externalThreadId, () => {
      this.turns.unexpect(starting);
      if (starting.turnId === turnId) return;
      // It came too late for that turn, or the turn ended here and not in the program.
      if (this.turns.hasEnded(turnId)) return this.#options.startUnconfirmed(starting);
      const running = this.turns.find(starting.client, starting.externalThreadId, turnId);
      if (running === null) this.#begin(starting, turnId, starting);
      else this.#join(running, starting.deliveryIds);
    });
  }

  #isKnown(turnId: string): boolean {
    return this.turns.hasEnded(turnId) || this.turns.get(turnId) !== null || this.#compactions.has(turnId);
  }

  #begin(place: TurnPlace, turnId: string, starting: StartingTurn | null): RunningTurn | null {
    if (!isIdentifier(turnId) || this.turns.get(turnId) !== null) {
      logger.error('A program began a turn under an id that cannot be used.', { agentId: place.agentId });
      return null;
    }
    const { agentId, threadId, externalThreadId, client } = place;
    // A program runs one turn on a thread: the end of the last one was never told.
    const unheard = this.turns.ofThread(client, externalThreadId);
    if (unheard !== null) void this.#finish(unheard, 'interrupted');

    const startedAt = new Date().toISOString();
    const turn: RunningTurn = {
      agentId,
      threadId,
      externalThreadId,
      client,
      turnId,
      startedAt,
      origin: starting?.origin ?? 'unknown',
      deliveryIds: new Set(starting?.deliveryIds),
      items: new Map(),
      firstOutputAt: null,
      error: null,
      hasNoUpdate: false,
      isStopped: false,
      isEnding: false,
    };
    this.turns.add(turn);
    this.#options.idleSessions.busy(externalThreadId);
    this.#traces.set(turn, new TurnTrace(startedAt, (called) => agentsNamed(called, this.#options.hooks.teammates(agentId))));
    if (starting !== null) {
      starting.turnId = turnId;
      this.turns.unexpect(starting);
      starting.onTaken();
    }
    this.#storeBeginning(turn);
    this.#options.hooks.emit({ type: 'turn-started', agentId, threadId, turnId, origin: turn.origin });
    if (starting?.isStopped) void Effect.runPromiseExit(this.interruptTurn(agentId, turnId));
    else this.#offline.watch(turn);
    return turn;
  }

  #storeBeginning(turn: RunningTurn): void {
    const { mailbox, conversations, hooks, agents } = this.#options;
    const { agentId, threadId, turnId } = turn;
    const deliveryIds = [...turn.deliveryIds];
    try {
      conversations.runtime.change({ agentId, threadId }, { type: 'turn.started', detail: { turnId } }, (snapshot) => {
        snapshot.activeTurnId = turnId;
        mailbox.latchMixedBatch(turnId, deliveryIds);
        for (const deliveryId of deliveryIds) {
          mailbox.markRunning(deliveryId, turnId);
          conversations.sync.syncDeliveryMessage(snapshot, deliveryId);
        }
        const agent = agentOf(agents, agentId);
        const session = this.#sessionOf(turn);
        if (agent !== null && session !== null) {
          const { provider, model } = agent;
          conversations.usage.startTurn({ agentId, sessionId: session.id, turnId, provider, model });
        }
      });
      conversations.sync.emitQueue(agentId);
    } catch (failure) {
      hooks.emitError('delivery_reconciliation_pending', failure, agentId);
      conversations.sync.retryDeliveryReconciliation(agentId, turnId, deliveryIds);
    }
  }

  #sessionOf({ threadId, client }: TurnPlace) {
    return this.#options.conversations.sessions.activeProviderSession(threadId, client.provider);
  }

  /** More input for a running turn. */
  #join(turn: RunningTurn, deliveryIds: readonly string[]): void {
    const { mailbox, conversations } = this.#options;
    const { agentId, threadId, turnId } = turn;
    const joining = deliveryIds.filter((id) => {
      const delivery = mailbox.getDelivery(id)?.delivery;
      return delivery?.recipientAgentId === agentId && ['queued', 'starting'].includes(delivery.status);
    });
    if (joining.length === 0) return;
    conversations.runtime.change({ agentId, threadId }, { type: 'turn.input-added', detail: { turnId } }, (snapshot) => {
      mailbox.latchMixedBatch(turnId, joining);
      for (const deliveryId of joining) {
        mailbox.markRunning(deliveryId, turnId);
        conversations.sync.syncDeliveryMessage(snapshot, deliveryId);
      }
    });
    for (const deliveryId of joining) turn.deliveryIds.add(deliveryId);
    conversations.sync.emitQueue(agentId);
  }

  // While it runs.

  #handleTurnNews(
    notification: Extract<
      ProviderNotification,
      { method: 'item/started' | 'item/completed' | 'item/agentMessage/delta' | 'turn/plan/updated' | 'error' }
    >,
    turn: RunningTurn,
  ): void {
    switch (notification.method) {
      case 'item/agentMessage/delta':
        turn.firstOutputAt ??= Date.now();
        this.#answers.append(turn, notification.params.itemId, notification.params.delta);
        return;
      case 'turn/plan/updated':
        turn.firstOutputAt ??= Date.now();
        this.#lists.applyPlan(turn, notification.params);
        return;
      case 'error':
        this.#noteError(turn, notification.params);
        return;
      default: {
        const item = decodeThreadItem(notification.params.item);
        if (item.type === 'userMessage') {
          // The program shows what it has really read.
          if (isString(item.clientId)) this.#join(turn, [item.clientId]);
          return;
        }
        turn.firstOutputAt ??= Date.now();
        this.#applyItem(turn, item, notification.method === 'item/completed');
      }
    }
  }

  #applyItem(turn: RunningTurn, item: ThreadItem, completed: boolean): void {
    const { images, steps, details, hooks } = this.#options;
    const { agentId, threadId, externalThreadId, turnId } = turn;
    if (images.handleItem(agentId, externalThreadId, turnId, item, completed)) return;
    const isTool = steps.isToolItem(item);
    if (isTool) details.observe({ threadId, turnId }, item, completed);
    const text = isTool ? steps.toolProgressText(item, completed) : null;
    const summary = isTool ? details.summary(turnId, item.id) : {};
    const step = this.#traces.get(turn)?.observe(steps, item, completed, text, summary);
    if (text !== null) {
      hooks.emit({ type: 'turn-progress', agentId, threadId, turnId, detail: text, ...(step && { step }) });
    } else if (item.type === 'agentMessage') this.#answers.apply(turn, item, completed);
  }

  #noteError(turn: RunningTurn, { message, error, willRetry }: ProviderNotificationParams['error']): void {
    const { agentId, client, threadId, turnId } = turn;
    if (willRetry) this.#answers.takeBackUnfinished(turn);
    const { message: text } = readableProviderFailure(client.provider, new Error(error?.message ?? message ?? ''));
    if (text === '') return;
    if (willRetry) this.#options.hooks.emit({ type: 'turn-progress', agentId, threadId, turnId, detail: text });
    else turn.error = text;
  }

  #countUsage(notification: ProviderNotification, client: AgentProviderClient): void {
    const { params } = notification;
    if (!isDynamicRecord(params) || !isString(params.threadId) || !isString(params.turnId)) return;
    // What a program tells of earlier turns was counted then.
    const turn = this.turns.find(client, params.threadId, params.turnId);
    const agent = turn && agentOf(this.#options.agents, turn.agentId);
    const session = turn && this.#sessionOf(turn);
    if (!turn || !agent || !session || !isProviderId(agent.provider)) return;
    const { agentId, turnId } = turn;
    this.#usage.observe(notification, { agentId, turnId, sessionId: session.id, provider: client.provider, model: agent.model });
  }

  #showSubagents(client: AgentProviderClient, params: ProviderNotificationParams['tevu/subagents']): void {
    const { threadId, turnId, subagents } = params;
    const turn = this.turns.find(client, threadId, turnId);
    const scope = turn ?? this.#scopeOf(client, threadId);
    if (scope === null) return;
    const { agentId, threadId: chatThreadId } = scope;
    this.#lists.applySubagents({ agentId, threadId: chatThreadId, turnId }, turn !== null, subagents);
    if (turn === null) {
      this.#left.noteHelpers({ client, agentId, threadId: chatThreadId, externalThreadId: threadId }, turnId, subagents);
    }
  }

  /** Commands or helpers of the session work on after its turns. */
  leftWork(client: AgentProviderClient, externalThreadId: string): boolean {
    return this.#left.scopeOf(client, externalThreadId) !== null;
  }

  /** The chat of a session, also of one that was replaced while something of it was at work. */
  #scopeOf(client: AgentProviderClient, externalThreadId: string): ThreadScope | null {
    const { threads } = this.#options.conversations.runtime;
    return threads.openThreadScope(externalThreadId, client) ?? this.#left.scopeOf(client, externalThreadId);
  }

  #handleThreadNews(
    notification: Extract<
      ProviderNotification,
      { method: 'tevu/sessionSettings/updated' | 'tevu/background-work' | 'tevu/context-compaction' }
    >,
    client: AgentProviderClient,
  ): void {
    const { compaction, hooks } = this.#options;
    const externalThreadId = notification.params.threadId;
    const scope = this.#scopeOf(client, externalThreadId);
    if (scope === null) return;
    const { agentId, threadId } = scope;
    if (notification.method === 'tevu/sessionSettings/updated') hooks.emit({ type: 'agent-session-settings-changed', agentId });
    else if (notification.method === 'tevu/background-work') {
      this.#left.noteCommands({ client, agentId, threadId, externalThreadId }, notification.params.items);
    } else compaction.observeCompaction(externalThreadId, notification.params.status);
  }

  // Ending.

  #completed(
    client: AgentProviderClient,
    { threadId, turn: { id, status } }: ProviderNotificationParams['turn/completed'],
  ): void | Promise<void> {
    const compactedFor = this.#compactions.get(id);
    if (compactedFor !== undefined) {
      this.#compactions.delete(id);
      this.turns.noteEnd(id);
      this.#options.attention.clearForTurn(threadId, id);
      this.#options.compaction.finish(compactedFor, threadId, status);
      return;
    }
    if (this.turns.hasEnded(id)) return;
    const starting = this.turns.expected(client, threadId);
    const turn = this.turns.find(client, threadId, id) ?? (starting && this.#begin(starting, id, starting));
    return turn ? this.#finish(turn, status) : undefined;
  }

  #finish(turn: RunningTurn, status: ProviderTurnStatus): void | Promise<void> {
    if (turn.isEnding) return;
    turn.isEnding = true;
    const { conversations, attention, images, details } = this.#options;
    const { externalThreadId, turnId } = turn;
    conversations.deltas.flushTurn(turnId);
    attention.clearForTurn(externalThreadId, turnId);
    details.turnEnded(turnId);
    const settle = () => this.#settle(turn, status);
    return images.waitForOperations(externalThreadId, turnId)?.then(settle, settle) ?? settle();
  }

  /** A turn whose end cannot be stored would block its chat for good: it is tried until it works. */
  #settle(turn: RunningTurn, status: ProviderTurnStatus, tries = 0): void {
    const { agents, hooks, usageLimits } = this.#options;
    const agent = agentOf(agents, turn.agentId);
    const { model } = agent ?? {};
    const trace = this.#traces.get(turn)?.end(new Date().toISOString()) ?? null;
    try {
      if (agent !== null) this.#end.settle({ ...turn, ...(model !== undefined && { model }), trace }, status);
    } catch (failure) {
      if (tries === 0) hooks.emitError('turn_completion_failed', failure, turn.agentId);
      this.#later(END_RETRIES_MS[Math.min(tries, END_RETRIES_MS.length - 1)], () => this.#settle(turn, status, tries + 1));
      return;
    }
    this.turns.remove(turn);
    this.turns.noteEnd(turn.turnId);
    this.#options.idleSessions.idle(turn.externalThreadId, turn.client);
    if (model !== undefined && status !== 'interrupted') usageLimits.turnEnded(turn.agentId, model, status === 'failed');
  }

  #later(delayMs = 0, work: () => void): void {
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      work();
    }, delayMs).unref();
    this.#timers.add(timer);
  }

  /** Ends a turn of which only its stored traces are left. */
  settleLost(turn: EndedTurn, status: ProviderTurnStatus): void {
    this.#end.settle(turn, status);
    this.turns.noteEnd(turn.turnId);
  }

  /**
   * The client is gone, and its turns with it. Those with messages whose end the program may still know are answered: they are
   * neither ended nor forgotten until it was asked.
   */
  clientLost(client: AgentProviderClient): EndedTurn[] {
    const { compaction, conversations, mailbox, details, attention } = this.#options;
    this.#left.clientLost(client);
    this.#options.idleSessions.clientStopped(client);
    const recoverable: EndedTurn[] = [];
    for (const turn of this.turns.all()) {
      if (turn.client !== client || turn.isEnding) continue;
      const { agentId, turnId, externalThreadId } = turn;
      conversations.deltas.flushTurn(turnId);
      attention.clearForTurn(externalThreadId, turnId);
      compaction.abandonCompaction(externalThreadId);
      const isOpen =
        !conversations.runtime.threads.isRoutineSession(externalThreadId) &&
        mailbox.findDeliveriesByTurn(agentId, turnId).some(({ delivery }) => ['starting', 'running'].includes(delivery.status));
      if (!isOpen) {
        void this.#finish(turn, 'interrupted');
        continue;
      }
      details.turnEnded(turnId);
      this.turns.remove(turn);
      recoverable.push({ ...turn, trace: this.#traces.get(turn)?.end(new Date().toISOString()) ?? null });
    }
    return recoverable;
  }

  // What a person or a service asks.

  /**
   * Asks the program to end the turn with all that it started. One that does not do so in time is ended without it. A turn that is
   * over may have left helpers at work.
   */
  readonly interruptTurn = Effect.fn('TurnLifecycle.interruptTurn')({ self: this }, function* (agentId: string, turnId: string) {
    const turn = this.turns.get(turnId);
    if (turn === null) return yield* this.#endLeftWork(agentId, turnId);
    if (turn.agentId !== agentId || turn.isEnding) return;
    turn.isStopped = true;
    const { client, externalThreadId: threadId } = turn;
    const request = client.request('turn/interrupt', { threadId, turnId }, () => null, { timeoutMs: INTERRUPT_ANSWER_MS });
    const asked = yield* Effect.result(request);
    const cause = asked._tag === 'Failure' ? asked.failure.cause : null;
    const endsNothing = cause instanceof AppServerError || cause instanceof RequestTimeoutError;
    this.#later(endsNothing ? 0 : INTERRUPT_GRACE_MS, () =>
      this.#order.run(threadId, () => (this.turns.get(turnId) === turn ? this.#finish(turn, 'interrupted') : undefined)),
    );
  });

  readonly #endLeftWork = Effect.fnUntraced({ self: this }, function* (agentId: string, turnId: string) {
    const left = this.#left.turn(agentId, turnId);
    if (left === null) return;
    const { client, externalThreadId: threadId } = left;
    yield* Effect.ignore(client.request('turn/interrupt', { threadId, turnId }, () => null, { timeoutMs: INTERRUPT_ANSWER_MS }));
  });

  /** Before the application stops. */
  readonly interruptAllTurns = Effect.suspend(() =>
    Effect.forEach(this.turns.all(), ({ agentId, turnId }) => this.interruptTurn(agentId, turnId), {
      concurrency: 'unbounded',
      discard: true,
    }),
  );

  #stopOffline(turn: RunningTurn, message: string): void {
    this.#order.run(turn.externalThreadId, () => {
      turn.error = message;
    });
    void Effect.runPromiseExit(this.interruptTurn(turn.agentId, turn.turnId));
  }

  /** Where a tool call of a running turn acts; null for a turn that is not this client's. */
  runningToolScope(client: AgentProviderClient, externalThreadId: string, turnId: string): ThreadScope | null {
    const turn = client.running ? this.turns.find(client, externalThreadId, turnId) : null;
    const scope = this.#options.conversations.runtime.threads.openThreadScope(externalThreadId, client);
    return turn !== null && scope?.agentId === turn.agentId && scope.threadId === turn.threadId ? scope : null;
  }

  hasEnded(turnId: string): boolean {
    return this.turns.hasEnded(turnId);
  }

  isCompleting(turnId: string): boolean {
    return this.turns.get(turnId)?.isEnding === true;
  }

  runningTurnOwner(agentId: string, turnId: string): { readonly threadId: string; readonly client: AgentProviderClient } | null {
    const turn = this.turns.get(turnId);
    return turn?.agentId === agentId ? { threadId: turn.externalThreadId, client: turn.client } : null;
  }

  /**
   * The run of a routine has nothing to tell. Null: the turn runs for no routine. "shown": its answer is shown all the same,
   * because something failed or somebody waits for it.
   */
  requestNoUpdate(agentId: string, externalThreadId: string, turnId: string): 'quiet' | 'shown' | null {
    const turn = this.turns.get(turnId);
    if (turn?.agentId !== agentId || turn.externalThreadId !== externalThreadId) return null;
    const deliveries = this.#options.mailbox.findDeliveriesByTurn(agentId, turnId);
    if (!deliveries.some(({ delivery }) => delivery.sender.kind === 'routine')) return null;
    turn.hasNoUpdate = true;
    const mayBeQuiet = deliveries.every(({ delivery }) => this.#options.routines.mayEndQuietly(delivery.id));
    return turn.error === null && mayBeQuiet ? 'quiet' : 'shown';
  }

  dispose(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
    this.#offline.dispose();
  }
}
