import { AgentStateAvatar } from '@tevu/ui/features/agent-state/agent-state-avatar.tsx';
import { PanelLeftIcon, PanelRightIcon, SearchIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { useAgentStates } from '../../sidebar/agent-states-context.tsx';
import { usePaneChrome } from '../../workspace/panes/pane-chrome.ts';
import { useSidePanel } from '../panel/side-panel-context.ts';
import { useChatView } from '../timeline/chat-view.ts';
import './conversation-header.css';
import { ModelChangeBadge } from './model-change-badge.tsx';

/** Who the chat is with, and what can be done with it as a whole. */
export const ConversationHeader = () => {
  const { t } = useText();
  const { agent, search } = useChatView();
  const { sidePanelOpen, toggleSidePanel } = useSidePanel();
  const { agentState } = useAgentStates();
  const pane = usePaneChrome();
  return (
    <header class="conversation-header">
      <Show when={pane?.openSidebar()}>
        {(open) => (
          <IconButton label={t('conversation.header.showChats')} onClick={() => open()()}>
            <PanelLeftIcon />
          </IconButton>
        )}
      </Show>
      <AgentStateAvatar agent={agent} state={agentState(agent.id)} live />
      <h2 class="conversation-name">{agent.name}</h2>
      <ModelChangeBadge />
      <div class="conversation-actions">
        <IconButton
          label={t('conversation.header.search')}
          aria-pressed={search.isOpen()}
          onClick={() => (search.isOpen() ? search.close() : search.open())}
        >
          <SearchIcon />
        </IconButton>
        <IconButton
          label={t(sidePanelOpen() ? 'conversation.sidePanel.close' : 'conversation.sidePanel.open')}
          aria-expanded={sidePanelOpen()}
          onClick={toggleSidePanel}
        >
          <PanelRightIcon />
        </IconButton>
        <Show when={pane?.close()}>
          {(close) => (
            <IconButton label={t('conversation.header.closeChat')} onClick={() => close()()}>
              <XIcon />
            </IconButton>
          )}
        </Show>
      </div>
    </header>
  );
};
