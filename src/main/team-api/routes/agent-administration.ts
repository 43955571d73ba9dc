import { Effect } from 'effect';
import { agentAccessSnapshot } from '../../../backend/team/host/agent-access.ts';
import type { Application } from '../../application.ts';
import type { SpaceCaller } from '../callers.ts';
import type { TeamApi } from '../team-api.ts';

/** What owners and administrators set for the agents of this host, and who may use these how far. */
export const serveAgentAdministration = (api: TeamApi, { services }: Application): void => {
  const { agentAccess, agents, agentService, agentSettings, teamStore } = services;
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

  const teamId = (): string => {
    const serverId = teamStore.identity.current?.serverId;
    if (serverId === undefined) throw new Error('This installation has no team.');
    return serverId;
  };
  const agentIds = ({ hiddenAgentIds }: SpaceCaller) => {
    const existing = agents.store.list().map(({ id }) => id);
    return { existing, shown: existing.filter((id) => !hiddenAgentIds.has(id)) };
  };
  const accessOf = (caller: SpaceCaller) => {
    const member = { id: caller.id, role: caller.role() ?? 'member' };
    return agentAccessSnapshot(agentAccess.of(teamId()), member, agentIds(caller).shown);
  };
  api.serve('agentAccess', {
    read: accessOf,
    set: (change, caller) => {
      const { existing, shown } = agentIds(caller);
      const known = { existing: new Set(existing), shown: new Set(shown) };
      return Effect.map(agentAccess.set(teamId(), change, known), () => accessOf(caller));
    },
  });
};
