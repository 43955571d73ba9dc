import type { AgentSummary } from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import type { Effect } from 'effect';
import type { AgentUpdate } from '../agent-store.ts';

/** What the settings of an agent are read from and written through: the agent service, so that its checks apply. */
export interface SettingsAgents {
  listAgents(): readonly AgentSummary[];
  updateAgent(change: AgentUpdate): Effect.Effect<AgentSummary, { readonly cause?: unknown }>;
}

export class AgentNotFoundError extends Error {
  override readonly name = 'AgentNotFoundError';

  constructor() {
    super(sourceText('error.team.agentNotFound'));
  }
}

export const findAgent = (agents: SettingsAgents, agentId: string): AgentSummary => {
  const agent = agents.listAgents().find(({ id }) => id === agentId);
  if (!agent) throw new AgentNotFoundError();
  return agent;
};
