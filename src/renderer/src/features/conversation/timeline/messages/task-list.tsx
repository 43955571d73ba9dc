import type { ConversationPlanStep } from '@tevu/contracts/turn-records';
import { ChevronDownIcon, ChevronRightIcon, CircleCheckIcon, CircleDashedIcon, CircleIcon, MinusIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, Match, Show, Switch } from 'solid-js';
import type { AgentMessage } from '../../model/agent-message.ts';
import './task-list.css';

const Step = (props: { step: ConversationPlanStep; isStopped: boolean }) => {
  const isNow = (): boolean => props.step.status === 'in_progress' && !props.isStopped;
  return (
    <li class="task-list-step" data-status={props.step.status} aria-current={isNow() ? 'step' : undefined}>
      <Switch fallback={<CircleIcon size="sm" />}>
        <Match when={props.step.status === 'completed'}>
          <CircleCheckIcon size="sm" />
        </Match>
        <Match when={isNow()}>
          <CircleDashedIcon size="sm" />
        </Match>
        <Match when={props.isStopped}>
          <MinusIcon size="sm" />
        </Match>
      </Switch>
      <span classList={{ 'agent-activity-label': isNow() }}>
        {isNow() ? (props.step.activeText ?? props.step.text) : props.step.text}
      </span>
    </li>
  );
};

/** What the agent has planned, and how far it has come. */
export const TaskList = (props: { row: AgentMessage }) => {
  const { t } = useText();
  const steps = createMemo(() => props.row.plan?.steps ?? []);
  const done = (): number => steps().filter(({ status }) => status === 'completed').length;
  const isStopped = (): boolean => props.row.plan?.stopped === true;
  const [isOpen, setOpen] = createSignal(props.row.streaming === true);
  const now = () => steps().find(({ status }) => status === 'in_progress') ?? steps().find(({ status }) => status === 'pending');
  const title = (): string => {
    if (done() === steps().length) return t('chat.taskList.done');
    const step = now();
    return step ? (step.activeText ?? step.text) : t('chat.taskList.title');
  };
  return (
    <section class="task-list" data-chat-search-message={props.row.id} aria-label={t('chat.taskList.title')}>
      <button type="button" class="task-list-head" aria-expanded={isOpen()} onClick={() => setOpen(!isOpen())}>
        <progress
          class="task-list-ring"
          value={done()}
          max={steps().length}
          aria-label={t('chat.taskList.summary', { done: done(), total: steps().length })}
          style={{ '--done': done() / Math.max(1, steps().length) }}
        />
        <span class="task-list-title">{title()}</span>
        <span class="task-list-count">{t('chat.taskList.count', { done: done(), total: steps().length })}</span>
        <Show when={isOpen()} fallback={<ChevronRightIcon size="sm" />}>
          <ChevronDownIcon size="sm" />
        </Show>
      </button>
      <Show when={isOpen()}>
        <Show when={props.row.plan?.explanation}>{(explanation) => <p class="task-list-explanation">{explanation()}</p>}</Show>
        <ol class="task-list-steps">
          <For each={steps()}>{(step) => <Step step={step} isStopped={isStopped()} />}</For>
        </ol>
      </Show>
    </section>
  );
};
