/*
 * Draws the answer of a finished task as a head with icon, title and state, and under it the
 * message body once the head is clicked. It takes the title and status from the result and the
 * body from the row, and borrows the classes and state texts of the subagent list.
 */
import type { AgentTaskResult } from '@tevu/contracts/queue';
import { MessageBody } from '@tevu/ui/features/message-text/message-body.tsx';
import { CircleCheckIcon, CircleXIcon, MinusIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import type { AgentMessage } from '../../model/agent-message.ts';
import './subagent-group.css';

const icons = { completed: CircleCheckIcon, failed: CircleXIcon, interrupted: MinusIcon };

/** A thread that the agent started beside this chat has answered. */
export const TaskResultRow = (props: { row: AgentMessage; result: AgentTaskResult }) => {
  const { t } = useText();
  const [isOpen, setOpen] = createSignal(false);
  const status = () => props.result.status;
  // The state texts have no word for interrupted, so that status reads the one for stopped. The
  // icon and data-state keep the raw value: interrupted shows MinusIcon with data-state
  // interrupted beside the label for stopped.
  const state = (): string =>
    t(`chat.subagents.state.${status() === 'interrupted' ? 'stopped' : (status() as 'completed' | 'failed')}`);
  return (
    <div class="subagent-group" data-chat-search-message={props.row.id}>
      <button
        type="button"
        class="subagent-head"
        aria-expanded={isOpen()}
        aria-label={t('chat.taskResult.open', { title: props.result.title, state: state() })}
        onClick={() => setOpen(!isOpen())}
      >
        <span class="subagent-status" data-state={status()}>
          <Dynamic component={icons[status()]} size="sm" />
        </span>
        <b>{props.result.title}</b>
        <span class="subagent-line" data-state={status()}>
          {state()}
        </span>
      </button>
      <Show when={isOpen()}>
        <div class="subagent-detail">
          <MessageBody message={props.row} />
        </div>
      </Show>
    </div>
  );
};
