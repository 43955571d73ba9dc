import { useText } from '@tevu/ui/text.tsx';
import { createSignal, For, Show } from 'solid-js';
import type { ReadStepDetail } from './step-detail.tsx';
import './step-list.css';
import { StepRow } from './step-row.tsx';
import type { TurnStep } from './turn-steps.ts';

const FIRST_SHOWN = 12;
const SHOWN_MORE = 100;

export interface StepListProps {
  readonly steps: readonly TurnStep[];
  readonly agentName: (agentId: string) => string;
  readonly readDetail?: ReadStepDetail | undefined;
  /** The turn still runs: the newest steps matter. */
  readonly isLive?: boolean | undefined;
}

export const StepList = (props: StepListProps) => {
  const { t, format } = useText();
  const [limit, setLimit] = createSignal(FIRST_SHOWN);
  const hidden = () => Math.max(0, props.steps.length - limit());
  // By id: a step that changes keeps its element, and with it whatever is open there.
  const shownIds = () => (props.isLive ? props.steps.slice(-limit()) : props.steps.slice(0, limit())).map(({ id }) => id);
  const more = () => (
    <Show when={hidden() > 0}>
      <li>
        <button type="button" class="agent-steps-more" onClick={() => setLimit(limit() + SHOWN_MORE)}>
          {t('chat.steps.showMore', { count: Math.min(SHOWN_MORE, hidden()), left: format.number(hidden()) })}
        </button>
      </li>
    </Show>
  );
  return (
    <ol class="step-list">
      <Show when={props.isLive}>{more()}</Show>
      <For each={shownIds()}>
        {(id) => (
          <Show when={props.steps.find((step) => step.id === id)}>
            {(step) => <StepRow step={step()} agentName={props.agentName} readDetail={props.readDetail} />}
          </Show>
        )}
      </For>
      <Show when={!props.isLive}>{more()}</Show>
    </ol>
  );
};
