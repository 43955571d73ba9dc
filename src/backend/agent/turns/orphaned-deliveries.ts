import type { AgentSummary, ProviderId } from '@tevu/contracts/agents';
import { isOneOf } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Semaphore } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import { causeHelpers, wrappingFailure } from '../../core/effect-boundary.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { DeliveryContext } from '../../mailbox/views.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import type { ChannelTurns } from '../../neighbours/channels.ts';
import type { ProviderTurnStatus } from '../../providers/clients/contract.ts';
import { BackgroundWork } from '../../providers/runtime/background.ts';
import { agentOf, type TurnAgents, type TurnHooks, type TurnProviders } from './collaborators.ts';
import type { HistoryImport } from './provider-history/history-import.ts';
import type { StartingTurn } from './running-turns.ts';
import type { EndedTurn } from './turn-end.ts';
import type { TurnLifecycle } from './turn-lifecycle.ts';

const logger = createTevuLogger('recovery');

class ReconciliationFailed extends wrappingFailure('ReconciliationFailed') {}
const { rewrap, sync } = causeHelpers(ReconciliationFailed);

/** A program that runs on may still show what it got. */
const SHOWS_LATE_MS = [2000, 5000, 15_000, 30_000];
const FAILED_QUESTIONS_MS = [5000, 30_000];
const ENDS = ['completed', 'failed', 'interrupted'] as const satisfies ProviderTurnStatus[];

export interface OrphanPorts {
  readonly agents: TurnAgents;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly providers: TurnProviders;
  readonly lifecycle: TurnLifecycle;
  readonly history: HistoryImport;
  readonly tasks: AgentTaskTurns;
  readonly channels: ChannelTurns;
  readonly hooks: TurnHooks;
  readonly giveUp: (agentId: string, deliveryIds: readonly string[], message: string) => void;
  readonly scheduleDrain: (agentId: string) => void;
}

/** Messages of one turn, or of one start whose turn nobody has seen. */
interface Orphans {
  readonly agent: AgentSummary;
  readonly threadId: string;
  readonly turnId: string | null;
  readonly deliveryIds: readonly string[];
  /** Turns that had the messages before, and were refused. */
  readonly earlierTurnIds: readonly string[];
  /** When the oldest of them was sent. */
  readonly since: number;
}
/** The program's clock counts whole seconds. */
const CLOCK_MS = 2000;

/**
 * Messages that were handed to a program, and whose end nobody told: their program is asked. Only those: others that are
 * unfinished may belong to a turn that began since.
 */
export class OrphanedDeliveries {
  readonly #ports: OrphanPorts;
  readonly #ids = new Set<string>();
  /** What is known of turns whose program went away. */
  readonly #lostTurns = new Map<string, EndedTurn>();
  /** Messages on which a program worked when it ended by itself. */
  readonly #cutOff = new Set<string>();
  readonly #turns = new Map<string, Semaphore.Semaphore>();
  readonly #background = new BackgroundWork();

  constructor(ports: OrphanPorts) {
    this.#ports = ports;
  }

  add(deliveryIds: readonly string[]): void {
    for (const id of deliveryIds) this.#ids.add(id);
  }

  addTurn(turn: EndedTurn): void {
    this.#lostTurns.set(turn.turnId, turn);
    const deliveries = this.#ports.mailbox.findDeliveriesByTurn(turn.agentId, turn.turnId);
    const ids = deliveries.map(({ delivery }) => delivery.id);
    this.add(ids);
    if (!turn.isStopped) for (const id of ids) this.#cutOff.add(id);
  }

  /** Nobody knows whether the program has the input. While it runs on, that can still show. */
  addStart(starting: StartingTurn): void {
    const { agentId, client, deliveryIds } = starting;
    this.add(deliveryIds);
    if (!client.running && !starting.isStopped) for (const id of deliveryIds) this.#cutOff.add(id);
    if (client.running) this.#inBackground(this.#ask(agentId, SHOWS_LATE_MS, () => starting.turnId === null && client.running));
    else this.#ports.lifecycle.turns.unexpect(starting);
  }

  /** The provider works again, or for the first time: what ran on it is asked for, one after the other. */
  readonly reconcile = Effect.fn('OrphanedDeliveries.reconcile')({ self: this }, function* (provider: ProviderId) {
    const agents = this.#ports.agents.list().filter((agent) => agent.provider === provider);
    for (const { id } of agents) {
      if (!(yield* this.#reconcileOf(id, true))) this.#inBackground(this.#ask(id, FAILED_QUESTIONS_MS));
    }
  });

  /** For an agent whose program was its own, which nobody starts again until it is needed. */
  reconcileAgent(agentId: string): void {
    this.#inBackground(this.#ask(agentId, [0, ...FAILED_QUESTIONS_MS]));
  }

  /** The provider is gone and nobody can be asked: turns that it ran have ended. Unconfirmed starts wait until it is back. */
  providerUnavailable(provider: ProviderId): void {
    for (const { id } of this.#ports.agents.list().filter((agent) => agent.provider === provider)) {
      for (const orphans of this.#orphansOf(id))
        if (orphans.turnId !== null) this.#settle(orphans, orphans.turnId, 'interrupted');
    }
  }

  dispose(): void {
    Effect.runFork(this.#background.close);
  }

  #inBackground(work: Effect.Effect<void>): void {
    this.#background.open();
    this.#background.run(work);
  }

  /** Asks until everything is known. What is not known in the end, a person decides. */
  readonly #ask = Effect.fnUntraced({ self: this }, function* (agentId: string, waits: readonly number[], goesOn = () => true) {
    for (const [index, wait] of waits.entries()) {
      yield* Effect.sleep(wait);
      if (!goesOn()) return;
      if (yield* this.#reconcileOf(agentId, index === waits.length - 1)) return;
    }
    if (this.#ports.providers.isReady()) for (const orphans of this.#orphansOf(agentId)) this.#settleUnknown(orphans, false);
    this.#ports.scheduleDrain(agentId);
  });

  /**
   * False when something is still not known. `isFinal`: what the program does not know by now never reached it. One at a time for
   * each agent: an answer must not be applied to what has begun since.
   */
  #reconcileOf(agentId: string, isFinal: boolean): Effect.Effect<boolean> {
    const turn = this.#turns.get(agentId) ?? Semaphore.makeUnsafe(1);
    this.#turns.set(agentId, turn);
    return turn.withPermit(this.#reconcileNow(agentId, isFinal));
  }

  readonly #reconcileNow = Effect.fnUntraced({ self: this }, function* (agentId: string, isFinal: boolean) {
    const { hooks, scheduleDrain } = this.#ports;
    const groups = this.#orphansOf(agentId);
    let isDone = true;
    for (const orphans of groups) {
      const outcome = yield* Effect.result(this.#resolve(orphans, isFinal));
      if (outcome._tag === 'Success' && outcome.success) for (const id of orphans.deliveryIds) this.#ids.delete(id);
      else isDone = false;
      if (outcome._tag === 'Failure') hooks.emitError('delivery_reconcile_failed', outcome.failure, agentId);
    }
    if (groups.length > 0) scheduleDrain(agentId);
    return isDone;
  });

  #orphansOf(agentId: string): Orphans[] {
    const { agents, mailbox } = this.#ports;
    const agent = agentOf(agents, agentId);
    const open = mailbox.unresolvedDeliveries().filter(({ delivery }) => delivery.recipientAgentId === agentId);
    if (agent === null) return [];
    const found = open.flatMap((context) => {
      const threadId = this.#ids.has(context.delivery.id) ? this.#threadOf(agent, context) : null;
      return threadId === null ? [] : { threadId, context };
    });
    const groups = Map.groupBy(found, ({ threadId, context }) => JSON.stringify([threadId, context.delivery.turnId]));
    return [...groups.values()].flatMap((group) => {
      const [first] = group;
      const contexts = group.map(({ context }) => context);
      return first === undefined
        ? []
        : {
            agent,
            threadId: first.threadId,
            turnId: first.context.delivery.turnId,
            deliveryIds: contexts.map(({ delivery }) => delivery.id),
            earlierTurnIds: contexts.flatMap(({ resumeAfterUsageLimit: earlier }) =>
              earlier ? [earlier.turnId, ...earlier.previousTurnIds] : [],
            ),
            since: Math.min(...contexts.map(({ delivery }) => Date.parse(delivery.createdAt))) - CLOCK_MS,
          };
    });
  }

  #threadOf(agent: AgentSummary, { delivery, taskId }: DeliveryContext): string | null {
    const { channels, tasks } = this.#ports;
    const lost = delivery.turnId === null ? undefined : this.#lostTurns.get(delivery.turnId);
    if (lost !== undefined) return lost.threadId;
    return taskId === undefined ? (channels.threadOf(delivery.id) ?? agent.threadId) : tasks.threadId(taskId);
  }

  readonly #resolve = Effect.fnUntraced({ self: this }, function* (orphans: Orphans, isFinal: boolean) {
    const { lifecycle } = this.#ports;
    const { turnId, deliveryIds } = orphans;
    const remembered = yield* this.#remembered(orphans);
    // A message that was sent again stands in two turns: the newer one counts.
    const turn = remembered
      ?.toSorted((one, other) => other.startedAt - one.startedAt)
      .find((one) => (turnId === null ? one.deliveryIds.some((id) => deliveryIds.includes(id)) : one.turnId === turnId));
    if (turn === undefined && remembered !== null && !isFinal) return false;
    yield* sync(() => {
      if (turn === undefined) this.#settleUnknown(orphans, remembered !== null);
      else if (isOneOf(turn.status, ENDS)) this.#settle(orphans, turn.turnId, turn.status);
      else {
        // The program works on it.
        const starting = lifecycle.turns.starting().find(({ threadId }) => threadId === orphans.threadId);
        if (starting) lifecycle.inputTaken(starting, turn.turnId);
        else this.#settle(orphans, turn.turnId, 'interrupted');
      }
    });
    return true;
  });

  /** Null when nobody can tell. */
  readonly #remembered = Effect.fnUntraced({ self: this }, function* ({ agent, threadId, since, earlierTurnIds }: Orphans) {
    const { conversations, history, providers } = this.#ports;
    const client = providers.historyClientForAgent(agent) ?? (yield* rewrap(providers.ensureClientForAgent(agent)));
    const session = yield* sync(() => conversations.sessions.activeProviderSession(threadId, client.provider));
    if (session === null) return null;
    const turns = yield* rewrap(history.run({ client, session, agentId: agent.id, cwd: agent.workspacePath, since }));
    return turns?.filter((turn) => !earlierTurnIds.includes(turn.turnId)) ?? null;
  });

  /** The program does not know of it, or cannot be asked. */
  #settleUnknown(orphans: Orphans, wasAsked: boolean): void {
    const { conversations, giveUp, mailbox } = this.#ports;
    const { agent, threadId, turnId, deliveryIds } = orphans;
    if (turnId === null) {
      if (wasAsked) mailbox.returnUnstarted(deliveryIds);
      else giveUp(agent.id, deliveryIds, sourceText('error.agent.startUnconfirmed'));
    } else if (
      wasAsked &&
      !this.#lostTurns.get(turnId)?.trace &&
      conversations.queries.readTurnAssistantMessages(agent.id, threadId, turnId).length === 0
    ) {
      // It was told to begin, and died before it did.
      for (const id of deliveryIds) this.#cutOff.delete(id);
      this.#settle(orphans, turnId, 'interrupted', () => mailbox.returnUnstarted(deliveryIds));
    } else this.#settle(orphans, turnId, 'interrupted');
  }

  #settle(
    { agent, threadId, deliveryIds }: Orphans,
    turnId: string,
    status: ProviderTurnStatus,
    first: () => void = () => this.#bind(deliveryIds, turnId),
  ): void {
    first();
    const lost = this.#lostTurns.get(turnId) ?? { agentId: agent.id, threadId, turnId };
    const isCutOff = status === 'interrupted' && deliveryIds.some((id) => this.#cutOff.has(id));
    if (isCutOff) {
      const error = lost.error ?? sourceText('error.agent.programEnded');
      this.#ports.lifecycle.settleLost({ ...lost, error }, 'failed');
    } else this.#ports.lifecycle.settleLost(lost, status);
    this.#lostTurns.delete(turnId);
    for (const id of deliveryIds) this.#cutOff.delete(id);
    logger.info('A turn that was cut off has been settled.', { agentId: agent.id, status });
  }

  /** Ties unconfirmed messages to the turn in which the program had them. */
  #bind(deliveryIds: readonly string[], turnId: string): void {
    const { mailbox } = this.#ports;
    mailbox.latchMixedBatch(turnId, deliveryIds);
    for (const deliveryId of deliveryIds) mailbox.markRunning(deliveryId, turnId);
  }
}
