/*
 * Keeps the undo memory of a field as small replacements instead of whole texts. A change is
 * recorded as a step or joined to the last one, and undo and redo move steps between two stacks.
 * They only return the step: the caller applies it, and must not record it again, since recording
 * empties the redo stack.
 */
import type { TextSelection } from './field-content.ts';

/** One place of a text that changed. */
export interface TextChange {
  readonly at: number;
  readonly removed: string;
  readonly inserted: string;
}
interface Step extends TextChange {
  readonly before: TextSelection;
  readonly after: TextSelection;
}

const STEPS = 500;
/** After a pause, typing begins a new step. */
const PAUSE_MS = 1000;

/**
 * Strips the common start, then the common end: "abc" to "abxc" gives "x" inserted at 2.
 */
export const changeBetween = (old: string, next: string): TextChange | null => {
  if (old === next) return null;
  const shorter = Math.min(old.length, next.length);
  let at = 0;
  while (at < shorter && old.charCodeAt(at) === next.charCodeAt(at)) at += 1;
  let same = 0;
  // The end must not reach into the common start: from "aa" to "aaa" the start takes both letters,
  // `same` stays 0, and one "a" is inserted at 2.
  while (same < shorter - at && old.charCodeAt(old.length - 1 - same) === next.charCodeAt(next.length - 1 - same)) same += 1;
  return { at, removed: old.slice(at, old.length - same), inserted: next.slice(at, next.length - same) };
};

/**
 * Two units leave room for a character that is a surrogate pair.
 */
const isOneKey = ({ removed, inserted }: TextChange): boolean => removed.length + inserted.length <= 2;

/** Typing and deleting go back word by word, everything else step by step. */
const joined = (last: Step, next: Step): Step | null => {
  if (!isOneKey(next)) return null;
  const isTyping = next.removed === '' && last.at + last.inserted.length === next.at && last.inserted !== '';
  if (isTyping) {
    // The space still joins "one", but the "t" of "two" behind it begins a new step.
    const beginsWord = /\s$/.test(last.inserted) && !/^\s/.test(next.inserted);
    return beginsWord ? null : { ...last, inserted: last.inserted + next.inserted, after: next.after };
  }
  // Fits Backspace, where each removal ends at the place where the last one began.
  const isDeleting = next.inserted === '' && last.inserted === '' && next.at + next.removed.length === last.at;
  return isDeleting ? { ...last, at: next.at, removed: next.removed + last.removed, after: next.after } : null;
};

/** What a person did in a field, for undo. The browser's own memory knows nothing of tokens. */
export class EditHistory {
  #done: Step[] = [];
  #undone: Step[] = [];
  #lastAt = 0;

  record(step: Step): void {
    const now = performance.now();
    const last = this.#done.at(-1);
    const whole = last && now - this.#lastAt < PAUSE_MS ? joined(last, step) : null;
    this.#done = whole ? [...this.#done.slice(0, -1), whole] : [...this.#done, step].slice(-STEPS);
    this.#undone = [];
    this.#lastAt = now;
  }

  undo(): Step | undefined {
    const step = this.#done.pop();
    if (step) this.#undone.push(step);
    // Counts as a pause, so that typing after an undo does not join the step that is now last.
    this.#lastAt = 0;
    // A mirrored copy: "x" inserted at 2 comes back as "x" removed at 2. The stored step stays
    // unchanged for redo.
    return step && { ...step, removed: step.inserted, inserted: step.removed, before: step.after, after: step.before };
  }

  redo(): Step | undefined {
    const step = this.#undone.pop();
    if (step) this.#done.push(step);
    this.#lastAt = 0;
    return step;
  }

  clear(): void {
    this.#done = [];
    this.#undone = [];
  }
}
