/**
 * How pages show that the application answers a question by itself after a while. The host sets the deadline; a page only tells how
 * much of it is left.
 */
const MINUTE_MS = 60_000;

export interface AutoPickRemaining {
  /** "choosing": the time is over. */
  readonly unit: 'minutes' | 'seconds' | 'choosing';
  readonly value: number;
}

/** The time of day, which stays steady when somebody sets the clock of the computer meanwhile. */
export const autoPickDisplayClock = (): (() => number) => {
  const offset = Date.now() - performance.now();
  return () => offset + performance.now();
};

export const autoPickRemaining = (deadline: string, now: number): AutoPickRemaining => {
  const left = Date.parse(deadline) - now;
  if (!(left > 0)) return { unit: 'choosing', value: 0 };
  return left > MINUTE_MS
    ? { unit: 'minutes', value: Math.ceil(left / MINUTE_MS) }
    : { unit: 'seconds', value: Math.ceil(left / 1000) };
};

/** Stands for the choice in a translated sentence, so that it can be drawn apart. */
export const CHOICE_MARK = '\u0001';
export const splitAutoPickChoice = (sentence: string, choice: string) => {
  const [before = '', ...after] = sentence.split(CHOICE_MARK);
  return { before, choice, after: after.join(CHOICE_MARK) };
};

/** What screen readers say: "enter-" and the minutes at first, then at five minutes, at the last ones and at the end. */
export type AutoPickSpeechKey = 'armed' | 'choosing' | 'min-5' | 'min-1' | `enter-${number}`;

interface AutoPickMoment {
  readonly state: 'armed' | 'counting' | 'done';
  /** The person has asked for more time. */
  readonly waited: boolean;
  readonly at?: string | undefined;
  readonly now: number;
}
export const autoPickSpeechKey = ({ state, waited, at, now }: AutoPickMoment): AutoPickSpeechKey | null => {
  if (state === 'armed') return waited ? 'armed' : null;
  if (at === undefined) return null;
  const { unit, value } = autoPickRemaining(at, now);
  if (unit === 'choosing') return 'choosing';
  if (unit === 'seconds') return null;
  if (value === 5) return 'min-5';
  return value <= 2 ? 'min-1' : `enter-${value}`;
};

interface AutoPickSpeech {
  readonly nextKey: AutoPickSpeechKey | null;
  readonly previousKey: AutoPickSpeechKey | null;
  readonly now: number;
  readonly lastAt: number;
}
/** A countdown must not talk all the time. */
export const nextAutoPickSpeech = ({ nextKey, previousKey, now, lastAt }: AutoPickSpeech): AutoPickSpeechKey | null => {
  if (nextKey === null || nextKey === previousKey) return null;
  if (previousKey === null) return nextKey;
  if (nextKey.startsWith('enter-') && previousKey.startsWith('enter-')) return null;
  return now - lastAt < MINUTE_MS ? null : nextKey;
};

/** Agents mark the option that they recommend in its text. Only what is shown loses the mark: the agent gets its own text back. */
export const stripRecommendedLabel = (label: string): string =>
  label.replace(/\s*\(\s*recommended\s*\)\s*$/i, '').trim() || label;
