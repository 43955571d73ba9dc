import { useText } from '@tevu/ui/text.tsx';
import { createSignal, onCleanup } from 'solid-js';
import { useAgentStates } from '../sidebar/agent-states-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useAgentEvents } from './agent-events-context.tsx';

/** The words of an answer come around the end of its turn, in milliseconds. */
const SETTLED = 200;

/** Says to screen readers that an agent has answered, and how the answer begins when its chat is open. */
export const AnswersLive = () => {
  const { t } = useText();
  const { agentOf, activeAgentId } = useAgents();
  const { latestAnswers } = useAgentStates();
  const [said, setSaid] = createSignal('');
  let timer: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(timer));
  useAgentEvents().onAgentEvent('turn-completed', ({ agentId, status, quiet }) => {
    const agent = agentOf(agentId);
    const isOpen = agentId === activeAgentId();
    if (status !== 'completed' || quiet || !agent || !(isOpen || agent.notifications)) return;
    // The same words twice would be said once.
    setSaid('');
    clearTimeout(timer);
    timer = setTimeout(() => {
      const words = isOpen ? latestAnswers[agentId]?.text : undefined;
      setSaid([t('chat.live.answered', { name: agent.name }), words].filter(Boolean).join(' '));
    }, SETTLED);
  });
  return (
    <div role="status" class="tevu-visually-hidden">
      {said()}
    </div>
  );
};
