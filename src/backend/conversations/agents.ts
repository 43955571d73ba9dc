import type { ProviderId } from '@tevu/contracts/agents';

export interface ConversationAgent {
  readonly id: string;
  /** Its own chat; null until something is said there. */
  readonly threadId: string | null;
  readonly provider: ProviderId;
  readonly model: string;
}

/** What conversations ask of the agents. */
export interface ConversationAgents {
  list(): readonly ConversationAgent[];
  /** Gives the agent a chat when it has none, with its row in `projection_threads`. Joins the open transaction and is undone with it, memory too. */
  ensureThreadIdNow(agentId: string): string;
}
