import type { AgentSummary } from '@tevu/contracts/agents';
import { isProviderId } from '@tevu/contracts/agents';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { DeliveryContext } from '../../mailbox/views.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import type { ChannelTurns } from '../../neighbours/channels.ts';
import type { ContextCompaction } from '../../neighbours/context-compaction.ts';
import type { RoutineScheduler } from '../../neighbours/routines.ts';
import type { TaskQueues } from '../../neighbours/task-queues.ts';
import type { UsageLimitGate } from '../../neighbours/usage-limits.ts';
import type { MemoryHold } from '../memory-hold/memory-hold.ts';
import { agentOf, type TurnAgents, type TurnProviders } from './collaborators.ts';
import type { Lane } from './lanes.ts';

/** Why a lane does not start its next message. */
export type HoldReason =
  | 'providers-not-ready'
  | 'drain-running'
  | 'space-archived'
  | 'task-queue'
  | AgentHold
  | 'active-turn'
  | 'provider-turn'
  | 'one-turn'
  | 'task-closed'
  | 'task-limit'
  | 'agent-client-changing'
  | 'hidden'
  | 'provider-route'
  | 'channel'
  | 'compaction'
  | 'routine'
  | 'usage-limit'
  | 'provider-cli-replaced'
  | 'machine';

/** For as long as somebody changes something that the agent's next turn would read or write. */
export type AgentHold = 'session-settings' | 'duplication';

export interface LaneHoldPorts {
  readonly agents: Pick<TurnAgents, 'list'>;
  readonly mailbox: MailboxStore;
  readonly runtime: ConversationRuntime;
  readonly providers: TurnProviders;
  readonly channels: ChannelTurns;
  readonly compaction: ContextCompaction;
  readonly memoryHold: Pick<MemoryHold, 'turnLimit'>;
  readonly routines: RoutineScheduler;
  readonly tasks: AgentTaskTurns;
  readonly taskQueues: TaskQueues;
  readonly usageLimits: UsageLimitGate;
  readonly isSpaceArchived: (agentId: string) => boolean;
  /** Throws when the delivery may not go out over the agent's provider now. */
  readonly assertDeliveryRoute: (agent: AgentSummary, context: DeliveryContext | null) => void;
}

/** What the scheduler itself knows of its lanes. */
export interface LaneState {
  isRunning(lane: Lane): boolean;
  isHeld(agentId: string, reason: AgentHold): boolean;
  hasProviderTurnHold(lane: Lane): boolean;
}

interface Question {
  readonly lane: Lane;
  readonly agent: AgentSummary | null;
  /** Read once, and only when something depends on it. */
  readonly next: () => DeliveryContext | null;
}

/** Knows everything that can keep a lane from starting. Whoever lifts a hold asks for a drain. */
export class LaneHolds {
  readonly #ports: LaneHoldPorts;
  readonly #state: LaneState;
  readonly #rules: readonly (readonly [HoldReason, (question: Question) => boolean])[];

  constructor(ports: LaneHoldPorts, state: LaneState) {
    this.#ports = ports;
    this.#state = state;
    const { mailbox, channels, routines, taskQueues, tasks, usageLimits } = ports;
    const isOthersTurn = ({ lane }: Question) =>
      this.lanesOf(lane.agentId).some((other) => other.taskId !== lane.taskId && state.isRunning(other));
    this.#rules = [
      ['space-archived', ({ lane }) => ports.isSpaceArchived(lane.agentId)],
      ['task-queue', ({ next }) => taskQueues.admission(next()?.delivery.id ?? '') === 'held'],
      ['session-settings', ({ lane }) => state.isHeld(lane.agentId, 'session-settings')],
      ['active-turn', ({ lane }) => this.hasActiveTurn(lane) || mailbox.laneActive(lane.agentId, lane.taskId)],
      ['provider-turn', ({ lane }) => state.hasProviderTurnHold(lane)],
      ['one-turn', (question) => tasks.oneTurnAtATime(question.lane.agentId) && isOthersTurn(question)],
      ['task-closed', ({ lane }) => lane.taskId !== null && tasks.threadId(lane.taskId) === null],
      ['task-limit', ({ lane }) => lane.taskId !== null && this.#isAtTaskLimit(lane)],
      [
        'agent-client-changing',
        (question) => question.agent !== null && !ports.providers.agentClientCurrent(question.agent) && isOthersTurn(question),
      ],
      ['hidden', ({ agent }) => agent?.hiddenAt !== undefined],
      ['provider-route', (question) => !this.#hasRoute(question)],
      ['channel', ({ lane }) => lane.taskId === null && !channels.mayDrain(lane.agentId)],
      ['duplication', ({ lane }) => state.isHeld(lane.agentId, 'duplication')],
      ['compaction', ({ lane }) => this.isCompacting(lane)],
      ['routine', ({ lane }) => !routines.mayDrain(lane.agentId)],
      ['usage-limit', ({ lane }) => !usageLimits.mayDrain(lane.agentId)],
      [
        'provider-cli-replaced',
        ({ agent }) => agent !== null && isProviderId(agent.provider) && ports.providers.isReplacingCli(agent.provider),
      ],
    ];
  }

  /** The first hold that applies, but for those of the whole computer. */
  heldBy(lane: Lane): HoldReason | null {
    const { agents, mailbox } = this.#ports;
    let next: DeliveryContext | null | undefined;
    const question: Question = {
      lane,
      agent: agentOf(agents, lane.agentId),
      next: () => {
        if (next === undefined) next = mailbox.nextQueued(lane.agentId, lane.taskId);
        return next;
      },
    };
    return this.#rules.find(([, holds]) => holds(question))?.[0] ?? null;
  }

  lanesOf(agentId: string): Lane[] {
    return [{ agentId, taskId: null }, ...this.#ports.tasks.taskIds(agentId).map((taskId) => ({ agentId, taskId }))];
  }

  hasActiveTurn({ agentId, taskId }: Lane): boolean {
    const { runtime, tasks } = this.#ports;
    if (taskId === null) return runtime.workingSnapshot(agentId) !== null;
    const threadId = tasks.threadId(taskId);
    return threadId !== null && runtime.workingTaskSnapshots(agentId).some((snapshot) => snapshot.threadId === threadId);
  }

  /** A task waits for its own compaction, the agent's chat for that of any other thread. */
  isCompacting({ agentId, taskId }: Lane): boolean {
    const { compaction, runtime, tasks } = this.#ports;
    const threadId = taskId === null ? null : tasks.threadId(taskId);
    return compaction.heldThreads(agentId).some((externalThreadId) => {
      const held = runtime.threads.publicThreadId(externalThreadId) ?? '';
      return runtime.isTaskThread(held) ? held === threadId : taskId === null;
    });
  }

  #isAtTaskLimit({ agentId, taskId }: Lane): boolean {
    const { channels, tasks } = this.#ports;
    const running = this.lanesOf(agentId).filter(
      (other) => other.taskId !== null && other.taskId !== taskId && this.#state.isRunning(other),
    );
    return running.length + channels.agentTurns(agentId) >= tasks.limit(agentId);
  }

  #hasRoute({ agent, next }: Question): boolean {
    if (agent === null) return true;
    try {
      this.#ports.assertDeliveryRoute(agent, next());
      return true;
    } catch {
      return false;
    }
  }
}
