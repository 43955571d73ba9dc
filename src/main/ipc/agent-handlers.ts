import type { PlacedAgent } from '@tevu/contracts/agent-requests';
import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import type { Page } from '@tevu/shell/page';
import { Effect } from 'effect';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';
import { visibleSidebarLayout } from '../../backend/spaces/sidebar-layouts/space-view.ts';
import type { Application } from '../application.ts';
import type { GroupHandlers } from './requests.ts';
import { spaceBranches, unreachable } from './space-branches.ts';

type AgentRequests = GroupHandlers<IpcEndpoints['agent'], Page>;

const onlyOf = <Entry>(entries: readonly Entry[], scope: ResourceScope, idOf: (entry: Entry) => string): Entry[] => {
  const ids = scope.resourceIds('agent');
  return entries.filter((entry) => ids.has(idOf(entry)));
};

/** The agents of this computer, their models, and their places in the sidebar. */
export const agentHandlers = ({ services }: Application) => {
  const { agents, agentService, agentSettings, conversations, providers, shownSpaces, sidebarLayouts } = services;
  const { runtime } = providers;
  const { inSpace, ofAgent, ofSpace } = spaceBranches(shownSpaces);

  /** A chat of the sidebar is that of an agent or of a channel. */
  const assertChat = (scope: ResourceScope, chatId: string): void =>
    scope.assertResource(scope.owns('channel', chatId) ? 'channel' : 'agent', chatId);
  const hiddenOf = (scope: ResourceScope) => ({
    agents: onlyOf(agents.store.hiddenAgents(), scope, ({ agentId }) => agentId),
  });

  const shownIn =
    (scope: ResourceScope) =>
    ({ agent, layout }: PlacedAgent): PlacedAgent => ({ agent, layout: visibleSidebarLayout(layout, scope) });

  return {
    getStatus: { local: () => runtime.status(), remote: unreachable },
    getUsage: { local: () => runtime.usage.current, remote: unreachable },
    listModels: { local: () => runtime.models.read, remote: unreachable },
    getHostAnalytics: inSpace((request) => conversations.usage.readHost(request)),

    listAgents: ofSpace((scope) => onlyOf(agentService.listAgents(), scope, ({ id }) => id)),
    listHiddenAgents: ofSpace(hiddenOf),
    createAgent: inSpace((request, scope) => agentService.createAgent(request, scope)),
    updateAgent: ofAgent((change, scope) =>
      agentService.updateAgent(change, { assertWritable: () => scope.assertResource('agent', change.agentId) }),
    ),
    // The person chose it some seconds ago, and may look at another space by now.
    deleteAgent: { local: (agentId) => agentService.deleteAgent(agentId), remote: unreachable },
    setAvatar: ofAgent(({ agentId, image }) => agents.avatars.set(agentId, image)),
    setAgentHidden: ofAgent((change, scope) => Effect.map(agentService.setAgentHidden(change), () => hiddenOf(scope))),
    duplicateAgent: ofAgent((agentId, scope) => Effect.map(agentService.duplicateAgent(agentId, scope), shownIn(scope))),
    saveProfile: inSpace((request, scope) => {
      if (request.agentId !== undefined) scope.assertResource('agent', request.agentId);
      return Effect.map(agentService.saveProfile(request, scope), shownIn(scope));
    }),

    generateProfile: inSpace((request, scope) => {
      if (request.agentId !== undefined) scope.assertResource('agent', request.agentId);
      return agentService.generateProfile(request, sidebarLayouts.forScope(scope).snapshot.sections);
    }),

    readAgentSessionSettings: ofAgent((agentId) => agentSettings.session.read(agentId)),
    setAgentSessionSetting: ofAgent((change) => agentSettings.session.set(change)),
    resetAgentSessionSetting: ofAgent((change) => agentSettings.session.reset(change)),

    getSidebarLayout: ofSpace((scope) => visibleSidebarLayout(sidebarLayouts.forScope(scope).snapshot, scope)),
    mutateSidebarLayout: inSpace((action, scope) => {
      if ('agentId' in action && action.agentId !== undefined) assertChat(scope, action.agentId);
      if ('beforeAgentId' in action && action.beforeAgentId !== null) assertChat(scope, action.beforeAgentId);
      const change = sidebarLayouts.forScope(scope).mutate(action, sidebarLayouts.chatIdsOf(scope));
      return Effect.map(change, (layout) => visibleSidebarLayout(layout, scope));
    }),
  } satisfies Partial<AgentRequests>;
};
