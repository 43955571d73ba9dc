import { Effect } from 'effect';
import type { AgentProviderClient, ProviderNotificationParams, ProviderTurnStatus } from '../providers/clients/contract.ts';

/** Keeps long conversations within what their models can read. Threads are named by the program's own ids. */
export interface ContextCompaction {
  updateBudget(externalThreadId: string, usage: ProviderNotificationParams['thread/tokenUsage/updated']): void;
  observeCompaction(externalThreadId: string, status: ProviderNotificationParams['tevu/context-compaction']['status']): void;
  /** Whether the thread must be compacted before its next turn; `request` then does it. */
  reserve(agentId: string, externalThreadId: string): boolean;
  request(agentId: string, externalThreadId: string): Effect.Effect<void>;
  /** True for a turn that compacts: it is none of the agent's. */
  claimTurn(agentId: string, externalThreadId: string, turnId: string): boolean;
  finish(agentId: string, externalThreadId: string, status: ProviderTurnStatus): void;
  abandonCompaction(externalThreadId: string): void;
  clientEnded(client: AgentProviderClient): void;
  /** The agent's threads that wait for a compaction. */
  heldThreads(agentId: string): readonly string[];
  forgetThread(externalThreadId: string): void;
}

/** Nothing is compacted yet: programs manage their context themselves. */
export const noCompaction: ContextCompaction = {
  updateBudget: () => {},
  observeCompaction: () => {},
  reserve: () => false,
  request: () => Effect.void,
  claimTurn: () => false,
  finish: () => {},
  abandonCompaction: () => {},
  clientEnded: () => {},
  heldThreads: () => [],
  forgetThread: () => {},
};
