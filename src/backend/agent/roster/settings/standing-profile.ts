import {
  type AgentDefaults,
  type AgentSummary,
  agentAutomationAllowed,
  agentComputerUseEnabled,
  agentQuickAcknowledgementEnabled,
} from '@tevu/contracts/agents';
import { workspaceAccessEnforced } from '../../../providers/clients/codex/codex-turn-settings.ts';
import type { StoredAgent } from '../stored-agent.ts';

/** What a session of an agent program is told once, at its start. */
export const standingProfile = (agent: AgentSummary, defaults: AgentDefaults) => [
  agent.name,
  agent.title,
  agent.description,
  agent.workspacePath,
  agent.provider,
  workspaceAccessEnforced(agent),
  agentComputerUseEnabled(agent),
  agentAutomationAllowed(agent, defaults),
  agentQuickAcknowledgementEnabled(agent, defaults),
];

/** Whether the open sessions of the agent must start anew. Model and effort travel with every turn and don't count. */
export const standingProfileChanged = (
  previous: StoredAgent | null,
  agent: StoredAgent,
  defaults: AgentDefaults,
  previousDefaults: AgentDefaults = defaults,
): boolean => {
  if (previous === null) return true;
  const before = standingProfile(previous, previousDefaults);
  return standingProfile(agent, defaults).some((value, index) => value !== before[index]);
};
