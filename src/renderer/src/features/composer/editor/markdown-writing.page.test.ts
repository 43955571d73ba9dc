/*
 * Checks the edits for lists and formats without an editor, since both are computed from plain
 * text and offsets. One helper reads a text in which "|" marks the cursor or both ends of a
 * selection, the other carries out the edit and writes the marks back in, so each case is a pair
 * of readable texts.
 */
import { describe, expect, it } from 'vitest';
import { formatEdit, formatOfKey, type TextFormat } from './markdown-formats.ts';
import { continueList } from './markdown-lists.ts';
import type { TextEdit } from './text-editor.ts';

/**
 * One mark leaves `after` undefined and gives an empty range: "a |" is 2 to 2. Two marks give a
 * selection: "a |word| here" is 2 to 6. A text cannot hold a "|" of its own.
 */
const cursors = (marked: string) => {
  const [before = '', selected = '', after] = marked.split('|');
  const text = after === undefined ? before + selected : before + selected + after;
  return { text, range: { start: before.length, end: before.length + (after === undefined ? 0 : selected.length) } };
};
const applied = (text: string, { start, end, text: inserted, select }: TextEdit): string => {
  const next = text.slice(0, start) + inserted + text.slice(end);
  // Without `select` the cursor goes behind what was inserted, as when an empty item is taken
  // away.
  const { anchor, focus } = select ?? { anchor: start + inserted.length, focus: start + inserted.length };
  const marked = `${next.slice(0, anchor)}|${next.slice(anchor)}`;
  // The first mark has moved the rest by one, hence `focus + 1`. The anchor must not stand behind
  // the focus.
  return anchor === focus ? marked : `${marked.slice(0, focus + 1)}|${marked.slice(focus + 1)}`;
};

describe('a new line in a list', () => {
  // In the first case "2." and "3." counted on and move up by one, the indented line is passed
  // over, and "5." breaks the row and stays.
  it.each([
    [
      'counts on, and the items behind it too',
      '1. one|\n2. two\n\n   more\n3. three\n5. five',
      '1. one\n2. |\n3. two\n\n   more\n4. three\n5. five',
    ],
    ['takes the rest of the line along', ' - one |two', ' - one \n - |two'],
    ['ends behind an empty item', '- one\n- |\nthen', '- one\n|\nthen'],
    ['offers an empty box', '- [x] done|', '- [x] done\n- [ ] |'],
    ['leaves other lists alone', '9) nine|\n10. ten', '9) nine\n10) |\n10. ten'],
    ['goes on behind closed code', '- a\n  ```\n  x\n  ```\n- b|', '- a\n  ```\n  x\n  ```\n- b\n- |'],
    ['goes on behind code that ended with its item', '- ```\n  x\n- b|', '- ```\n  x\n- b\n- |'],
  ])('%s', (_name, before, after) => {
    const { text, range } = cursors(before);
    const edit = continueList(text, range.end);
    expect(edit && applied(text, edit)).toBe(after);
  });

  // The line that opens a block of code already belongs to it, and "* * *" looks like an item but
  // is a thematic break.
  it.each([
    ['inside the marker', '1|2. twelve'],
    ['in code', '```\n- a|'],
    ['where code begins', '- ```ts|'],
    ['at a thematic break', '* * *|'],
    ['in plain text', 'a - b|'],
  ])('is an ordinary one %s', (_name, marked) => {
    const { text, range } = cursors(marked);
    expect(continueList(text, range.end)).toBeNull();
  });
});

// Code gets one backtick more than its longest run, and a space where it begins or ends with one.
// An empty link leaves the cursor where its words go, not at the address.
it.each<[TextFormat, string, string]>([
  ['bold', 'a |word| here', 'a **|word|** here'],
  ['italic', 'a |', 'a *|*'],
  ['code', '|a `b` c|', '``|a `b` c|``'],
  ['code', '|`b`|', '`` |`b`| ``'],
  ['link', '|word|', '[word](|https://|)'],
  ['link', '|', '[|](https://)'],
])('writes %s around %s', (format, before, after) => {
  const { text, range } = cursors(before);
  expect(applied(text, formatEdit(format, { text, range }))).toBe(after);
});

it('takes only the keys of the computer at hand', () => {
  const key = (init: KeyboardEventInit) => new KeyboardEvent('keydown', init);
  expect(formatOfKey(key({ key: 'b', metaKey: true }), true)).toBe('bold');
  expect(formatOfKey(key({ key: 'b', ctrlKey: true }), true)).toBeNull();
  // Shift gives a capital "X", so this needs the key in lower case first.
  expect(formatOfKey(key({ key: 'X', ctrlKey: true, shiftKey: true }), false)).toBe('strike');
  // Control with Alt can be AltGr, which writes characters on many keyboards.
  expect(formatOfKey(key({ key: 'b', ctrlKey: true, altKey: true }), false)).toBeNull();
});
