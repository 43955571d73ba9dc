import type { AgentSummary } from '@tevu/contracts/agents';

const nameKey = (name: string): string => name.trim().toLowerCase();

/** The agents that a model may mean: it names them by id or by name, hidden ones by id only. */
export const agentsNamed = (called: string, agents: readonly AgentSummary[]): AgentSummary[] => {
  const known = agents.find(({ id }) => id === called);
  if (known) return [known];
  const wanted = nameKey(called.trim().replace(/^@/, ''));
  return agents.filter(({ name, hiddenAt }) => hiddenAt === undefined && nameKey(name) === wanted);
};
