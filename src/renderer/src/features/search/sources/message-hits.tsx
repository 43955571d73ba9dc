import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { messageWords } from '@tevu/ui/features/message-text/markdown/message-words.ts';
import { searchText } from '@tevu/ui/search-text.ts';
import { useText } from '@tevu/ui/text.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useNavigation } from '../../workspace/navigation-context.tsx';
import { createHostSearch } from '../host-search.ts';
import { snippetAround } from '../search-results.ts';
import type { Search, SourceHits } from '../search-sources.ts';

export const messageHits = ({ query, isWanted }: Search): SourceHits => {
  const { t } = useText();
  const { agentOf } = useAgents();
  const { searchGlobalMessages, selectGlobalSearchMessage } = useNavigation();
  const { found, ...host } = createHostSearch(() => (isWanted() && query() !== '' ? query() : null), searchGlobalMessages);
  return {
    host,
    found: () => ({
      ...found(),
      // Agents that are gone, or in another space, are left out.
      results: found().results.flatMap(({ agentId, message }) => {
        const agent = agentOf(agentId);
        const written = message.body.replace(/\s+/g, ' ').trim();
        const said = messageWords(message.body);
        // The host also finds what only the source holds, such as the address of a link.
        const words = searchText(said).includes(searchText(query())) ? said : written;
        return agent
          ? {
              id: `message:${agentId}:${message.id}`,
              picture: () => <AgentAvatar agent={agent} />,
              name: agent.name,
              detail: snippetAround(words, query()),
              tag: message.author === 'you' ? t('conversation.globalSearch.you') : undefined,
              time: message.createdAt,
              words: [words, agent.name, agent.title, agent.description].join(' '),
              open: () => void selectGlobalSearchMessage(agentId, message.id),
            }
          : [];
      }),
    }),
  };
};
