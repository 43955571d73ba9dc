import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useNavigation } from '../../workspace/navigation-context.tsx';
import { allFound } from '../search-results.ts';
import type { SourceHits } from '../search-sources.ts';

export const agentHits = (): SourceHits => {
  const { agentList } = useAgents();
  const { selectAgent } = useNavigation();
  return {
    found: () =>
      allFound(
        agentList().map((agent) => ({
          id: `agent:${agent.id}`,
          picture: () => <AgentAvatar agent={agent} />,
          name: agent.name,
          detail: agent.title || agent.preview,
          words: [agent.name, agent.title, agent.description, agent.preview].join(' '),
          open: () => void selectAgent(agent.id),
        })),
      ),
  };
};
