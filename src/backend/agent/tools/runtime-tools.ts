/*
 * Joins five groups of tool handlers into one record. Attention serves both the person and the
 * agent tools, and the teammates of agents serve the teamwork tools too, so callers pass each
 * once. Later spreads win: if two groups held the same tool name, the handler of the later group
 * would run.
 */
import { type AgentToolPorts, agentTools } from './agent-tools.ts';
import { type HistoryPorts, historyTools } from './history-tools.ts';
import { type PersonToolPorts, personTools } from './person-tools.ts';
import { type TeamworkPorts, teamworkTools } from './teamwork-tools.ts';
import type { ToolHandlers } from './tool-call.ts';
import { type VisualToolPorts, visualTools } from './visual-tools.ts';

export interface ToolPorts {
  readonly attention: AgentToolPorts['attention'] & PersonToolPorts['attention'];
  readonly agents: Omit<AgentToolPorts, 'attention'>;
  readonly person: Omit<PersonToolPorts, 'attention'>;
  readonly teamwork: Omit<TeamworkPorts, 'teammates'>;
  readonly history: HistoryPorts;
  readonly visuals: VisualToolPorts;
}

/** The tools with which agents work together, with the person and with their history. */
export const runtimeTools = ({ attention, agents, person, teamwork, history, visuals }: ToolPorts): ToolHandlers => ({
  ...personTools({ attention, ...person }),
  ...teamworkTools({ ...teamwork, teammates: agents.teammates }),
  ...historyTools(history),
  ...visualTools(visuals),
  ...agentTools({ attention, ...agents }),
});
