import { PanelRightIcon, SearchIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type JSX, type ParentProps, Show } from 'solid-js';
import { usePaneChrome } from '../../workspace/panes/pane-chrome.ts';
import { ShowChatsButton } from '../../workspace/show-chats-button.tsx';
import { useSidePanel } from '../panel/side-panel-context.ts';
import { useChatView } from '../timeline/chat-view.ts';
import './conversation-header.css';

/** Who the chat is with, and what can be done with it as a whole. */
export const ConversationHeader = (props: ParentProps<{ readonly face: JSX.Element }>) => {
  const { t } = useText();
  const { search, source } = useChatView();
  const { sidePanelOpen, toggleSidePanel } = useSidePanel();
  const pane = usePaneChrome();
  return (
    <header class="conversation-header">
      <Show when={pane?.showsChats()}>
        <ShowChatsButton />
      </Show>
      {props.face}
      <h2 class="conversation-name">{source.name()}</h2>
      {props.children}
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
