import type { AgentSummary } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import type { ContextCompaction } from '../../neighbours/context-compaction.ts';
import type { AgentProviderClient, ProviderNotificationParams, ProviderTurnStatus } from '../../providers/clients/contract.ts';
import type { ContextStates } from '../runtime-snapshot/context-states.ts';

const logger = createTevuLogger('compaction');

/** Before the program does it by itself in the middle of a turn. */
const CONTEXT_COMPACTION_THRESHOLD = 0.85;
const CONTEXT_COMPACTION_TIMEOUT_MS = 60_000;
/** A compaction that has begun may take so many times longer. */
const CONTEXT_COMPACTION_RUN_FACTOR = 5;
/** By how much a context must grow before it is compacted once more. */
const MINIMUM_GROWTH = { tokens: 1024, share: 0.05 };

interface Budget {
  usedTokens: number;
  contextWindow: number;
  /** A compaction is wanted before the next turn. */
  pending: boolean;
  phase: 'idle' | 'requested' | 'running' | 'stopping';
  compactionTurnId: string | null;
  /** At the last compaction, however it ended. */
  lastCompactedTokens: number | null;
}
interface Compacting {
  readonly agentId: string;
  client: AgentProviderClient | null;
}

export interface CompactionPorts {
  readonly agent: (agentId: string) => AgentSummary | null;
  readonly clientForAgent: (agent: AgentSummary) => AgentProviderClient | null;
  readonly isReady: () => boolean;
  /** Whether the program has the thread open. */
  readonly isLoaded: (externalThreadId: string, client: AgentProviderClient) => boolean;
  readonly states: ContextStates;
  /** Whether a new session can take the place of this one with nothing lost. */
  readonly rotatesSession: (agentId: string, externalThreadId: string) => boolean;
  /** Moves the conversation to a new session, whose id it answers. */
  readonly rotateSession: (
    agentId: string,
    client: AgentProviderClient,
    externalThreadId: string,
  ) => Effect.Effect<string, { readonly cause?: unknown }>;
  readonly emitError: (code: string, failure: unknown, agentId: string) => void;
  readonly scheduleDrain: (agentId: string) => void;
  readonly timeoutMs?: number;
}

/**
 * Keeps long conversations within what their models can read: a full one is made shorter before its next turn. What waits in the
 * queue starts afterwards, also when the compaction fails or hangs.
 */
export class Compaction implements ContextCompaction {
  readonly #ports: CompactionPorts;
  readonly #timeoutMs: number;
  readonly #budgets = new Map<string, Budget>();
  readonly #compacting = new Map<string, Compacting>();
  readonly #timers = new Map<string, NodeJS.Timeout>();

  constructor(ports: CompactionPorts) {
    this.#ports = ports;
    this.#timeoutMs = ports.timeoutMs ?? CONTEXT_COMPACTION_TIMEOUT_MS;
  }

  updateBudget(externalThreadId: string, usage: ProviderNotificationParams['thread/tokenUsage/updated']): void {
    this.#ports.states.observe(externalThreadId, usage);
    const { last, modelContextWindow } = usage.tokenUsage;
    const usedTokens = last.totalTokens;
    if (!Number.isFinite(usedTokens) || usedTokens < 0 || modelContextWindow === null || !(modelContextWindow > 0)) return;
    const budget = this.#budgets.get(externalThreadId) ?? newBudget();
    Object.assign(budget, { usedTokens, contextWindow: modelContextWindow });
    this.#budgets.set(externalThreadId, budget);
    if (usedTokens / modelContextWindow < CONTEXT_COMPACTION_THRESHOLD) {
      budget.pending = false;
      budget.lastCompactedTokens = null;
      return;
    }
    const growth = Math.max(MINIMUM_GROWTH.tokens, Math.floor(modelContextWindow * MINIMUM_GROWTH.share));
    const hasGrown = budget.lastCompactedTokens === null || usedTokens >= budget.lastCompactedTokens + growth;
    if (budget.phase === 'idle' && hasGrown) budget.pending = true;
  }

  observeCompaction(externalThreadId: string, status: ProviderNotificationParams['tevu/context-compaction']['status']): void {
    this.#ports.states.observeCompaction(externalThreadId, status);
  }

  reserve(agentId: string, externalThreadId: string): boolean {
    const budget = this.#budgets.get(externalThreadId);
    const client = this.#clientOf(agentId);
    if (!budget?.pending || budget.phase !== 'idle' || client === null || client.contextCompaction === 'none') return false;
    const canCompact =
      client.contextCompaction === 'handoff'
        ? this.#ports.rotatesSession(agentId, externalThreadId)
        : this.#ports.isLoaded(externalThreadId, client);
    if (!canCompact || this.#compacting.has(externalThreadId)) return false;
    // Only a later report asks again: else a compaction that fails would be followed by the next one for ever.
    budget.pending = false;
    budget.phase = 'requested';
    this.#compacting.set(externalThreadId, { agentId, client: null });
    this.observeCompaction(externalThreadId, 'running');
    return true;
  }

  /** Ends once the program has accepted it, or has done it. Never fails. */
  request(agentId: string, externalThreadId: string): Effect.Effect<void> {
    return Effect.suspend(() => {
      const budget = this.#budgets.get(externalThreadId);
      const compacting = this.#compacting.get(externalThreadId);
      if (budget?.phase !== 'requested' || compacting === undefined) return Effect.void;
      const client = this.#clientOf(agentId);
      if (client === null || !this.#ports.isReady()) return Effect.sync(() => this.#abandon(externalThreadId));
      compacting.client = client;
      const run = client.contextCompaction === 'handoff' ? this.#rotate : this.#start;
      return run(agentId, externalThreadId, client).pipe(
        Effect.onInterrupt(() => Effect.sync(() => this.#abandon(externalThreadId))),
      );
    });
  }

  readonly #start = (agentId: string, threadId: string, client: AgentProviderClient): Effect.Effect<void> => {
    const runMs = this.#timeoutMs * CONTEXT_COMPACTION_RUN_FACTOR;
    const isWithinRequest = client.contextCompaction === 'request';
    this.#armDeadline(threadId, isWithinRequest ? runMs : this.#timeoutMs);
    const options = isWithinRequest ? { timeoutMs: runMs } : {};
    return Effect.match(
      client.request('thread/compact/start', { threadId }, () => null, options),
      {
        onSuccess: () => {
          if (isWithinRequest && this.#budgets.get(threadId)?.phase === 'requested') this.finish(agentId, threadId, 'completed');
        },
        onFailure: ({ cause }) => {
          if (this.#budgets.get(threadId)?.phase !== 'requested') return;
          this.#ports.emitError('context_compaction_failed', cause, agentId);
          this.#abandon(threadId);
        },
      },
    );
  };

  readonly #rotate = (agentId: string, threadId: string, client: AgentProviderClient): Effect.Effect<void> =>
    Effect.match(this.#ports.rotateSession(agentId, client, threadId), {
      onSuccess: (newThreadId) => {
        const { usedTokens = 0 } = this.#budgets.get(threadId) ?? {};
        this.#budgets.set(newThreadId, { ...newBudget(), lastCompactedTokens: usedTokens });
        this.#ports.states.moveCompaction(threadId, newThreadId);
        this.#abandon(threadId);
      },
      onFailure: ({ cause }) => {
        this.#ports.emitError('context_compaction_failed', cause, agentId);
        this.#abandon(threadId);
      },
    });

  claimTurn(agentId: string, externalThreadId: string, turnId: string): boolean {
    const budget = this.#budgets.get(externalThreadId);
    const compacting = this.#compacting.get(externalThreadId);
    if (budget?.phase !== 'requested' || compacting?.agentId !== agentId) return false;
    Object.assign(budget, { phase: 'running', compactionTurnId: turnId });
    if (compacting.client) this.#armDeadline(externalThreadId, this.#timeoutMs * CONTEXT_COMPACTION_RUN_FACTOR);
    return true;
  }

  finish(agentId: string, externalThreadId: string, status: ProviderTurnStatus): void {
    const budget = this.#budgets.get(externalThreadId);
    if (!this.#compacting.has(externalThreadId) || budget === undefined) return;
    if (status === 'completed') {
      this.observeCompaction(externalThreadId, 'completed');
      this.#release(externalThreadId);
      return;
    }
    if (budget.phase !== 'stopping') {
      const failure = new Error(`Codex context compaction ended with status ${status}.`);
      this.#ports.emitError('context_compaction_failed', failure, agentId);
    }
    this.#abandon(externalThreadId);
  }

  abandonCompaction(externalThreadId: string): void {
    if (this.#compacting.has(externalThreadId)) this.#abandon(externalThreadId);
  }

  clientEnded(client: AgentProviderClient): void {
    for (const [threadId, compacting] of [...this.#compacting]) if (compacting.client === client) this.#abandon(threadId);
  }

  heldThreads(agentId: string): readonly string[] {
    return [...this.#compacting].flatMap(([threadId, compacting]) => (compacting.agentId === agentId ? [threadId] : []));
  }

  forgetThread(externalThreadId: string): void {
    if (this.#compacting.has(externalThreadId)) this.#release(externalThreadId);
    this.#budgets.delete(externalThreadId);
    this.#ports.states.forget(externalThreadId);
  }

  dispose(): void {
    for (const timer of this.#timers.values()) clearTimeout(timer);
    this.#timers.clear();
    this.#compacting.clear();
    this.#budgets.clear();
  }

  #clientOf(agentId: string): AgentProviderClient | null {
    const agent = this.#ports.agent(agentId);
    return agent && this.#ports.clientForAgent(agent);
  }

  #setTimer(threadId: string, delayMs: number, work: () => void): void {
    clearTimeout(this.#timers.get(threadId));
    this.#timers.set(threadId, setTimeout(work, delayMs).unref());
  }

  #armDeadline(threadId: string, delayMs: number): void {
    this.#setTimer(threadId, delayMs, () => {
      const compacting = this.#compacting.get(threadId);
      const budget = this.#budgets.get(threadId);
      if (compacting === undefined || budget === undefined) return;
      const failure = new Error('Codex context compaction timed out; queued work will continue.');
      this.#ports.emitError('context_compaction_timeout', failure, compacting.agentId);
      if (budget.phase !== 'running' || budget.compactionTurnId === null) this.#abandon(threadId);
      else this.#stop(threadId, budget, compacting.client);
    });
  }

  /** The program takes no input until its compaction turn has ended, so the queue waits for that, but not for long. */
  #stop(threadId: string, budget: Budget, client: AgentProviderClient | null): void {
    const turnId = budget.compactionTurnId;
    budget.phase = 'stopping';
    this.#setTimer(threadId, Math.ceil(this.#timeoutMs / 4), () => this.#abandon(threadId));
    if (client === null) return;
    const isStopping = () => budget.phase === 'stopping' && budget.compactionTurnId === turnId;
    Effect.runFork(
      Effect.catch(
        client.request('turn/interrupt', { threadId, turnId }, () => null),
        (failure) =>
          Effect.sync(() => {
            logger.warn('A compaction could not be stopped.', failure);
            if (isStopping()) this.#abandon(threadId);
          }),
      ),
    );
  }

  /** It came to nothing. The conversation must grow before it is tried again. */
  #abandon(threadId: string): void {
    const budget = this.#budgets.get(threadId);
    if (budget !== undefined) budget.lastCompactedTokens = budget.usedTokens;
    if (this.#compacting.has(threadId)) this.observeCompaction(threadId, 'failed');
    this.#release(threadId);
  }

  #release(threadId: string): void {
    clearTimeout(this.#timers.get(threadId));
    this.#timers.delete(threadId);
    const budget = this.#budgets.get(threadId);
    if (budget !== undefined) Object.assign(budget, { phase: 'idle', compactionTurnId: null });
    const compacting = this.#compacting.get(threadId);
    if (this.#compacting.delete(threadId) && compacting) this.#ports.scheduleDrain(compacting.agentId);
  }
}

const newBudget = (): Budget => ({
  usedTokens: 0,
  contextWindow: 1,
  pending: false,
  phase: 'idle',
  compactionTurnId: null,
  lastCompactedTokens: null,
});
