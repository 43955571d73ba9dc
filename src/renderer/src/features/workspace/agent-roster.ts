import type { AgentSummary } from '@tevu/contracts/agents';
import { createSignal } from 'solid-js';
import { type AgentProfile, toAgentProfile } from '../conversation/model/agent-profile.ts';
import { createStored, updateStored } from '../conversation/model/stored-record.ts';

const isSameList = (one: readonly unknown[], other: readonly unknown[]): boolean =>
  one.length === other.length && one.every((entry, index) => entry === other[index]);

/** The agents of one space. Each stays the same live record for as long as it is there; the list changes with its members and their order. */
export const createAgentRoster = () => {
  const [agents, setAgents] = createSignal<readonly AgentProfile[]>([], { equals: isSameList });
  /** Taken off while their deletion can be undone, whatever the host still lists. */
  const hidden = new Set<string>();
  const find = (agentId: string): AgentProfile | undefined => agents().find(({ id }) => id === agentId);

  const recordOf = (summary: AgentSummary): AgentProfile => {
    const profile = toAgentProfile(summary);
    const known = find(summary.id);
    if (known) updateStored(known, profile);
    return known ?? createStored(profile);
  };

  return {
    agents,
    find,
    /** Also for one whose deletion can still be undone. */
    has: (agentId: string): boolean => hidden.has(agentId) || find(agentId) !== undefined,
    replace: (summaries: readonly AgentSummary[]): void => {
      setAgents(summaries.filter(({ id }) => !hidden.has(id)).map(recordOf));
    },
    take: (summary: AgentSummary): void => {
      if (hidden.has(summary.id)) return;
      const record = recordOf(summary);
      if (!find(summary.id)) setAgents((others) => [...others, record]);
    },
    /** Answers what puts the agent back, if the roster still is that of its space. */
    hide: (agentId: string): ((isHere: boolean) => void) | null => {
      const agent = find(agentId);
      if (!agent) return null;
      const place = agents().indexOf(agent);
      hidden.add(agentId);
      setAgents((others) => others.filter((other) => other !== agent));
      return (isHere) => {
        if (!hidden.delete(agentId) || !isHere || find(agentId)) return;
        setAgents((others) => others.toSpliced(place, 0, agent));
      };
    },
  };
};
