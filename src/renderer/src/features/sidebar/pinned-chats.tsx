import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import type { ListedChat } from '../workspace/chats/chat-kind.ts';
import { useNavigation } from '../workspace/navigation-context.tsx';
import { createChatWords, UnreadCount } from './chat-row.tsx';
import { useSidebarNav } from './sidebar-nav-context.tsx';
import './pinned-chats.css';

const PinnedChat = (props: { readonly chat: ListedChat }) => {
  const { t } = useText();
  const { chat } = props;
  const { selectChat } = useNavigation();
  const list = useSidebarNav();
  const stateLabel = createChatWords(chat);
  const accessibleName = (): string => {
    const state = stateLabel();
    const kind = chat.kind === 'channel' ? 'channel' : 'agent';
    return state
      ? t(`sidebar.pinned.${kind}WithState`, { name: chat.name, state })
      : t(`sidebar.pinned.${kind}`, { name: chat.name });
  };
  return (
    <li class="sidebar-pinned-chat" data-chat-id={chat.id} data-pinned-key={chat.id} draggable="true">
      <button
        type="button"
        class="sidebar-pinned-tile"
        classList={{ 'agent-row-active': list.isActive(chat.id) }}
        data-item={chat.id}
        data-sound-navigate=""
        aria-label={accessibleName()}
        aria-pressed={list.isActive(chat.id)}
        aria-keyshortcuts="Shift+F10 Alt+ArrowLeft Alt+ArrowRight"
        tabIndex={list.isTabStop(chat.id) ? 0 : -1}
        onClick={() => selectChat(chat)}
      >
        {chat.face()}
        <span class="agent-row-name">{chat.name}</span>
      </button>
      <UnreadCount count={chat.unread} />
    </li>
  );
};

/** The chats that the person wants at hand, as tiles above all others. */
export const PinnedChats = () => {
  const { t } = useText();
  const { pinnedChats } = useSidebarNav();
  return (
    <Show when={pinnedChats().length > 0}>
      <ul class="sidebar-pinned" aria-label={t('sidebar.pinned.title')}>
        <For each={pinnedChats()}>{(chat) => <PinnedChat chat={chat} />}</For>
      </ul>
    </Show>
  );
};
