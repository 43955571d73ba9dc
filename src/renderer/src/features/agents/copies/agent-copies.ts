import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { tracked } from '../../../analytics/tracked.ts';
import { agentsPort } from '../../../ports.ts';
import { createScopeGuard } from '../../../scope-guard.ts';
import { useServers } from '../../servers/servers-context.tsx';
import { useSidebar } from '../../sidebar/sidebar-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useNavigation } from '../../workspace/navigation-context.tsx';
import { uniqueName } from '../agent-profile-draft.ts';

/** Second agents like others, alone or with their whole section. */
export const createAgentCopies = () => {
  const { t } = useText();
  const agents = useAgents();
  const sidebar = useSidebar();
  const { selectAgent } = useNavigation();
  const serverId = useServers().activeServerId()!;
  const isCurrent = createScopeGuard();

  /** The agents and sections that are being copied. */
  const running = new Set<string>();
  const once = async (id: string, failureTitle: MessageKey, copy: () => Promise<void>): Promise<void> => {
    if (running.has(id) || agents.creatingAgent()) return;
    running.add(id);
    const notice = toast.loading(t('sidebar.agentMenu.duplicating'));
    try {
      await copy();
    } catch (error) {
      toast.error(t(failureTitle), { error, fallback: t('agent.error.duplicateFailed') });
    } finally {
      toast.dismiss(notice);
      running.delete(id);
    }
  };

  const copyAgent = async (agentId: string): Promise<string> => {
    const { agent, layout } = await agentsPort().agent.duplicateAgent(agentId, serverId);
    if (isCurrent()) {
      agents.takeAgent(agent);
      sidebar.takeSidebarLayout(layout);
    }
    return agent.id;
  };

  /** The agents that the person sees in a section, in their order. */
  const agentsOfSection = (sectionId: string): string[] => {
    const { agentAssignments, agentOrder } = sidebar.sidebarLayout();
    const placeOf = (id: string): number => (agentOrder.includes(id) ? agentOrder.indexOf(id) : agentOrder.length);
    return agents
      .agentList()
      .map(({ id }) => id)
      .filter((id) => agentAssignments[id] === sectionId && !agents.userHiddenAgentIds().has(id))
      .toSorted((one, other) => placeOf(one) - placeOf(other));
  };

  return {
    duplicateAgent: (agentId: string): Promise<void> =>
      once(agentId, 'agent.error.duplicateTitle', async () => {
        const copyId = await tracked(copyAgent(agentId), {
          event: 'agent_action',
          properties: { action: 'duplicate', ...agents.analyticsAgentProperties(agentId) },
          failureCode: 'duplicate_failed',
        });
        if (isCurrent()) selectAgent(copyId);
      }),

    /** What was copied before a failure stays. */
    duplicateSection: (sectionId: string): Promise<void> =>
      once(sectionId, 'sidebar.section.duplicateTitle', async () => {
        const { sections } = sidebar.sidebarLayout();
        const source = sections.find(({ id }) => id === sectionId);
        if (!source) return;
        const members = agentsOfSection(sectionId);
        const takenNames = sections.map(({ name }) => name);
        const name = uniqueName(source.name, takenNames, INPUT_LIMITS.sidebarSectionName);
        let layout = await sidebar.applySidebarLayoutAction({ type: 'create', name });
        const copyId = layout.sections.find((section) => section.name === name)!.id;
        for (const member of members) {
          if (!isCurrent()) return;
          const agentId = await copyAgent(member);
          if (!isCurrent()) return;
          layout = await sidebar.applySidebarLayoutAction({
            type: 'move-agent',
            agentId,
            sectionId: copyId,
            beforeAgentId: null,
          });
        }
        const steps = layout.order.indexOf(copyId) - layout.order.indexOf(sectionId) - 1;
        if (isCurrent() && layout.order.includes(sectionId) && steps > 0)
          await sidebar.applySidebarLayoutAction({ type: 'move', sectionId: copyId, direction: 'up', steps });
      }),
  };
};
