import { Effect } from 'effect';
import type { Application } from '../../application.ts';
import { agentLevels } from '../agent-levels.ts';
import type { SpaceCaller } from '../callers.ts';
import type { TeamApi } from '../team-api.ts';

/** What owners and administrators set for the agents of this host, and who may use these how far. */
export const serveAgentAdministration = (api: TeamApi, { services }: Application): void => {
  const { agents, agentService, agentSettings } = services;
  const { admin, host } = agentSettings;

  const adminSettings = {
    settings: ({ agentId }: { readonly agentId: string }) => admin.read(agentId),
    update: admin.update,
  };
  api.serve('agentAdmin', adminSettings);
  api.serve('agentApprovalModes', adminSettings);
  api.serve('agentHostSettings', { settings: ({ agentId }) => host.read(agentId), update: host.update });
  api.serve('agentBackupModels', {
    settings: ({ agentId }) => host.readBackupModels(agentId),
    update: host.updateBackupModels,
  });
  api.serve('agentTaskLimit', { settings: ({ agentId }) => host.readTaskLimit(agentId), update: host.updateTaskLimit });

  const hiddenAgents = ({ hiddenAgentIds, scope }: SpaceCaller) => ({
    agents: agents.store.hiddenAgents().filter(({ agentId }) => !hiddenAgentIds.has(agentId) && scope.owns('agent', agentId)),
  });
  api.serve('agentHidden', {
    read: hiddenAgents,
    set: (change, caller) => Effect.map(agentService.setAgentHidden(change), () => hiddenAgents(caller)),
  });

  const levels = agentLevels(services);
  api.serve('agentAccess', {
    read: (caller) => levels.read(caller, caller.hiddenAgentIds),
    set: (change, caller) => levels.set(change, caller, caller.hiddenAgentIds),
  });
};
