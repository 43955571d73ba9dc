import type { AgentCreationRequest } from '@tevu/contracts/agent-requests';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createEffect, onCleanup, untrack } from 'solid-js';
import { agentsPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { useServers } from '../servers/servers-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import { beginDeletion, pendingDeletionsOf } from './pending-deletions.ts';
import { offerUndo } from './undo-toast.tsx';

/** What a person does with whole agents. Each command says itself how it went. */
const agentActions = createSimpleContext({
  name: 'AgentActions',
  init: () => {
    const { t } = useText();
    const agents = useAgents();
    const navigation = useNavigation();
    const serverId = useServers().activeServerId()!;
    const isCurrent = createScopeGuard();

    // A person who comes back to this server does not see again what they have just deleted.
    createEffect(() => {
      if (!agents.agentListSettled()) return;
      for (const deletion of pendingDeletionsOf(serverId)) {
        deletion.restore = untrack(() => agents.hideAgent(deletion.agentId)) ?? deletion.restore;
      }
    });
    onCleanup(() => {
      for (const deletion of pendingDeletionsOf(serverId)) deletion.restore = null;
    });

    return {
      /** Makes an agent without opening its chat. A failure is the caller's to show. */
      createAgentInPlace: async (request: AgentCreationRequest): Promise<AgentProfile | undefined> => {
        const summary = await agentsPort().agent.createAgent(request, serverId);
        if (!isCurrent()) return undefined;
        agents.takeAgent(summary);
        return agents.agentOf(summary.id);
      },

      /** Takes the agent off the screen at once. It is deleted when nobody took that back. Ask before. */
      deleteAgent: (agentId: string): void => {
        const agent = agents.agentOf(agentId);
        if (!agent) return;
        const { avatarHue, avatarSeed, avatarUrl, name, title } = agent;
        const wasOpen = agents.activeAgentId() === agentId;
        const place = agents.agentList().indexOf(agent);
        const restore = agents.hideAgent(agentId);
        if (!restore) return;
        const neighbour = agents.agentList()[place] ?? agents.agentList().at(-1);
        if (wasOpen && neighbour) navigation.selectAgent(neighbour.id);
        if (!neighbour) agents.openAgentSetup();

        const deletion = beginDeletion(serverId, agentId, restore);
        offerUndo({
          title: t('agent.deleteUndo.title', { name }),
          description: title,
          icon: <AgentAvatar agent={{ avatarHue, avatarSeed, avatarUrl }} motion="idle" />,
          undo: () => {
            deletion.takeBack();
            if (wasOpen && isCurrent()) navigation.selectAgent(agentId);
          },
          carryOut: () => {
            deletion.carryOut().catch((error: unknown) => {
              toast.error(t('agent.error.deleteFailed', { name }), { error, fallback: t('agent.error.hiddenFailed') });
            });
          },
        });
      },

      /** Moves the agent to the hidden ones, or back to the others. */
      setAgentHiddenByUser: async (agentId: string, hidden: boolean): Promise<void> => {
        const agent = agents.agentOf(agentId);
        if (!agent || agents.userHiddenAgentIds().has(agentId) === hidden) return;
        const id = `hide-agent:${serverId}:${agentId}`;
        toast.dismiss(id);
        try {
          await agents.setAgentHidden(agentId, hidden);
        } catch (error) {
          const title = t(hidden ? 'agent.error.hideFailed' : 'agent.error.restoreFailed');
          toast.error(title, { error, fallback: t('agent.error.hiddenFailed') });
          return;
        }
        if (!hidden || !isCurrent()) return;
        toast(t('agent.hideUndo.title', { name: agent.name }), {
          id,
          action: {
            label: t('agent.hideUndo.action'),
            onClick: () => {
              agents.setAgentHidden(agentId, false).catch((error: unknown) => {
                toast.error(t('agent.error.restoreFailed'), { error, fallback: t('agent.error.hiddenFailed') });
              });
            },
          },
        });
      },
    };
  },
});
export const AgentActionsProvider = agentActions.provider;
export const useAgentActions = agentActions.use;
