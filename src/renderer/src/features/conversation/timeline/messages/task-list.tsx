/*
 * Shows an agent's plan as a head line with the progress, which opens to the list of steps.
 * TaskList keeps whether it is open and puts TaskLine into its head and a Step for each entry
 * below. TaskLine needs only the plan, so it can be used without the list. Count, title and ring
 * are derived from the statuses of the steps at each read, so they cannot drift from the plan.
 */
import type { ConversationPlanStep } from '@tevu/contracts/turn-records';
import {
  ChevronDownIcon,
  ChevronRightIcon,
  CircleCheckIcon,
  CircleDashedIcon,
  CircleIcon,
  MinusIcon,
  PinIcon,
} from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, For, Match, Show, Switch } from 'solid-js';
import type { AgentMessage, MessagePlan } from '../../model/agent-message.ts';
import { useChatView } from '../chat-view.ts';
import './task-list.css';

/**
 * The first matching icon wins. A completed step thus keeps its check mark in a stopped plan,
 * where the steps that were not completed get a minus; in a plan that goes on, a pending one falls
 * through to the plain circle.
 */
const Step = (props: { step: ConversationPlanStep; isStopped: boolean }) => {
  // A stopped plan can still hold a step marked 'in_progress'. It must not look as if it were
  // being worked on, so it loses the icon, the label class, aria-current and the active text.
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

/** How far a plan is: a ring, the step of the moment and the count. */
export const TaskLine = (props: { plan: MessagePlan }) => {
  const { t } = useText();
  const steps = () => props.plan.steps;
  const done = (): number => steps().filter(({ status }) => status === 'completed').length;
  // A step in progress goes before a pending one, wherever they stand. With completed, pending,
  // in_progress the third is taken; once that is completed, the second.
  const now = () => steps().find(({ status }) => status === 'in_progress') ?? steps().find(({ status }) => status === 'pending');
  const title = (): string => {
    if (done() === steps().length) return t('chat.taskList.done');
    // A plan whose remaining steps are neither in progress nor pending gets the general title.
    const step = now();
    return step ? (step.activeText ?? step.text) : t('chat.taskList.title');
  };
  // Two of four steps done give 0.5 for --done. The divisor is at least 1, so that a plan without
  // steps gives 0 and not NaN.
  return (
    <>
      <progress
        class="task-list-ring"
        value={done()}
        max={steps().length}
        aria-label={t('chat.taskList.summary', { done: done(), total: steps().length })}
        style={{ '--done': done() / Math.max(1, steps().length) }}
      />
      <span class="task-list-title">{title()}</span>
      <span class="task-list-count">{t('chat.taskList.count', { done: done(), total: steps().length })}</span>
    </>
  );
};

/** What the agent has planned, and how far it has come. */
export const TaskList = (props: { row: AgentMessage; plan: MessagePlan }) => {
  const { t } = useText();
  const { pins } = useChatView();
  const isPinned = () => pins.isPinned(props.row.id);
  // Only the first value comes from the row: a list that is drawn while its message streams starts
  // open. The end of the stream does not close it, and from then on only the reader's click
  // changes it.
  const [isOpen, setOpen] = createSignal(props.row.streaming === true);
  // Closing removes the explanation and the steps from the document, while the head with its
  // progress and the pin button stays.
  return (
    <section class="task-list" data-chat-search-message={props.row.id} aria-label={t('chat.taskList.title')}>
      <div class="task-list-head">
        <button type="button" aria-expanded={isOpen()} onClick={() => setOpen(!isOpen())}>
          <TaskLine plan={props.plan} />
          <Show when={isOpen()} fallback={<ChevronRightIcon size="sm" />}>
            <ChevronDownIcon size="sm" />
          </Show>
        </button>
        <Show when={pins.canPin()}>
          <IconButton
            size="icon-sm"
            label={t(isPinned() ? 'chat.actions.unpin' : 'chat.actions.pin')}
            aria-pressed={isPinned()}
            onClick={() => pins.toggle(props.row)}
          >
            <PinIcon />
          </IconButton>
        </Show>
      </div>
      <Show when={isOpen()}>
        <Show when={props.plan.explanation}>{(explanation) => <p class="task-list-explanation">{explanation()}</p>}</Show>
        <ol class="task-list-steps">
          <For each={props.plan.steps}>{(step) => <Step step={step} isStopped={props.plan.stopped} />}</For>
        </ol>
      </Show>
    </section>
  );
};
