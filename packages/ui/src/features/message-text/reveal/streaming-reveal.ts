import { type Accessor, createEffect, createSignal, on, onCleanup } from 'solid-js';
import { nextStreamingReveal, type RevealState } from './next-reveal.ts';

const stepMs = 50;
const catchUpMs = 400;
/** A step takes at most this part of the time, so a long answer leaves room for everything else. */
const mostShare = 0.25;

export interface Revealed {
  readonly text: string;
  /** More of it comes, from the agent or from what has arrived already. */
  readonly isGrowing: boolean;
}

/**
 * The part of a streamed text that a person sees by now. What stood there when the view was made, and texts that were not
 * streamed, show at once.
 */
export const createStreamingReveal = (text: Accessor<string>, streaming: Accessor<boolean>): Accessor<Revealed> => {
  const [revealed, setRevealed] = createSignal<Revealed>({ text: text(), isGrowing: streaming() });
  let state: RevealState = { length: text().length, budget: 0 };
  let timer: number | undefined;
  let isAtWork = false;

  const step = (): void => {
    const start = performance.now();
    const target = text();
    state = nextStreamingReveal({ ...state, target, stepMs, catchUpMs, streaming: streaming() });
    const isGrowing = streaming() || state.length < target.length;
    setRevealed((before) => {
      const shown = target.slice(0, state.length);
      return before.text === shown && before.isGrowing === isGrowing ? before : { text: shown, isGrowing };
    });
    isAtWork = state.length < target.length;
    const spent = performance.now() - start;
    if (isAtWork) timer = window.setTimeout(step, Math.max(stepMs - spent, spent / mostShare));
  };

  createEffect(
    on(
      [text, streaming],
      ([target, isStreaming]) => {
        const isContinued = target.startsWith(revealed().text);
        if (isContinued && (isStreaming || revealed().isGrowing)) {
          if (!isAtWork) step();
          return;
        }
        // Another text took its place.
        clearTimeout(timer);
        isAtWork = false;
        state = { length: target.length, budget: 0 };
        setRevealed({ text: target, isGrowing: isStreaming });
      },
      { defer: true },
    ),
  );
  onCleanup(() => clearTimeout(timer));
  return revealed;
};
