import type { AgentSummary, ProviderId } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { DeliveryContext } from '../../mailbox/views.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import type { ChannelTurns } from '../../neighbours/channels.ts';
import type { ContextCompaction } from '../../neighbours/context-compaction.ts';
import type { ImageGeneration } from '../../neighbours/image-generation.ts';
import type { RoutineScheduler } from '../../neighbours/routines.ts';
import type { TaskQueues } from '../../neighbours/task-queues.ts';
import type { UsageLimitGate } from '../../neighbours/usage-limits.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import { BackgroundWork } from '../../providers/runtime/background.ts';
import type { MemoryHold } from '../memory-hold/memory-hold.ts';
import { BootRecovery } from './boot-recovery.ts';
import type {
  BackgroundWorkList,
  PromptTexts,
  SessionContext,
  StepDetails,
  ToolSteps,
  TurnAgents,
  TurnAttention,
  TurnHooks,
  TurnProviders,
} from './collaborators.ts';
import { DeliveryStart } from './delivery-start.ts';
import { type DrainPorts, DrainScheduler } from './drain-scheduler.ts';
import { HistoryBackfill } from './history-backfill.ts';
import { IdleSessions } from './idle-sessions.ts';
import type { NetworkProbe, OutageMarks } from './offline-watch.ts';
import { OrphanedDeliveries } from './orphaned-deliveries.ts';
import { HistoryImport } from './provider-history/history-import.ts';
import type { StartingTurn } from './running-turns.ts';
import { SessionParameters } from './session-parameters.ts';
import { ThreadLifecycle } from './thread-lifecycle.ts';
import { TurnControls } from './turn-controls.ts';
import { TurnInput } from './turn-input.ts';
import { TurnLifecycle } from './turn-lifecycle.ts';

/** Services that hold or follow turns. */
export interface TurnNeighbours {
  readonly channels: ChannelTurns;
  readonly compaction: ContextCompaction;
  readonly images: ImageGeneration;
  readonly memoryHold: Pick<MemoryHold, 'turnLimit'>;
  readonly routines: RoutineScheduler;
  readonly tasks: AgentTaskTurns;
  readonly taskQueues: TaskQueues;
  readonly usageLimits: UsageLimitGate;
}

export interface TurnsOptions extends TurnNeighbours {
  readonly database: DatabaseCore;
  readonly agents: TurnAgents;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly providers: TurnProviders & OutageMarks;
  readonly attention: TurnAttention;
  readonly backgroundWork: BackgroundWorkList;
  readonly prompts: PromptTexts;
  readonly session: SessionContext;
  readonly steps: ToolSteps;
  readonly details: StepDetails;
  readonly networkProbe: NetworkProbe;
  readonly hooks: TurnHooks;
  /** Throws when the delivery may not go out now. */
  readonly assertDeliveryRoute: (agent: AgentSummary, context: DeliveryContext | null) => void;
  readonly drainHooks: Pick<
    DrainPorts,
    'followUsageLimit' | 'startRequestedNewChat' | 'dropRequestedNewChat' | 'isSpaceArchived'
  >;
}

const STOP_PATIENCE_MS = 2000;

/** Everything between a waiting message and its answer. */
export class Turns {
  readonly drain: DrainScheduler;
  readonly threads: ThreadLifecycle;
  readonly lifecycle: TurnLifecycle;
  readonly controls: TurnControls;
  readonly recovery: BootRecovery;
  readonly #options: TurnsOptions;
  readonly #orphans: OrphanedDeliveries;
  readonly #backfill: HistoryBackfill;
  readonly #background = new BackgroundWork();
  readonly #idleSessions: IdleSessions;

  constructor(options: TurnsOptions) {
    this.#options = options;
    const { agents, conversations, hooks, mailbox, prompts, providers, session } = options;
    const { threads: loaded } = conversations.runtime;
    this.#idleSessions = new IdleSessions({
      stateOf: (externalThreadId, client) => {
        if (this.lifecycle.leftWork(client, externalThreadId)) return 'held';
        if (loaded.publicThreadId(externalThreadId) === null) return 'over';
        return this.threads.idleSessionState(externalThreadId, client, () => false);
      },
      unload: (externalThreadId) => loaded.unloadThread(externalThreadId),
    });
    const shared = {
      ...options,
      idleSessions: this.#idleSessions,
      scheduleDrain: (agentId: string) => this.drain.scheduleDrain(agentId),
      startUnconfirmed: (starting: StartingTurn) => this.#orphans.addStart(starting),
    };
    const parameters = new SessionParameters({ context: session, providers, hooks });
    const input = new TurnInput({ mailbox, prompts });
    this.threads = new ThreadLifecycle({ ...shared, parameters });
    this.lifecycle = new TurnLifecycle({ ...shared, outages: providers });
    const { lifecycle, threads } = this;
    const history = new HistoryImport({
      mailbox,
      conversations,
      prompts,
      isRunning: (turnId) => lifecycle.turns.get(turnId) !== null,
    });
    const start = new DeliveryStart({
      ...shared,
      threads,
      lifecycle,
      parameters,
      input,
    });
    this.drain = new DrainScheduler({
      ...shared,
      ...options.drainHooks,
      runtime: conversations.runtime,
      sessions: conversations.sessions,
      start,
      isStopping: hooks.isStopping,
    });
    this.controls = new TurnControls({ ...shared, lifecycle, input });
    this.#orphans = new OrphanedDeliveries({
      ...shared,
      lifecycle,
      history,
      giveUp: (agentId, deliveryIds, message) => start.giveUp(agentId, deliveryIds, message),
    });
    this.#backfill = new HistoryBackfill({ agents, conversations, providers, history });
    this.recovery = new BootRecovery({
      ...shared,
      channelThreads: () => [],
      orphan: (deliveryIds) => this.#orphans.add(deliveryIds),
    });
  }

  // What the provider runtime tells.

  /** The provider's program works: what it had is settled, what waits begins, and what the chats lack is added. */
  providerReady(provider: ProviderId): void {
    this.#background.open();
    this.#drainAll(provider);
    this.#background.run(Effect.andThen(this.#orphans.reconcile(provider), this.#backfill.run(provider)));
  }

  /** No program, and none comes by itself. */
  providerUnavailable(provider: ProviderId): void {
    this.#orphans.providerUnavailable(provider);
  }

  providerResumed(provider: ProviderId): void {
    this.#drainAll(provider);
  }

  /** A program is gone, with all that ran on it. */
  clientLost(client: AgentProviderClient): void {
    const { runtime } = this.#options.conversations;
    for (const turn of this.lifecycle.clientLost(client)) this.#orphans.addTurn(turn);
    runtime.threads.unloadClientThreads(client);
  }

  /** The same for a program that one agent had for itself: no other one follows until it is needed. */
  agentClientLost(agentId: string, client: AgentProviderClient): void {
    this.clientLost(client);
    if (!this.#options.hooks.isStopping()) this.#orphans.reconcileAgent(agentId);
  }

  /** A program on which nothing ran was let go. */
  clientStopped(client: AgentProviderClient): void {
    this.#idleSessions.clientStopped(client);
    this.#options.conversations.runtime.threads.unloadClientThreads(client);
  }

  /** From the moment in which a message starts until its turn has ended. */
  isAgentBusy(agentId: string): boolean {
    const { conversations, mailbox } = this.#options;
    return (
      this.drain.isDraining(agentId) ||
      mailbox.hasStartedDelivery(agentId) ||
      conversations.runtime.anyWorkingSnapshot(agentId) !== null
    );
  }

  isProviderBusy(provider: ProviderId): boolean {
    return this.#options.agents.list().some((agent) => agent.provider === provider && this.isAgentBusy(agent.id));
  }

  /** The agent is deleted. */
  forgetAgent(agentId: string): void {
    this.drain.forgetAgent(agentId);
  }

  /**
   * Ends when nothing starts any more and every program was asked to end its turns. A program that does not answer is not waited
   * for: it is ended anyway. `isStopping` must be true by now.
   */
  readonly stop: Effect.Effect<void> = Effect.suspend(() =>
    this.lifecycle.interruptAllTurns.pipe(
      Effect.andThen(Effect.promise(() => this.drain.settled())),
      Effect.timeoutOption(STOP_PATIENCE_MS),
      Effect.andThen(this.#background.close),
      Effect.andThen(Effect.sync(() => this.dispose())),
    ),
  );

  dispose(): void {
    this.drain.dispose();
    this.lifecycle.dispose();
    this.#orphans.dispose();
    this.#idleSessions.dispose();
  }

  #drainAll(provider: ProviderId): void {
    for (const agent of this.#options.agents.list()) if (agent.provider === provider) this.drain.scheduleDrain(agent.id);
  }
}
