/** Markdown lists that go on by themselves when a person begins a new line. */
import type { TextEdit } from './text-editor.ts';

/** Marker of an item: indentation, then a bullet or a number with its delimiter, spacing, and the box of a task. */
const LIST_ITEM = /^([ \t]*)(?:([-*+])|(\d{1,9})([.)]))([ \t]+|$)(\[[ xX]\](?:[ \t]|$))?/;
const THEMATIC_BREAK = /^ {0,3}([-*_])(?:[ \t]*\1){2,}[ \t]*$/;
/** What stands before the fence (an item's marker, too), its marks, and the rest of the line. */
const CODE_FENCE = /^([ \t]*(?:(?:[-*+]|\d{1,9}[.)])[ \t]+)*)(`{3,}|~{3,})(.*)$/;

const indentationOf = (line: string): number => line.length - line.trimStart().length;
const isBlank = (line: string): boolean => line.trim() === '';

/** Whether the last line of a text belongs to a fenced block of code. The line that opens one does. */
export const isInsideCode = (text: string): boolean => {
  let fence: { readonly marks: string; readonly itemIndent: number } | null = null;
  let itemIndent = 0;
  for (const line of text.split('\n')) {
    const indent = indentationOf(line);
    // The end of a list item ends the code in it.
    if (fence && fence.itemIndent > 0 && !isBlank(line) && indent < fence.itemIndent) fence = null;
    if (!fence) {
      const item = LIST_ITEM.exec(line);
      if (item) itemIndent = item[0].length - (item[6]?.length ?? 0);
      else if (!isBlank(line) && indent < itemIndent) itemIndent = 0;
    }
    const [, lead = '', marks = '', rest = ''] = CODE_FENCE.exec(line) ?? [];
    if (marks === '') continue;
    if (fence) {
      const closes = lead.length === indent && marks[0] === fence.marks[0] && marks.length >= fence.marks.length && isBlank(rest);
      if (closes) fence = null;
    } else if (!(marks.startsWith('`') && rest.includes('`'))) {
      fence = { marks, itemIndent: lead.length > indent ? lead.length : indent >= itemIndent ? itemIndent : 0 };
    }
  }
  return fence !== null;
};

interface Renumbering {
  readonly text: string;
  /** How far into the given lines something changed. */
  readonly length: number;
}

/** The items behind a new one count on from it, as long as they counted on before. */
const renumbered = (lines: string, indent: string, taken: number, delimiter: string): Renumbering => {
  let text = '';
  let length = 0;
  let walked = '';
  let expected = taken;
  for (const line of lines.split(/(?<=\n)/)) {
    const item = LIST_ITEM.exec(line.replace(/\n$/, ''));
    const isDeeper = indentationOf(line) > indent.length;
    if (!isBlank(line) && !isDeeper) {
      if (!item || item[1] !== indent || item[4] !== delimiter || Number(item[3]) !== expected) break;
      expected += 1;
      const number = indent.length + String(item[3]).length;
      text += walked + indent + expected;
      length += walked.length + number;
      walked = line.slice(number);
    } else walked += line;
  }
  return { text, length };
};

/** The edit that a new line makes in a list: the next item, or the end of the list behind an empty one. Null anywhere else. */
export const continueList = (text: string, caret: number): TextEdit | null => {
  const lineStart = text.lastIndexOf('\n', caret - 1) + 1;
  const nextBreak = text.indexOf('\n', caret);
  const lineEnd = nextBreak < 0 ? text.length : nextBreak;
  const line = text.slice(lineStart, lineEnd);
  const item = LIST_ITEM.exec(line);
  if (!item || caret < lineStart + item[0].length || THEMATIC_BREAK.test(line) || isInsideCode(text.slice(0, lineEnd)))
    return null;

  const [marker, indent = '', bullet, number, delimiter, spacing, task] = item;
  if (isBlank(line.slice(marker.length))) return { start: lineStart, end: lineEnd, text: '' };

  const next = number === undefined ? bullet : `${Number(number) + 1}${delimiter}`;
  const inserted = `\n${indent}${next}${spacing || ' '}${task ? '[ ] ' : ''}`;
  const behind = { anchor: caret + inserted.length, focus: caret + inserted.length };
  if (number === undefined || delimiter === undefined || nextBreak < 0) {
    return { start: caret, end: caret, text: inserted, select: behind };
  }
  const rest = renumbered(text.slice(lineEnd + 1), indent, Number(number) + 1, delimiter);
  if (rest.length === 0) return { start: caret, end: caret, text: inserted, select: behind };
  return {
    start: caret,
    end: lineEnd + 1 + rest.length,
    text: inserted + text.slice(caret, lineEnd + 1) + rest.text,
    select: behind,
  };
};
