import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useLayout } from '../../workspace/layout-context.tsx';

/** Stands among the chats while an agent is being made. In a small window it leads back to that. */
export const AgentBeingMadeRow = () => {
  const { t } = useText();
  const { agentBeingMade, agentList } = useAgents();
  const { setDrawerOpen } = useLayout();
  const title = () =>
    agentBeingMade()?.name.trim() || t(agentList().length === 0 ? 'agent.setup.firstAgent' : 'agent.setup.nameFallback');
  return (
    <Show when={agentBeingMade()}>
      {(agent) => (
        <button
          type="button"
          class="agent-row agent-row-active agent-being-made"
          aria-current="true"
          onClick={() => setDrawerOpen(false)}
        >
          <AgentAvatar seed={agent().avatarSeed} hue={agent().avatarHue} />
          <span class="agent-row-words">
            <span class="agent-row-name">{title()}</span>
            <span class="agent-row-line">{t('agent.setup.beingMade')}</span>
          </span>
        </button>
      )}
    </Show>
  );
};
