import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useKeptAgent } from './kept-agent-context.ts';

/** Stands among the chats while an agent is being made, and leads back to it. */
export const AgentBeingMadeRow = () => {
  const { t } = useText();
  const { agentBeingMade, agentList, agentSetup, openAgentSetup } = useAgents();
  const { keptAgent } = useKeptAgent();
  const agent = () => (agentSetup() ? agentBeingMade() : keptAgent()?.draft);
  const title = () => agent()?.name.trim() || t(agentList().length === 0 ? 'agent.setup.firstAgent' : 'agent.setup.nameFallback');
  return (
    <Show when={agent()}>
      {(draft) => (
        <button
          type="button"
          class="agent-row agent-being-made"
          classList={{ 'agent-row-active': agentSetup() !== null }}
          aria-current={agentSetup() ? 'true' : undefined}
          onClick={() => openAgentSetup()}
        >
          <AgentAvatar seed={draft().avatarSeed} hue={draft().avatarHue} />
          <span class="agent-row-words">
            <span class="agent-row-name">{title()}</span>
            <span class="agent-row-line">{t('agent.setup.beingMade')}</span>
          </span>
        </button>
      )}
    </Show>
  );
};
