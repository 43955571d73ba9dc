/*
 * Folds the steps of a turn into one clickable line and shows the whole list below it when open.
 * stepsSummary builds the parts of the line from the steps alone, apart from a time that is passed
 * in ready to read. The component takes that time and the count of failures from the facts, and
 * joins it all with dots.
 */
import { ChevronDownIcon, ChevronRightIcon } from '@tevu/ui/icon.tsx';
import { type TextValue, useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { StepList, type StepListProps } from './step-list.tsx';
import { useDuration } from './step-times.ts';
import type { TurnFacts, TurnStep } from './turn-steps.ts';

const memoryCounts = {
  saved: 'chat.steps.memorySaved',
  updated: 'chat.steps.memoryUpdated',
  forgotten: 'chat.steps.memoryForgotten',
  notChanged: 'chat.steps.memoryNotChanged',
} as const;

/** A finished turn in a few words: how much it did, how long it took, what the agent will remember. */
export const stepsSummary = (steps: readonly TurnStep[], { t, format, sourceText }: TextValue, time?: string): string[] => {
  // Memory entries are told in their own part of the line, so they do not count as steps. Declined
  // tools do count here and are named again after the time.
  const count = steps.filter(({ kind }) => kind !== 'memory' && kind !== 'memory-summary').length;
  const declined = steps.filter((step) => step.kind === 'tool' && step.status === 'declined').length;
  const changes = steps.flatMap((step) => (step.kind === 'memory' ? [step.change.action] : []));
  // The key order of memoryCounts sets the order of the words, not the order of the changes:
  // forgotten, saved, saved gives two saved, then one forgotten. Actions with no change are left
  // out.
  const counts = (Object.keys(memoryCounts) as (keyof typeof memoryCounts)[]).flatMap((action) => {
    const number = changes.filter((change) => change === action).length;
    return number === 0 ? [] : [t(memoryCounts[action], { count: number })];
  });
  return [
    ...(count > 0 ? [t('chat.steps.count', { count })] : []),
    ...(time === undefined ? [] : [time]),
    ...(declined > 0 ? [t('chat.steps.declinedCount', { count: declined })] : []),
    ...(counts.length > 0 ? [t('chat.steps.memory', { changes: format.list(counts) })] : []),
    ...steps.flatMap((step) => (step.kind === 'memory-summary' ? [sourceText(step.text)] : [])),
  ];
};

interface TurnSummaryProps extends Omit<StepListProps, 'isLive'> {
  readonly facts?: TurnFacts | undefined;
  readonly startsOpen: boolean;
}

/** Above the answer of a turn: what the agent did for it. */
export const TurnSummary = (props: TurnSummaryProps) => {
  const text = useText();
  const duration = useDuration();
  // Read once, at creation: a later change of startsOpen does not open or close what the person
  // sees.
  const [isOpen, setOpen] = createSignal(props.startsOpen);
  const time = () => (props.facts && props.facts.durationMs >= 1000 ? duration(props.facts.durationMs) : undefined);
  const failed = () => {
    const { failed: count = 0, isCapped = false } = props.facts ?? {};
    // Gives false at a count of 0, which hides the part along with its dot. A capped turn uses
    // other words, since its count may be too low.
    return count > 0 && text.t(isCapped ? 'chat.steps.failedCountCapped' : 'chat.steps.failedCount', { count });
  };
  return (
    <div class="turn-summary">
      <button type="button" class="turn-summary-line" aria-expanded={isOpen()} onClick={() => setOpen(!isOpen())}>
        {stepsSummary(props.steps, text, time()).join(' · ')}
        <Show when={failed()}>
          {(words) => (
            <>
              {' · '}
              <span class="step-failed">{words()}</span>
            </>
          )}
        </Show>
        <Show when={isOpen()} fallback={<ChevronRightIcon size="sm" />}>
          <ChevronDownIcon size="sm" />
        </Show>
      </button>
      <Show when={isOpen()}>
        <StepList steps={props.steps} agentName={props.agentName} readDetail={props.readDetail} />
      </Show>
    </div>
  );
};
