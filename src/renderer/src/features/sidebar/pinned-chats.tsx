import { AgentStateAvatar } from '@tevu/ui/features/agent-state/agent-state-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { useNavigation } from '../workspace/navigation-context.tsx';
import { createChatWords, UnreadCount } from './agent-row.tsx';
import { useSidebarNav } from './sidebar-nav-context.tsx';
import './pinned-chats.css';

const PinnedChat = (props: { readonly agent: AgentProfile }) => {
  const { t } = useText();
  const { agent } = props;
  const { selectAgent } = useNavigation();
  const list = useSidebarNav();
  const { state, unread, stateLabel } = createChatWords(agent);
  const accessibleName = (): string => {
    const label = stateLabel();
    return label
      ? t('sidebar.pinned.agentWithState', { name: agent.name, state: label })
      : t('sidebar.pinned.agent', { name: agent.name });
  };
  return (
    <li class="sidebar-pinned-chat" data-chat-id={agent.id} data-pinned-key={agent.id} draggable="true">
      <button
        type="button"
        class="sidebar-pinned-tile"
        classList={{ 'agent-row-active': list.isActive(agent.id) }}
        data-item={agent.id}
        data-sound-navigate=""
        aria-label={accessibleName()}
        aria-pressed={list.isActive(agent.id)}
        aria-keyshortcuts="Shift+F10 Alt+ArrowLeft Alt+ArrowRight"
        tabIndex={list.isTabStop(agent.id) ? 0 : -1}
        onClick={() => selectAgent(agent.id)}
      >
        <AgentStateAvatar agent={agent} state={state()} live />
        <span class="agent-row-name">{agent.name}</span>
      </button>
      <UnreadCount count={unread()} />
    </li>
  );
};

/** The chats that the person wants at hand, as tiles above all others. */
export const PinnedChats = () => {
  const { t } = useText();
  const { pinnedAgents } = useSidebarNav();
  return (
    <Show when={pinnedAgents().length > 0}>
      <ul class="sidebar-pinned" aria-label={t('sidebar.pinned.title')}>
        <For each={pinnedAgents()}>{(agent) => <PinnedChat agent={agent} />}</For>
      </ul>
    </Show>
  );
};
