import { Effect } from 'effect';
import type { Application } from '../../application.ts';
import type { SpaceCaller } from '../callers.ts';
import type { GroupRouteHandlers } from '../team-api.ts';

export const hiddenAgentsRoutes = ({ services }: Application): GroupRouteHandlers<'agentHidden'> => {
  const { agents, agentService } = services;
  const shownTo = ({ hiddenAgentIds, scope }: SpaceCaller) => ({
    agents: agents.store.hiddenAgents().filter(({ agentId }) => !hiddenAgentIds.has(agentId) && scope.owns('agent', agentId)),
  });
  return {
    read: shownTo,
    set: (change, caller) => Effect.map(agentService.setAgentHidden(change), () => shownTo(caller)),
  };
};
