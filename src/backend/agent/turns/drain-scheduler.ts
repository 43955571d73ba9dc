import { isProviderId } from '@tevu/contracts/agents';
import { Cause, Effect, Exit } from 'effect';
import type { ProviderSessions } from '../../conversations/provider-sessions.ts';
import { createTevuLogger } from '../../core/logger.ts';
import { agentOf } from './collaborators.ts';
import type { DeliveryStart, StartOutcome } from './delivery-start.ts';
import { type AgentHold, type HoldReason, type LaneHoldPorts, LaneHolds } from './lane-holds.ts';
import { isSameLane, type Lane, laneKey } from './lanes.ts';
import { TurnSlots } from './turn-slots.ts';

const logger = createTevuLogger('drain');

/** Between tries of a start that failed in passing. */
const PASSING_FAILURES_MS = [1000, 5000, 30_000];

export interface DrainPorts extends LaneHoldPorts {
  readonly start: DeliveryStart;
  readonly sessions: ProviderSessions;
  readonly isStopping: () => boolean;
  /** Moves the agent to another model when a limit holds it; true when that began, and a drain follows by itself. */
  readonly followUsageLimit: (agentId: string) => boolean;
  /** The agent asked for a new chat, and nothing else waits. */
  readonly startRequestedNewChat: (agentId: string) => void;
  readonly dropRequestedNewChat: (agentId: string) => void;
}

/**
 * Turns waiting messages into turns. Every agent's chat and each of its tasks is a lane that runs one turn at a time. Ask for a
 * drain after anything that may let a lane go on: the scheduler looks what holds each of them and starts the others.
 */
export class DrainScheduler {
  readonly #ports: DrainPorts;
  readonly #holds: LaneHolds;
  readonly #slots: TurnSlots;
  readonly #scheduled = new Map<string, Lane>();
  readonly #draining = new Map<string, Lane>();
  readonly #drains = new Set<Promise<unknown>>();
  readonly #waitingForSlot = new Map<string, Lane>();
  /** Lanes whose last start came to nothing. */
  readonly #pausedLanes = new Map<string, Lane>();
  readonly #passingFailures = new Map<string, number>();
  readonly #reported = new Map<string, HoldReason>();
  readonly #agentHolds = new Set<{ readonly agentId: string; readonly reason: AgentHold }>();
  readonly #timers = new Set<NodeJS.Timeout>();
  #isWaking = false;

  constructor(ports: DrainPorts) {
    this.#ports = ports;
    this.#holds = new LaneHolds(ports, {
      isRunning: (lane) => this.#isRunning(lane),
      isHeld: (agentId, reason) => this.isHeld(agentId, reason),
      hasProviderTurnHold: (lane) => this.#pausedLanes.has(laneKey(lane)),
    });
    this.#slots = new TurnSlots({
      limit: () => ports.memoryHold.turnLimit(),
      runningLanes: () => this.#allLanes().filter((lane) => this.#isRunning(lane)).length,
      waitingLanes: () => this.#waitingLanes(),
    });
  }

  /** Starts whatever of the agent can start now. */
  scheduleDrain(agentId: string, followUsageLimit = true): void {
    for (const [key, lane] of this.#pausedLanes) if (lane.agentId === agentId) this.#pausedLanes.delete(key);
    for (const lane of this.#holds.lanesOf(agentId)) this.#schedule(lane, followUsageLimit);
    this.retrySlotWaiters();
  }

  /** A turn ended, or the computer can run more of them. */
  retrySlotWaiters(): void {
    if (this.#isWaking || this.#waitingForSlot.size === 0) return;
    this.#isWaking = true;
    try {
      const next = this.#slots.next() ?? [...this.#waitingForSlot.values()];
      for (const lane of next) if (this.#waitingForSlot.delete(laneKey(lane))) this.#schedule(lane);
    } finally {
      this.#isWaking = false;
    }
  }

  /** Nothing of the agent starts until it is released. */
  hold(agentId: string, reason: AgentHold): () => void {
    const hold = { agentId, reason };
    this.#agentHolds.add(hold);
    return () => {
      if (this.#agentHolds.delete(hold)) this.scheduleDrain(agentId);
    };
  }

  isHeld(agentId: string, reason: AgentHold): boolean {
    return [...this.#agentHolds].some((hold) => hold.agentId === agentId && hold.reason === reason);
  }

  /** What keeps the lane from starting its next message. */
  holdReason(lane: Lane): HoldReason | null {
    return this.#holdOf(lane);
  }

  isDraining(agentId: string): boolean {
    return [...this.#draining.values()].some((lane) => lane.agentId === agentId);
  }

  /** The agent is deleted. */
  forgetAgent(agentId: string): void {
    for (const lanes of [this.#waitingForSlot, this.#pausedLanes]) {
      for (const [key, lane] of lanes) if (lane.agentId === agentId) lanes.delete(key);
    }
    for (const hold of this.#agentHolds) if (hold.agentId === agentId) this.#agentHolds.delete(hold);
    this.retrySlotWaiters();
  }

  /** Ends when no start is under way any more. */
  async settled(): Promise<void> {
    while (this.#drains.size > 0) await Promise.allSettled(this.#drains);
  }

  dispose(): void {
    for (const timer of this.#timers) clearTimeout(timer);
    this.#timers.clear();
    this.#waitingForSlot.clear();
    this.#pausedLanes.clear();
    this.#passingFailures.clear();
    this.#reported.clear();
  }

  #allLanes(): Lane[] {
    return this.#ports.agents.list().flatMap(({ id }) => this.#holds.lanesOf(id));
  }

  #isRunning(lane: Lane): boolean {
    return (
      this.#draining.has(laneKey(lane)) ||
      this.#ports.mailbox.laneActive(lane.agentId, lane.taskId) ||
      this.#holds.hasActiveTurn(lane) ||
      this.#holds.isCompacting(lane)
    );
  }

  #waitingLanes() {
    const { mailbox } = this.#ports;
    return this.#allLanes().flatMap((lane) => {
      if (this.#isRunning(lane)) return [];
      const head = mailbox.nextQueued(lane.agentId, lane.taskId)?.delivery;
      return head === undefined || this.#holds.heldBy(lane) !== null ? [] : [{ lane, head }];
    });
  }

  #holdOf(lane: Lane): HoldReason | null {
    return this.#ownHoldOf(lane) ?? (this.#hasSlot(lane) ? null : 'machine');
  }

  #ownHoldOf(lane: Lane): HoldReason | null {
    if (!this.#ports.providers.isReady()) return 'providers-not-ready';
    return this.#draining.has(laneKey(lane)) ? 'drain-running' : this.#holds.heldBy(lane);
  }

  /** Looks at every lane of the computer: asked right before a start only. */
  #hasSlot(lane: Lane): boolean {
    return this.#slots.next()?.some((other) => isSameLane(other, lane)) ?? true;
  }

  #schedule(lane: Lane, followUsageLimit = true): void {
    const key = laneKey(lane);
    const { followUsageLimit: follow, isStopping, mailbox } = this.#ports;
    if (isStopping() || this.#scheduled.has(key)) return;
    if (mailbox.nextQueued(lane.agentId, lane.taskId) === null) {
      this.#rest(lane);
      return;
    }
    const hold = this.#ownHoldOf(lane);
    if (followUsageLimit && (hold === null || hold === 'usage-limit') && follow?.(lane.agentId)) return;
    if (hold !== null) {
      this.#wait(lane, hold);
      return;
    }
    // Several requests of one moment are one drain.
    this.#scheduled.set(key, lane);
    if (this.#scheduled.size === 1) setImmediate(this.#begin);
  }

  /** One lane after the other, with room for everything else between them. */
  readonly #begin = (): void => {
    const [next] = this.#scheduled;
    if (next === undefined) return;
    const [key, lane] = next;
    this.#scheduled.delete(key);
    if (this.#scheduled.size > 0) setImmediate(this.#begin);
    const drain = Effect.runPromiseExit(this.#drain(lane));
    this.#drains.add(drain);
    void drain.then(() => this.#drains.delete(drain));
  };

  /** Nothing of the lane can start by itself. */
  #rest(lane: Lane): void {
    const { mailbox, startRequestedNewChat } = this.#ports;
    this.#waitingForSlot.delete(laneKey(lane));
    if (mailbox.queuedDeliveryIds(lane.agentId).length > 0) this.#report(lane, this.#ownHoldOf(lane));
    else if (lane.taskId === null && startRequestedNewChat && this.#holdOf(lane) === null) startRequestedNewChat(lane.agentId);
  }

  #wait(lane: Lane, reason: HoldReason): void {
    if (reason === 'machine') this.#waitingForSlot.set(laneKey(lane), lane);
    this.#report(lane, reason);
  }

  #report(lane: Lane, reason: HoldReason | null): void {
    const key = laneKey(lane);
    if (reason === null || this.#reported.get(key) === reason) return;
    this.#reported.set(key, reason);
    const { agentId, taskId } = lane;
    const { threadId, activeTurnId: turnId } = this.#ports.runtime.workingSnapshot(agentId) ?? {};
    const turn = reason === 'active-turn' && taskId === null ? { threadId, turnId } : {};
    const log = reason === 'active-turn' || reason === 'drain-running' ? logger.debug : logger.info;
    log('A queued message waits.', { agentId, ...(taskId !== null && { taskId }), reason, ...turn });
  }

  readonly #drain = Effect.fn('DrainScheduler.drain')({ self: this }, function* (lane: Lane) {
    const { compaction, dropRequestedNewChat, isStopping, mailbox, start } = this.#ports;
    const key = laneKey(lane);
    if (isStopping()) return;
    const hold = this.#holdOf(lane);
    if (hold !== null) {
      this.#wait(lane, hold);
      return;
    }
    const next = mailbox.nextQueued(lane.agentId, lane.taskId);
    if (next === null) return;
    this.#reported.delete(key);
    this.#waitingForSlot.delete(key);
    this.#draining.set(key, lane);
    const drained = yield* Effect.gen({ self: this }, function* () {
      if (lane.taskId === null) {
        if (next.channelId === undefined) dropRequestedNewChat(lane.agentId);
        const session = this.#sessionOf(lane.agentId);
        if (session !== null && compaction.reserve(lane.agentId, session)) {
          yield* compaction.request(lane.agentId, session);
          return 'done';
        }
      }
      return yield* start.run(lane, next, this.#passingFailures.get(key) ?? 0);
    }).pipe(Effect.exit);
    this.#draining.delete(key);
    if (Exit.isFailure(drained)) logger.error('A drain failed.', { agentId: lane.agentId }, Cause.squash(drained.cause));
    this.#follow(lane, Exit.isSuccess(drained) ? drained.value : 'passing');
  });

  /** A start that came to nothing is not tried again in the same breath. */
  #follow(lane: Lane, outcome: StartOutcome): void {
    const key = laneKey(lane);
    if (outcome === 'done') this.#passingFailures.delete(key);
    else this.#pausedLanes.set(key, lane);
    if (outcome === 'passing') this.#tryLater(lane);
    for (const other of this.#holds.lanesOf(lane.agentId)) this.#schedule(other);
    this.retrySlotWaiters();
  }

  #tryLater(lane: Lane): void {
    const key = laneKey(lane);
    const failures = this.#passingFailures.get(key) ?? 0;
    this.#passingFailures.set(key, failures + 1);
    const delay = PASSING_FAILURES_MS[Math.min(failures, PASSING_FAILURES_MS.length - 1)];
    const timer = setTimeout(() => {
      this.#timers.delete(timer);
      this.scheduleDrain(lane.agentId);
    }, delay).unref();
    this.#timers.add(timer);
  }

  #sessionOf(agentId: string): string | null {
    const agent = agentOf(this.#ports.agents, agentId);
    if (agent?.threadId == null || !isProviderId(agent.provider)) return null;
    return this.#ports.sessions.activeProviderSession(agent.threadId, agent.provider)?.externalSessionId ?? null;
  }
}
