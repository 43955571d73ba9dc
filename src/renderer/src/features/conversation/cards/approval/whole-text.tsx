/*
 * Shows a text cut to a few lines with a button that opens and closes it, and tells the parent
 * whenever some of it is hidden. What is hidden follows from two signals, whether the person has
 * opened it and whether the last measurement found an overflow, together with the number of lines
 * in the text.
 */
import { Button } from '@tevu/ui/button.tsx';
import { cx } from '@tevu/ui/cx.ts';
import { useText } from '@tevu/ui/text.tsx';
import { batch, createEffect, createSignal, createUniqueId, onCleanup, onMount, Show } from 'solid-js';
import './whole-text.css';

const SHOWN_LINES = 4;

export interface WholeTextProps {
  readonly text: string;
  readonly class?: string | undefined;
  /** Tells whether some of the text cannot be read now. */
  readonly onHiddenChange?: ((isHidden: boolean) => void) | undefined;
}

/** A text of which a few lines show until the person opens it. */
export const WholeText = (props: WholeTextProps) => {
  const { t } = useText();
  const id = createUniqueId();
  const [isExpanded, setExpanded] = createSignal(false);
  const [isClamped, setClamped] = createSignal(false);
  let words!: HTMLDivElement;
  // Five lines count as too long before anything is measured; a single long line that wraps is
  // only found by measuring.
  const hasHiddenLines = (): boolean => isClamped() || props.text.split('\n').length > SHOWN_LINES;
  const isHidden = (): boolean => !isExpanded() && hasHiddenLines();

  const measure = (): void => {
    // While open there is no cut to measure, so the last result stands and the button remains. The
    // spare pixel absorbs rounding: 81 against 80 is not clamped, 82 is.
    if (!isExpanded()) setClamped(words.scrollHeight > words.clientHeight + 1);
  };
  onMount(() => {
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(words);
    onCleanup(() => observer.disconnect());
  });
  createEffect(() => props.onHiddenChange?.(isHidden()));
  // A text that is gone hides nothing, so the parent must not keep the last true.
  onCleanup(() => props.onHiddenChange?.(false));

  return (
    <div class={cx('whole-text', props.class)}>
      <div ref={words} id={id} class="whole-text-words" data-clamped={isExpanded() ? undefined : isHidden() ? 'hides' : ''}>
        {props.text}
      </div>
      <Show when={isExpanded() || hasHiddenLines()}>
        <Button
          variant="link"
          size="xs"
          class="whole-text-toggle"
          aria-expanded={isExpanded()}
          aria-controls={id}
          onClick={() =>
            batch(() => {
              // Both change in one batch, so the effect above never reports a state in between.
              setExpanded((was) => !was);
              // Until it is measured again, nobody knows.
              setClamped(true);
            })
          }
        >
          {t(isExpanded() ? 'prompt.approval.hideFull' : 'prompt.approval.showFull')}
        </Button>
      </Show>
    </div>
  );
};
