/** How a streamed answer appears: in whole words, at a pace that follows the agent's. */

/** What holds when hardly anything waits. */
const MIN_CHARACTERS_PER_SECOND = 30;

/**
 * White space at the place, a word, and the white space that says that the word is whole. Some scripts have no spaces: there
 * each character is whole. Longer than sixty characters is no word but an address or data, and need not wait either.
 */
const unspaced = String.raw`\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmer}\p{sc=Myanmar}`;
const STREAMING_WORD = new RegExp(String.raw`\s*(?:[${unspaced}]|[^\s${unspaced}]{1,60}(?:\s+|(?=[${unspaced}]))|\S{60})`, 'uy');

export interface RevealState {
  /** So many characters are shown. */
  readonly length: number;
  /** What the next step has left over, or owes for a long word. */
  readonly budget: number;
}

export interface RevealInput extends RevealState {
  /** Everything that has come so far. */
  readonly target: string;
  readonly stepMs: number;
  /** How far the shown text may lag behind. */
  readonly catchUpMs: number;
  readonly streaming: boolean;
}

/** One step: the more waits, the more of it. The last word waits for its end while the agent still writes. */
export const nextStreamingReveal = (input: RevealInput): RevealState => {
  const { target, stepMs, catchUpMs, streaming } = input;
  const backlog = target.length - input.length;
  if (backlog <= 0) return { length: target.length, budget: 0 };
  const leastStep = (MIN_CHARACTERS_PER_SECOND * stepMs) / 1000;
  let budget = input.budget + (backlog * stepMs) / Math.max(catchUpMs, stepMs) + leastStep;
  let { length } = input;
  while (budget > 0) {
    STREAMING_WORD.lastIndex = length;
    const word = STREAMING_WORD.exec(target)?.[0];
    if (word === undefined) return { length: streaming ? length : target.length, budget: 0 };
    length += word.length;
    budget -= word.length;
  }
  return { length, budget: Math.max(budget, -leastStep) };
};
