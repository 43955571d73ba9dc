import { BotIcon, CheckCheckIcon, FolderPlusIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { useConversation } from '../../conversation/conversation-context.tsx';
import { useSidebar } from '../../sidebar/sidebar-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { allFound } from '../search-results.ts';
import type { SearchHit, SourceHits } from '../search-sources.ts';

/** What the application can do in the chats. */
export const actionHits = (): SourceHits => {
  const { t } = useText();
  const { openAgentSetup } = useAgents();
  const { markAllAgentMessagesRead } = useConversation();
  const { layoutMutable, startCreateSection } = useSidebar();
  const newSection = (): SearchHit => ({
    id: 'new-section',
    name: t('sidebar.new.section'),
    picture: () => <FolderPlusIcon />,
    open: () => startCreateSection(),
  });
  return {
    found: () =>
      allFound([
        { id: 'new-agent', name: t('sidebar.new.agent'), picture: () => <BotIcon />, open: () => openAgentSetup() },
        ...(layoutMutable() ? [newSection()] : []),
        {
          id: 'read-all',
          name: t('conversation.globalSearch.readAll'),
          picture: () => <CheckCheckIcon />,
          open: () => void markAllAgentMessagesRead(),
        },
      ]),
  };
};
