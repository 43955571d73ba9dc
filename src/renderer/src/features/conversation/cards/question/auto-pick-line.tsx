/*
 * Draws the countdown to an automatic answer and speaks it at a few chosen moments. A clock signal
 * ticks each second and feeds two paths: `remaining` leads to the visible sentence, and the effect
 * asks auto-pick.ts whether something new is worth saying. The spoken text sits in a hidden status
 * element of its own, so the visible countdown can change without being read out each time.
 */
import type { AgentPromptQuestion, QuestionAutoPick } from '@tevu/contracts/prompts';
import { Button } from '@tevu/ui/button.tsx';
import { ClockIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSignal, onCleanup, onMount, Show, untrack } from 'solid-js';
import {
  type AutoPickSpeechKey,
  autoPickDisplayClock,
  autoPickRemaining,
  autoPickSpeechKey,
  CHOICE_MARK,
  nextAutoPickSpeech,
  splitAutoPickChoice,
  stripRecommendedLabel,
} from './auto-pick.ts';

interface AutoPickLineProps {
  readonly autoPick: QuestionAutoPick;
  readonly questions: readonly AgentPromptQuestion[];
  /** The countdown begins anew. */
  readonly onWait?: (() => void) | undefined;
}

/** Which answer the application gives by itself, and when. */
export const AutoPickLine = (props: AutoPickLineProps) => {
  const { t } = useText();
  // Made once, so that every reading uses the same offset and the time left can't jump when the
  // system clock is set.
  const clock = autoPickDisplayClock();
  const [now, setNow] = createSignal(clock());
  const [waited, setWaited] = createSignal(false);
  onMount(() => {
    const tick = (): void => void setNow(clock());
    const timer = setInterval(tick, 1000);
    // A window that nobody sees ticks seldom.
    addEventListener('focus', tick);
    // Fires on hiding as well as on showing; the extra tick only reads the clock again.
    document.addEventListener('visibilitychange', tick);
    onCleanup(() => {
      clearInterval(timer);
      removeEventListener('focus', tick);
      document.removeEventListener('visibilitychange', tick);
    });
  });

  const choice = (): string =>
    props.questions.length > 1 ? t('prompt.autoPick.choiceMany') : stripRecommendedLabel(props.autoPick.choices[0]?.label ?? '');
  // Each tick makes a new object, so equality goes by unit and value. In the minutes range the
  // sentence is thus rebuilt once a minute instead of every second. Null means that no deadline is
  // set yet.
  const remaining = createMemo(
    () => (props.autoPick.at === undefined ? null : autoPickRemaining(props.autoPick.at, now())),
    undefined,
    { equals: (one, other) => one?.unit === other?.unit && one?.value === other?.value },
  );
  const sentence = (shown: string): string => {
    const left = remaining();
    if (left === null) return t('prompt.autoPick.armed', { minutes: props.autoPick.minutes, choice: shown });
    if (left.unit === 'choosing') return t('prompt.autoPick.choosing', { choice: shown });
    return left.unit === 'seconds'
      ? t('prompt.autoPick.countingSeconds', { seconds: left.value, choice: shown })
      : t('prompt.autoPick.countingMinutes', { minutes: left.value, choice: shown });
  };
  // The sentence is built around the mark and split there, so the choice is never searched for in
  // translated text, where the same word might occur twice.
  const parts = createMemo(() => splitAutoPickChoice(sentence(CHOICE_MARK), choice()));

  const [said, setSaid] = createSignal('');
  // A plain variable, not a signal: the effect both reads and writes it, and must not run again
  // because of that.
  let last: { key: AutoPickSpeechKey | null; at: number } = { key: null, at: 0 };
  createEffect(() => {
    const { state, at } = props.autoPick;
    const nextKey = autoPickSpeechKey({ state, waited: waited(), at, now: now() });
    const key = nextAutoPickSpeech({ nextKey, previousKey: last.key, now: now(), lastAt: last.at });
    // `last` stays untouched when nothing is said, so a key held back by the one-minute pause is
    // tried again on later ticks while it still applies.
    if (key === null) return;
    last = { key, at: now() };
    setSaid(untrack(() => sentence(choice())));
  });

  return (
    <div class="auto-pick-line">
      <ClockIcon size="sm" />
      <span class="auto-pick-words">
        {parts().before}
        <b>{parts().choice}</b>
        {parts().after}
      </span>
      <Show when={props.onWait}>
        {(wait) => (
          <Button
            variant="ghost"
            size="xs"
            disabled={remaining()?.unit === 'choosing'}
            onClick={() => {
              // Without this, `autoPickSpeechKey` gives null for the `armed` state, and the new
              // start could not be spoken.
              setWaited(true);
              wait()();
            }}
          >
            {t('prompt.autoPick.wait')}
          </Button>
        )}
      </Show>
      <span class="tevu-visually-hidden" role="status">
        {said()}
      </span>
    </div>
  );
};
