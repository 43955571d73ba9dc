/** The marks that a format puts around a text. */
import type { TextEdit, TextEditor } from './text-editor.ts';

export const TEXT_FORMATS = ['bold', 'italic', 'code', 'strike', 'link'] as const;
export type TextFormat = (typeof TEXT_FORMATS)[number];

const LINK_PLACEHOLDER = 'https://';

/** Code keeps its own backticks when the marks are longer than any run of them. */
const codeMarks = (selected: string): readonly [string, string] => {
  const longest = Math.max(0, ...(selected.match(/`+/g) ?? []).map(({ length }) => length));
  const marks = '`'.repeat(longest + 1);
  const space = selected.startsWith('`') || selected.endsWith('`') ? ' ' : '';
  return [marks + space, space + marks];
};

const marksOf = (format: TextFormat, selected: string): readonly [string, string] => {
  switch (format) {
    case 'bold':
      return ['**', '**'];
    case 'italic':
      return ['*', '*'];
    case 'strike':
      return ['~~', '~~'];
    case 'code':
      return codeMarks(selected);
    case 'link':
      return ['[', `](${LINK_PLACEHOLDER})`];
  }
};

/** Leaves the text selected inside the marks; of a link, the address that is to be written. */
export const formatEdit = (format: TextFormat, { text, range: { start, end } }: Pick<TextEditor, 'text' | 'range'>): TextEdit => {
  const selected = text.slice(start, end);
  const [before, after] = marksOf(format, selected);
  const inside = start + before.length;
  const address = inside + selected.length + ']('.length;
  const select =
    format === 'link' && selected !== ''
      ? { anchor: address, focus: address + LINK_PLACEHOLDER.length }
      : { anchor: inside, focus: inside + selected.length };
  return { start, end, text: before + selected + after, select };
};

const KEYS: Readonly<Record<string, TextFormat>> = { b: 'bold', i: 'italic', e: 'code' };

/** The format of a key; `isMac`: with the Command key, since Control moves the cursor there. */
export const formatOfKey = (event: KeyboardEvent, isMac: boolean): TextFormat | null => {
  const hasModifier = isMac ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
  if (!hasModifier || event.altKey) return null;
  const key = event.key.toLowerCase();
  if (event.shiftKey) return key === 'x' ? 'strike' : null;
  return KEYS[key] ?? null;
};
