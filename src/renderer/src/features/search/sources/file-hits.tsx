import { FileIcon } from '@tevu/ui/icon.tsx';
import { conversationPort } from '../../../ports.ts';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useNavigation } from '../../workspace/navigation-context.tsx';
import { createHostSearch } from '../host-search.ts';
import type { Search, SourceHits } from '../search-sources.ts';

const PAGE = 50;

export const fileHits = ({ query, isWanted, isAlone }: Search): SourceHits => {
  const { agentOf } = useAgents();
  const { selectGlobalSearchMessage } = useNavigation();
  const { found, ...host } = createHostSearch(
    () => (isAlone() || (isWanted() && query() !== '') ? query() : null),
    (wanted, cursor) =>
      conversationPort().agent.searchConversationFiles({
        query: wanted,
        limit: PAGE,
        ...(cursor !== undefined && { cursor }),
      }),
  );
  return {
    host,
    found: () => ({
      ...found(),
      results: found().results.flatMap(({ agentId, attachment, messageId, createdAt }) => {
        const agent = agentOf(agentId);
        return agent
          ? {
              id: `file:${agentId}:${messageId}:${attachment.id}`,
              picture: () => <FileIcon />,
              name: attachment.name,
              detail: agent.name,
              time: createdAt,
              words: `${attachment.name} ${agent.name}`,
              open: () => void selectGlobalSearchMessage(agentId, messageId),
            }
          : [];
      }),
    }),
  };
};
