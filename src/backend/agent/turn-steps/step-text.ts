/**
 * The part of a step's text that is kept: both of its ends, without secrets. What a cut may have split is thrown away, so that
 * not even half a secret stays. Only what lies near the ends is ever read, however long the text is.
 */
import { cutText } from '@tevu/contracts/clip-text';
import { countSecretMarks, redactOutputText } from '../../core/logger.ts';
import { LONGEST_SECRET } from '../../core/logging/masked-text.ts';

/** How much is kept of a long text, in UTF-16 units. */
const HEAD = 32_768;
const TAIL = 32_768;
const MARGIN = 2 * LONGEST_SECRET;
/** A cut prefers the end of a line that is no further away. */
const LINE_SEARCH = 512;

/** What of a text must be read: all of it, or its two ends. */
export interface ReadText {
  readonly head: string;
  readonly tail: string | null;
  readonly totalBytes: number;
}
export const readableText = (text: string): ReadText => {
  const totalBytes = Buffer.byteLength(text);
  if (text.length <= HEAD + TAIL + 2 * MARGIN) return { head: text, tail: null, totalBytes };
  return { head: text.slice(0, HEAD + MARGIN), tail: text.slice(-(TAIL + MARGIN)), totalBytes };
};

export interface KeptText {
  readonly text: string;
  readonly totalBytes: number;
  readonly secretsMasked: number;
  readonly isCut: boolean;
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: what a terminal obeys and nobody sees, and which could split a secret
const TERMINAL_CODES = /\x1b(?:\[[0-?]{0,64}[ -/]{0,8}[@-~]|\][^\x07\x1b]{0,4096}(?:\x07|\x1b\\)|[ -/]{0,8}[0-Z\\^-~])/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: they show nothing
const CONTROLS = /[\0-\x08\v\f\x0e-\x1f\x7f]/g;
/** An encoded file; no line of words is as long as that without a space. */
const ENCODED_DATA = /[\w+/=-]{2048,}/g;

const plainText = (text: string): string =>
  text
    .replace(TERMINAL_CODES, '')
    .replace(CONTROLS, '')
    .replace(ENCODED_DATA, (data) => `[${data.length} characters of data]`);

/** More than a trace of what no text holds: a file of another kind was read as one. */
export const isBinary = (text: string): boolean => {
  const start = text.slice(0, 4096);
  // biome-ignore lint/suspicious/noControlCharactersInRegex: that is what it looks for
  return start.includes('\0') || (start.match(/[\x01-\x08\x0e-\x1a\ufffd]/g)?.length ?? 0) > start.length / 10;
};

const startOf = (text: string, limit: number): string => {
  const cut = cutText(text, limit);
  const line = cut.lastIndexOf('\n');
  return text.length > limit && line >= limit - LINE_SEARCH ? cut.slice(0, line) : cut;
};
const endOf = (text: string, limit: number): string => {
  const start = Math.max(0, text.length - limit);
  const line = text.indexOf('\n', start);
  if (start > 0 && line >= 0 && line < start + LINE_SEARCH) return text.slice(line + 1);
  return text.slice(/^[\udc00-\udfff]/.test(text.charAt(start)) ? start + 1 : start);
};

export const keptText = ({ head, tail, totalBytes }: ReadText): KeptText => {
  const mask = (part: string) => redactOutputText(plainText(part));
  const masked = mask(head);
  if (tail === null && masked.length <= HEAD + TAIL) {
    return { text: masked, totalBytes, secretsMasked: countSecretMarks(masked), isCut: false };
  }
  const start = startOf(tail === null ? masked : masked.slice(0, -LONGEST_SECRET), HEAD);
  const end = endOf(tail === null ? masked : mask(tail).slice(LONGEST_SECRET), TAIL);
  const omitted = Math.max(1, totalBytes - Buffer.byteLength(start) - Buffer.byteLength(end));
  const text = `${start}\n[… ${omitted} bytes omitted …]\n${end}`;
  return { text, totalBytes, secretsMasked: countSecretMarks(text), isCut: true };
};
