/** The lines of a file change as a person reads them. */

export interface ChangeLine {
  readonly kind: 'added' | 'removed' | 'same' | 'gap';
  readonly number?: number;
  readonly text: string;
  /** The part of the line that differs from the one that it replaces. */
  readonly marked?: readonly [start: number, end: number];
}

const CONTEXT = 2;
const FIRST_SHOWN = 14;

const HUNK = /^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@/;
const KINDS: Readonly<Record<string, 'added' | 'removed'>> = { '+': 'added', '-': 'removed' };

const sameStart = (one: string, other: string): number => {
  let at = 0;
  while (at < one.length && at < other.length && one[at] === other[at]) at += 1;
  return at;
};
const turned = (text: string): string => [...text].reverse().join('');

/** Marks what is new in a line that takes another's place, unless next to nothing stayed. */
const markPair = (removed: ChangeLine, added: ChangeLine): readonly [ChangeLine, ChangeLine] => {
  const same = sameStart(removed.text, added.text);
  const sameEnd = sameStart(turned(removed.text.slice(same)), turned(added.text.slice(same)));
  const shorter = Math.min(removed.text.trim().length, added.text.trim().length);
  if ((same + sameEnd) * 2 < shorter) return [removed, added];
  // Whole words are easier to read than letters.
  const start = removed.text.slice(0, same).search(/[\p{L}\p{N}]*$/u);
  const end = sameEnd - (/^[\p{L}\p{N}]*/u.exec(removed.text.slice(removed.text.length - sameEnd))?.[0].length ?? 0);
  const mark = (line: ChangeLine): ChangeLine => ({ ...line, marked: [start, line.text.length - end] });
  return [mark(removed), mark(added)];
};

/** Lines that went and lines that came in their place, in pairs. */
const withMarks = (lines: readonly ChangeLine[]): ChangeLine[] => {
  const marked = [...lines];
  for (let at = 0; at < marked.length; at += 1) {
    if (marked[at]?.kind !== 'removed') continue;
    let added = at;
    while (marked[added]?.kind === 'removed') added += 1;
    let end = added;
    while (marked[end]?.kind === 'added') end += 1;
    for (let pair = 0; pair < Math.min(added - at, end - added); pair += 1) {
      [marked[at + pair], marked[added + pair]] = markPair(marked[at + pair]!, marked[added + pair]!) as [ChangeLine, ChangeLine];
    }
    at = end - 1;
  }
  return marked;
};

export const changeLines = (hunks: string): ChangeLine[] => {
  let [old, fresh] = [1, 1];
  const lines: ChangeLine[] = [];
  for (const line of hunks === '' ? [] : hunks.split('\n')) {
    const head = HUNK.exec(line);
    const kind = KINDS[line.charAt(0)];
    if (head) {
      [old, fresh] = [Number(head[1]), Number(head[2])];
      if (lines.length > 0) lines.push({ kind: 'gap', text: '' });
    } else if (kind === 'removed') lines.push({ kind, number: old++, text: line.slice(1) });
    else if (kind === 'added') lines.push({ kind, number: fresh++, text: line.slice(1) });
    else if (!line.startsWith('\\')) {
      lines.push({ kind: 'same', number: fresh++, text: line.replace(/^ /, '') });
      old += 1;
    }
  }
  return withMarks(lines);
};

/** The first change with a little of what stands around it. */
export const firstChange = (lines: readonly ChangeLine[]): readonly ChangeLine[] => {
  const isChange = ({ kind }: ChangeLine): boolean => kind === 'added' || kind === 'removed';
  const start = lines.findIndex(isChange);
  if (start < 0) return lines.slice(0, FIRST_SHOWN);
  const length = lines.slice(start).findIndex((line) => !isChange(line));
  const end = length < 0 ? lines.length : start + length + CONTEXT;
  const shown = lines.slice(Math.max(0, start - CONTEXT), Math.min(end, start + FIRST_SHOWN));
  const gap = shown.findIndex(({ kind }, index) => kind === 'gap' && index > 0);
  return gap < 0 ? shown : shown.slice(0, gap);
};
