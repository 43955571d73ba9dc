/**
 * The secret values that the program handles, and the search for them.
 *
 * The search knows each value by its first characters and its length, so a new value costs nothing but its own entry
 * however many there are, and a text is read once.
 */
import { markLength, REDACTED, REDACTED_LABEL } from './marks.ts';
import { isLabelWord } from './secret-names.ts';

/** A shorter value is registered only on demand, and found only where it is a whole token: "a" is no secret inside "data". */
const MIN_REGISTERED_SECRET_LENGTH = 8;
const OPENING_BRACKET = 91;
const START_LENGTH = 4;
const START_MASK = 0xfffff;

const registeredSecrets = new Set<string>();
/** The lengths of the values that share a start, longest first. */
const lengthsByStart = new Map<number, number[]>();
/** One bit for each start in use: most positions of a text are passed over by it. */
const startsInUse = new Uint32Array((START_MASK + 1) / 32);
/** For each first character of a short value, one bit for each length. */
const shortLengths = new Uint8Array(0x10000);

/** Folds in one more character; after four steps only the last four count. */
const nextStart = (start: number, code: number): number => ((start << 5) ^ code) & START_MASK;

const addForm = (form: string): void => {
  if (registeredSecrets.has(form)) return;
  registeredSecrets.add(form);
  if (form.length < MIN_REGISTERED_SECRET_LENGTH) {
    shortLengths[form.charCodeAt(0)]! |= 1 << form.length;
    return;
  }
  let start = 0;
  for (let index = 0; index < START_LENGTH; index++) start = nextStart(start, form.charCodeAt(index));
  startsInUse[start >>> 5]! |= 1 << (start & 31);
  const lengths = lengthsByStart.get(start);
  if (!lengths) lengthsByStart.set(start, [form.length]);
  else if (!lengths.includes(form.length)) {
    lengths.push(form.length);
    lengths.sort((one, other) => other - one);
  }
};

const PLAIN = /^[\w.!~*'()-]*$/;

const addValue = (value: string): void => {
  addForm(value);
  if (PLAIN.test(value)) return;
  addForm(JSON.stringify(value).slice(1, -1));
  try {
    addForm(encodeURIComponent(value));
  } catch {
    // Half a surrogate pair has no encoding.
  }
};

export interface RegisterOptions {
  /** Also takes values under 8 characters, such as a person's short password. */
  readonly allowShort?: boolean;
}

/** In order, for the search by beginnings; made anew when a value has come. */
let sortedForms: readonly string[] = [];
let longestForm = 0;

const formAtOrAfter = (text: string): string | undefined => {
  let [from, to] = [0, sortedForms.length];
  while (from < to) {
    const middle = (from + to) >>> 1;
    if (sortedForms[middle]! < text) from = middle + 1;
    else to = middle;
  }
  return sortedForms[from];
};

/** True of the empty text. */
const isSecretStart = (text: string): boolean => text === '' || formAtOrAfter(text)?.startsWith(text) === true;

/**
 * Streamed text comes in pieces, and a value can lie across two of them. Answers where the end of the text begins that may yet
 * become one, or the text's length.
 */
export const possibleSecretStart = (text: string): number => {
  if (sortedForms.length < registeredSecrets.size) {
    sortedForms = [...registeredSecrets].sort();
    longestForm = sortedForms.reduce((longest, { length }) => Math.max(longest, length), 0);
  }
  let start = Math.max(0, text.length - longestForm);
  while (!isSecretStart(text.slice(start))) start++;
  // A value can begin inside of another.
  for (let index = start - 1; index > start - longestForm && index >= 0; index--) {
    if (index + matchAt(text, index) > start) start = index;
  }
  return start;
};

type RegistrationListener = (values: readonly string[]) => void;
const listeners = new Set<RegistrationListener>();

/** From now on the values appear in no log line, nor in any other text that passes redaction. */
export const registerSecretValues = (values: readonly string[], { allowShort = false }: RegisterOptions = {}): void => {
  const minimum = allowShort ? 1 : MIN_REGISTERED_SECRET_LENGTH;
  const known = registeredSecrets.size;
  const secrets = values.filter((value) => value.length >= minimum);
  secrets.forEach(addValue);
  if (registeredSecrets.size > known) for (const listener of listeners) listener(secrets);
};
export const registerSecretValue = (value: string, options?: RegisterOptions): void => registerSecretValues([value], options);

/** Hands over every value, now and as they come: a worker thread that masks text registers them in its own memory. */
export const followRegisteredSecrets = (listener: RegistrationListener): (() => void) => {
  if (registeredSecrets.size > 0) listener([...registeredSecrets]);
  listeners.add(listener);
  return () => listeners.delete(listener);
};

// Scripts without letter case, such as Chinese, write words without spaces: each of their characters stands alone.
const CASED_OR_DIGIT = /[\p{Lu}\p{Ll}\p{Lt}\p{M}\p{N}\p{Cs}]/u;
const isTokenCharacter = (text: string, index: number): boolean => {
  const code = text.charCodeAt(index);
  if (code < 128) {
    return (code > 47 && code < 58) || (code > 64 && code < 91) || (code > 96 && code < 123) || code === 95 || code === 45;
  }
  // Beyond the ends of the text the code is no number.
  return code >= 128 && CASED_OR_DIGIT.test(text[index]!);
};

/** Whether a token may begin or end between two neighbours. */
const isTokenBorder = (text: string, index: number): boolean =>
  !(isTokenCharacter(text, index - 1) && isTokenCharacter(text, index));

const shortMatch = (text: string, start: number): number => {
  const lengths = shortLengths[text.charCodeAt(start)]!;
  if (lengths === 0 || !isTokenBorder(text, start)) return 0;
  for (let length = MIN_REGISTERED_SECRET_LENGTH - 1; length > 0; length--) {
    const end = start + length;
    if (
      lengths & (1 << length) &&
      end <= text.length &&
      isTokenBorder(text, end) &&
      registeredSecrets.has(text.slice(start, end))
    ) {
      return length;
    }
  }
  return 0;
};

const longMatch = (text: string, index: number, start: number): number => {
  if ((startsInUse[start >>> 5]! & (1 << (start & 31))) === 0) return 0;
  for (const length of lengthsByStart.get(start)!) {
    if (index + length <= text.length && registeredSecrets.has(text.slice(index, index + length))) return length;
  }
  return 0;
};

const matchAt = (text: string, index: number): number => {
  let start = 0;
  for (let offset = 0; offset < START_LENGTH; offset++) start = nextStart(start, text.charCodeAt(index + offset));
  return longMatch(text, index, start) || shortMatch(text, index);
};

/** Replaces each registered value together with the token that it is part of. */
export const markRegisteredSecrets = (text: string): string => {
  if (registeredSecrets.size === 0) return text;
  const parts: string[] = [];
  let copied = 0;
  let from = 0;
  let to = 0;
  const close = (): void => {
    if (to === 0) return;
    parts.push(text.slice(copied, from), isLabelWord(text.slice(from, to)) ? REDACTED_LABEL : REDACTED);
    copied = to;
  };
  let start = 0;
  for (let index = 0; index < START_LENGTH - 1; index++) start = nextStart(start, text.charCodeAt(index));
  let markEnd = 0;
  for (let index = 0; index < text.length; index++) {
    start = nextStart(start, text.charCodeAt(index + START_LENGTH - 1));
    if (index < markEnd) continue;
    const length = longMatch(text, index, start) || shortMatch(text, index);
    if (length === 0 && text.charCodeAt(index) === OPENING_BRACKET) markEnd = index + markLength(text, index);
    if (length === 0 || index + length <= to) continue;
    let first = index;
    while (first > to && isTokenCharacter(text, first - 1)) first--;
    let end = index + length;
    while (end < text.length && isTokenCharacter(text, end)) end++;
    if (to === 0 || first > to) {
      close();
      from = first;
    }
    to = end;
  }
  if (to === 0) return text;
  close();
  parts.push(text.slice(copied));
  return parts.join('');
};
