import type {} from '@vitest/browser-playwright';
import { inlineMarkers, serializeChatTagReference } from '@tevu/contracts/message-markers';
import { beforeEach, describe, expect, it } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { FieldContent } from './field-content.ts';
import { TextEditor } from './text-editor.ts';

const ann = serializeChatTagReference('agent', 'Ann', 'agent-1');
const quote = serializeChatTagReference('quote', 'Two lines,\n(one [bracket])', 'message-1');

let field: HTMLElement;
let editor: TextEditor;
let shortened = 0;
beforeEach(() => {
  shortened = 0;
  field = document.createElement('div');
  field.style.whiteSpace = 'pre-wrap';
  document.body.replaceChildren(field);
  const drawToken = ({ name }: { name: string }) => Object.assign(document.createElement('span'), { textContent: name });
  editor = new TextEditor(field, drawToken, {
    onChange: () => {},
    onLineBreak: () => editor.insert('\n'),
    onShortened: () => {
      shortened += 1;
    },
  });
  field.focus();
});

/** "|" marks the cursor, "|…|" what is selected. */
const write = (text: string): void => {
  const [before = '', selected = '', after] = text.split('|');
  editor.reset(after === undefined ? before + selected : before + selected + after);
  editor.select({ anchor: before.length, focus: before.length + (after === undefined ? 0 : selected.length) });
};
const written = (): string => {
  const { start, end } = editor.range;
  const { text } = editor;
  return start === end
    ? `${text.slice(0, end)}|${text.slice(end)}`
    : `${text.slice(0, start)}|${text.slice(start, end)}|${text.slice(end)}`;
};
const keys = (pressed: string) => userEvent.keyboard(pressed);

describe('keys beside tokens', () => {
  it.each([
    ['types before a token', `|${ann}`, 'Hi', `Hi|${ann}`],
    ['types behind a token', `${ann}|`, 'Hi', `${ann}Hi|`],
    ['types between two tokens', `${ann}|${quote}`, 'x', `${ann}x|${quote}`],
    ['takes a whole token back', `Ask ${ann}|!`, '{Backspace}', 'Ask |!'],
    ['deletes a whole token forwards', `Ask |${ann}!`, '{Delete}', 'Ask |!'],
    ['deletes a token with the word key', `Ask ${ann}|`, '{Control>}{Backspace}{/Control}', 'Ask |'],
    ['replaces a selection that ends in a token', `A|sk ${ann}|!`, 'x', 'Ax|!'],
    ['leaves an empty line at the end', 'One|', '{Enter}', 'One\n|'],
    ['takes the last line break back', 'One\n|', '{Backspace}', 'One|'],
    ['types on the empty last line', 'One\n|', 'x', 'One\nx|'],
    ['empties the field', 'a|', '{Backspace}', '|'],
    ['walks over a token in one step', `${ann}|`, '{ArrowLeft}', `|${ann}`],
    ['walks between two tokens', `${ann}${quote}|`, '{ArrowLeft}', `${ann}|${quote}`],
    ['selects a token in one step', `|${ann}`, '{Shift>}{ArrowRight}{/Shift}', `|${ann}|`],
  ])('%s', async (_name, before, pressed, after) => {
    write(before);
    await keys(pressed);
    expect(written()).toBe(after);
    await keys('{Control>}z{/Control}');
    expect(editor.text).toBe(before.replaceAll('|', ''));
  });
});
