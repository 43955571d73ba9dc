/*
 * Draws a list of subagents in which a click on a row's head opens its prompt, steps and error.
 * The props flow down from the group to the rows, and a row keeps for itself only whether it is
 * open and a clock that ticks while its subagent works. The same status value picks the icon, the
 * label and the data-state for the styles, so a new status needs an entry in the icon map and a
 * text of its own.
 */
import type { ConversationSubagent } from '@tevu/contracts/turn-records';
import { CircleCheckIcon, CircleXIcon, LoaderCircleIcon, MinusIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import './step-list.css';
import { StepGlyph } from './step-glyph.tsx';
import './subagent-group.css';
import { createElapsed, useDuration } from './step-times.ts';

const icons = { running: LoaderCircleIcon, completed: CircleCheckIcon, failed: CircleXIcon, stopped: MinusIcon };

const SubagentStatus = (props: { status: ConversationSubagent['status'] }) => {
  const { t } = useText();
  return (
    <span class="subagent-status" data-state={props.status} role="img" aria-label={t(`chat.subagents.state.${props.status}`)}>
      <Dynamic component={icons[props.status]} size="sm" />
    </span>
  );
};

/** What it does now, or how it ended. */
const LiveLine = (props: { subagent: ConversationSubagent }) => {
  const { t } = useText();
  const step = () => {
    const { status, steps } = props.subagent;
    const last = steps.at(-1);
    // While it runs, the last step shows whatever its kind. Once it has completed or stopped, a
    // last step of kind text still shows, but a last tool step gives undefined and the line falls
    // back to the state. A failed one gives undefined, so no glyph stands beside its error.
    return status === 'running' || (status !== 'failed' && last?.kind === 'text') ? last : undefined;
  };
  const words = (): string => {
    const { status, error } = props.subagent;
    // With || an empty error or an empty step text also falls through to the state label, so the
    // line is not left blank.
    return (status === 'failed' ? error : step()?.text) || t(`chat.subagents.state.${status}`);
  };
  return (
    <span class="subagent-line" data-state={props.subagent.status}>
      <Show when={step()}>{(shown) => <StepGlyph kind={shown().kind} />}</Show>
      <span classList={{ 'agent-activity-label': props.subagent.status === 'running' }}>{words()}</span>
    </span>
  );
};

const Subagent = (props: { subagent: ConversationSubagent }) => {
  const { t } = useText();
  const duration = useDuration();
  const [isOpen, setOpen] = createSignal(false);
  // An end time turns the source into undefined, which clears the interval and sets the clock to
  // 0. From then on time() reads the two stored moments instead.
  const running = createElapsed(() => (props.subagent.endedAt === null ? Date.parse(props.subagent.startedAt) : undefined));
  const time = (): number => {
    const { startedAt, endedAt } = props.subagent;
    return endedAt === null ? running() : Date.parse(endedAt) - Date.parse(startedAt);
  };
  return (
    <li>
      <button
        type="button"
        class="subagent-head"
        aria-expanded={isOpen()}
        aria-label={t('chat.subagents.open', {
          title: props.subagent.title,
          state: t(`chat.subagents.state.${props.subagent.status}`),
        })}
        onClick={() => setOpen(!isOpen())}
      >
        <SubagentStatus status={props.subagent.status} />
        <b>{props.subagent.title || props.subagent.agentType}</b>
        <LiveLine subagent={props.subagent} />
        <Show when={time() >= 1000}>
          <time>{duration(time())}</time>
        </Show>
      </button>
      <Show when={isOpen()}>
        <div class="subagent-detail">
          <Show when={props.subagent.prompt}>{(prompt) => <p class="step-note">{prompt()}</p>}</Show>
          <ol class="step-list">
            <For each={props.subagent.steps}>
              {(step) => (
                <li class="step-line subagent-step">
                  <StepGlyph kind={step.kind} />
                  <span class="step-text">{step.text}</span>
                </li>
              )}
            </For>
          </ol>
          <Show when={props.subagent.error}>{(error) => <p class="step-failed">{error()}</p>}</Show>
        </div>
      </Show>
    </li>
  );
};

/** Helpers to which the agent has given a part of its work. */
export const SubagentGroup = (props: { messageId: string; subagents: readonly ConversationSubagent[] }) => {
  const { t } = useText();
  // By id: what is open stays open while they work.
  const ids = createMemo(() => props.subagents.map(({ id }) => id), undefined, {
    // The same ids in the same order keep the old array, so For has nothing to compare when just a
    // status or step changes. The Show inside hands down an accessor, so a new object with a known
    // id updates the props of the row that is there, and its isOpen survives.
    equals: (one, other) => one.join(' ') === other.join(' '),
  });
  return (
    <ul class="subagent-group" data-chat-search-message={props.messageId} aria-label={t('chat.subagents.label')}>
      <For each={ids()}>
        {(id) => (
          <Show when={props.subagents.find((one) => one.id === id)}>{(subagent) => <Subagent subagent={subagent()} />}</Show>
        )}
      </For>
    </ul>
  );
};
