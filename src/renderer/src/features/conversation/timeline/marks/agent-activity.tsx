import { SidebarAgentIndicator } from '@tevu/ui/features/agent-state/agent-indicator.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { agentColor } from '@tevu/ui/features/avatar/agent-color.ts';
import { ChevronDownIcon, ChevronRightIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, Show } from 'solid-js';
import { useSettings } from '../../../settings/settings-context.tsx';
import { useAgents } from '../../../workspace/agents-context.tsx';
import { plainRecord } from '../../model/stored-record.ts';
import { useTurns } from '../../turns-context.tsx';
import { useAgentChatView } from '../chat-view.ts';
import { StepList } from '../steps/step-list.tsx';
import { createElapsed, useDuration } from '../steps/step-times.ts';
import { createActivityLine } from './activity-line.ts';
import './agent-activity.css';

/** Below the last message, while the agent works and does not write. */
export const AgentActivity = () => {
  const text = useText();
  const duration = useDuration();
  const { agent, chat, steps } = useAgentChatView();
  const turns = useTurns();
  const { agentStatus } = useAgents();
  const { generalSettings } = useSettings();
  const [isOpen, setOpen] = createSignal(generalSettings().showAgentSteps);

  /** A message on its way to the program is work too. */
  const activeTurn = () => turns.activeTurns[agent.id] ?? turns.startingMessage(agent.id);
  const isAnswering = createMemo(() => {
    const last = chat.messages.at(-1);
    return last?.streaming === true && plainRecord(last).kind === 'text';
  });
  const turnId = createActivityLine({
    turnId: () => (isAnswering() || chat.windowMode === 'around' ? undefined : activeTurn()),
    isAnswering,
  });
  const elapsed = createElapsed(() => {
    const id = turnId();
    return id === null ? undefined : steps.startOf(id);
  });
  const isAsking = (): boolean =>
    turns.promptOf(agent.id, chat.threadId) !== null || turns.approvalOf(agent.id, chat.threadId) !== null;
  /** The card below says what it waits for; only other steps are worth a line of their own. */
  const isSaidBelow = (): boolean => isAsking() && steps.activeSteps().length < 2;
  const doing = (): string => {
    if (isAsking()) return text.t('prompt.approval.badge');
    const link = agentStatus()?.providers?.find(({ id }) => id === agent.provider)?.modelLink;
    if (link?.phase === 'reconnecting' || link?.phase === 'cooldown') {
      return text.t('chat.activity.waitsFor', { name: link.subject });
    }
    const progress = turns.turnProgress[agent.id];
    return progress ? text.sourceText(progress.detail) : text.t('chat.activity.workingOnIt');
  };

  return (
    <Show when={!isSaidBelow() && turnId()} fallback={<div class="chat-ending" />}>
      <div class="agent-activity" style={{ '--agent-color': agentColor(agent) }}>
        <span class="agent-state-avatar">
          <AgentAvatar agent={agent} mood={isAsking() ? 'idle' : 'working'} motion="always" />
          <SidebarAgentIndicator variant="orbit" state={() => (isAsking() ? null : { kind: 'working' })} />
        </span>
        <button
          type="button"
          class="agent-activity-line"
          aria-expanded={steps.activeSteps().length > 0 ? isOpen() : undefined}
          disabled={steps.activeSteps().length === 0}
          onClick={() => setOpen(!isOpen())}
        >
          <span classList={{ 'agent-activity-label': !isAsking() }}>{doing()}</span>
          <Show when={elapsed() >= 1000}>
            <time>{duration(elapsed())}</time>
          </Show>
          <Show when={steps.activeSteps().length > 0}>
            <Show when={isOpen()} fallback={<ChevronRightIcon size="sm" />}>
              <ChevronDownIcon size="sm" />
            </Show>
          </Show>
        </button>
        <Show when={isOpen() && steps.activeSteps().length > 0}>
          <StepList
            steps={steps.activeSteps()}
            agentName={steps.agentName}
            readDetail={steps.detailReader(activeTurn())}
            isLive
          />
        </Show>
      </div>
    </Show>
  );
};
