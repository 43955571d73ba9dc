import type { AgentCreationRequest } from '@tevu/contracts/agent-requests';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createEffect, onCleanup, untrack } from 'solid-js';
import { tracked } from '../../analytics/tracked.ts';
import { agentsPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import { useSpaces } from '../workspace/spaces-context.tsx';
import { createAgentCopies } from './copies/agent-copies.ts';
import { beginDeletion, pendingDeletionsOf, resumeDeletions } from './deletion/pending-deletions.tsx';

/** What a person does with whole agents. Each command says itself how it went. */
const agentActions = createSimpleContext({
  name: 'AgentActions',
  init: () => {
    const { t } = useText();
    const agents = useAgents();
    const navigation = useNavigation();
    const { spaceScope } = useSpaces();
    const serverId = useServers().activeServerId()!;
    const isCurrent = createScopeGuard();

    /** Answers what puts it back; null for an agent that is in no space of this server. */
    const takeOffScreen = (agentId: string): (() => void) | null => {
      const place = agents.agentList().findIndex(({ id }) => id === agentId);
      const wasOpen = agents.activeAgentId() === agentId;
      const wasOnlyChat = agents.panes.isOnlyChat(agentId);
      const putBack = agents.hideAgent(agentId);
      if (!putBack) return spaceScope()?.agents?.[agentId] === undefined ? null : () => {};
      const neighbour = agents.agentList()[place] ?? agents.agentList().at(-1);
      if (!neighbour) agents.openAgentSetup();
      else if (wasOnlyChat) navigation.selectAgent(neighbour.id);
      return () => {
        putBack();
        if (wasOpen && isCurrent() && agents.agentOf(agentId)) navigation.selectAgent(agentId);
      };
    };
    // A person who comes back to this server or space does not see again what they have just deleted.
    createEffect(() => {
      if (!agents.agentListSettled()) return;
      for (const deletion of pendingDeletionsOf(serverId)) {
        deletion.restore = untrack(() => agents.hideAgent(deletion.agent.id)) ?? deletion.restore;
      }
    });
    onCleanup(() => {
      for (const deletion of pendingDeletionsOf(serverId)) deletion.restore = null;
    });
    let mayResume = usePlatform().chatWindow === null;
    createEffect(() => {
      if (!mayResume || !agents.agentListSettled()) return;
      mayResume = false;
      void resumeDeletions(serverId, takeOffScreen);
    });

    return {
      ...createAgentCopies(),

      /** Makes an agent without opening its chat. A failure is the caller's to show. */
      createAgentInPlace: async (request: AgentCreationRequest): Promise<AgentProfile | undefined> => {
        const summary = await tracked(agentsPort().agent.createAgent(request, serverId), {
          event: 'agent_action',
          properties: { action: 'create' },
          ofAnswer: ({ provider, model, reasoningEffort }) => ({
            provider,
            model,
            reasoning_effort: reasoningEffort,
            server_kind: serverId === LOCAL_SERVER_ID ? 'local' : 'remote',
          }),
          failureCode: 'create_failed',
        });
        if (!isCurrent()) return undefined;
        agents.takeAgent(summary);
        return agents.agentOf(summary.id);
      },

      /** Takes the agent off the screen at once. It is deleted when nobody took that back. Ask before. */
      deleteAgent: (agentId: string): void => {
        const agent = agents.agentOf(agentId);
        const restore = takeOffScreen(agentId);
        if (!agent || !restore) return;
        const { id, name, title, avatarSeed, avatarHue, avatarUrl } = agent;
        void beginDeletion({ serverId, agent: { id, name, title, avatarSeed, avatarHue, avatarUrl } }, restore);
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
