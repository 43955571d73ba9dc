import { type Accessor, createEffect, createSignal, on, onCleanup } from 'solid-js';
import { nextStreamingReveal, type RevealState } from './next-reveal.ts';

const stepMs = 50;
const catchUpMs = 250;
/** How long the rest of an answer takes that has ended. Its words come at an even pace, so none of them hurries. */
const finishMs = 200;
/** A step takes at most this part of the time, so a long answer leaves room for everything else. */
const mostShare = 0.25;
/** What a step should take at most, and the characters that it may always show. */
const stepBudget = 10;
const leastRoom = 200;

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
  let lastStep = 0;
  let nextStep = 0;
  let endedAt = Number.POSITIVE_INFINITY;
  /** How fast this computer draws this answer, in characters a millisecond. */
  let pace = leastRoom / stepBudget;

  const show = (next: RevealState): void => {
    state = next;
    const target = text();
    setRevealed({ text: target.slice(0, state.length), isGrowing: streaming() || state.length < target.length });
  };
  const step = (): void => {
    const start = performance.now();
    // Timers of a hidden window come late: then a step is as long as it took.
    const passed = Math.max(stepMs, Math.min(start - lastStep, catchUpMs));
    const before = state.length;
    const end = before + Math.max(leastRoom, Math.floor(pace * stepBudget));
    const isTooMuch = end < text().length;
    const target = isTooMuch ? text().slice(0, end) : text();
    // Whoever lags behind that far shows all that there is room for.
    const left = streaming() ? catchUpMs : Math.max(0, endedAt + finishMs - start);
    const catchUp = isTooMuch ? passed : left;
    const next = nextStreamingReveal({
      ...state,
      target,
      stepMs: passed,
      catchUpMs: catchUp,
      streaming: isTooMuch || streaming(),
    });
    const isSame = next.length === before && streaming();
    state = next;
    if (!isSame) show(next);
    const cost = performance.now() - start;
    if (next.length - before >= leastRoom / 2) pace = (pace + (next.length - before) / Math.max(cost, 0.1)) / 2;
    lastStep = start;
    nextStep = start + Math.max(isTooMuch ? 0 : stepMs, cost / mostShare);
    timer = undefined;
    // A word whose end is still to come waits for the agent, not for the clock.
    if (revealed().isGrowing && !isSame && state.length < text().length) schedule();
  };
  const schedule = (): void => {
    timer ??= window.setTimeout(step, Math.max(0, nextStep - performance.now()));
  };

  createEffect(
    on(
      [text, streaming],
      ([target, isStreaming]) => {
        if (isStreaming) endedAt = Number.POSITIVE_INFINITY;
        else endedAt = Math.min(endedAt, performance.now());
        if (target.startsWith(revealed().text) && (isStreaming || revealed().isGrowing)) return schedule();
        // Another text took its place.
        show({ length: target.length, budget: 0 });
      },
      { defer: true },
    ),
  );
  onCleanup(() => clearTimeout(timer));
  return revealed;
};
