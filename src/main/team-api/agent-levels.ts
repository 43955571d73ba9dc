import type { AgentAccessChange, AgentAccessSnapshot } from '@tevu/contracts/agent-access';
import { Effect } from 'effect';
import type { Caller } from '../../backend/core/caller.ts';
import { agentAccessSnapshot } from '../../backend/team/host/agent-access.ts';
import { refuse, type TeamStoreFailed } from '../../backend/team/host/refusals.ts';
import type { Services } from '../application.ts';

/** The levels of this host's team, as far as somebody may know of its agents. */
export const agentLevels = (services: Services) => {
  const teamId = (): string => {
    const serverId = services.teamStore.identity.current?.serverId;
    if (serverId === undefined) throw refuse('missing', 'error.team.notConfigured');
    return serverId;
  };
  const agentIds = (hidden: ReadonlySet<string>) => {
    const existing = services.agents.store.list().map(({ id }) => id);
    return { existing, shown: existing.filter((id) => !hidden.has(id)) };
  };
  const read = (caller: Caller, hidden: ReadonlySet<string>): AgentAccessSnapshot => {
    const member = { id: caller.id, role: caller.role() ?? 'member' };
    return agentAccessSnapshot(services.agentAccess.of(teamId()), member, agentIds(hidden).shown);
  };
  return {
    read,
    set: (
      change: AgentAccessChange,
      caller: Caller,
      hidden: ReadonlySet<string>,
    ): Effect.Effect<AgentAccessSnapshot, TeamStoreFailed> => {
      const { existing, shown } = agentIds(hidden);
      const known = { existing: new Set(existing), shown: new Set(shown) };
      return Effect.map(services.agentAccess.set(teamId(), change, known), () => read(caller, hidden));
    },
  };
};
