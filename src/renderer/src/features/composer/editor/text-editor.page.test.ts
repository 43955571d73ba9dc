/*
 * Drives a `TextEditor` in the browser with key presses and input method steps, then compares its
 * text and range with what is expected. Every test gets a new field and editor; text and cursor
 * are set and read back with "|" as the mark. In the text a token is as long as its marker, while
 * the field shows just its name, and the last test checks after each press that the two still
 * agree.
 */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { inlineMarkers, serializeChatTagReference } from '@tevu/contracts/message-markers';
import type {} from '@vitest/browser-playwright';
import { beforeEach, describe, expect, it } from 'vitest';
import { cdp, userEvent } from 'vitest/browser';
import { TextEditor } from './text-editor.ts';

const ann = serializeChatTagReference('agent', 'Ann', 'agent-1');
/**
 * A line break, parentheses and brackets in the name must not end the marker early.
 */
const quote = serializeChatTagReference('quote', 'Two lines,\n(one [bracket])', 'message-1');

let field: HTMLElement;
let editor: TextEditor;
let shortened = 0;
beforeEach(() => {
  shortened = 0;
  field = document.createElement('div');
  // Otherwise the browser would collapse the line breaks and runs of spaces in the text nodes.
  field.style.whiteSpace = 'pre-wrap';
  document.body.replaceChildren(field);
  // A bare span is enough, as `FieldContent` sets `contentEditable` and `data-marker` itself. It
  // must show exactly the name, because the last test counts its length.
  const drawToken = ({ name }: { name: string }) => Object.assign(document.createElement('span'), { textContent: name });
  editor = new TextEditor(field, drawToken, {
    onChange: () => {},
    // A bare line break, so that no list goes on by itself in these cases.
    onLineBreak: () => editor.insert('\n'),
    onShortened: () => {
      shortened += 1;
    },
  });
  // Key presses go to the element that has the focus.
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
    ['leaves the line break before a token', `Ask\n${ann}|`, '{Backspace}', 'Ask\n|'],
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
    // One undo must bring back the whole text: both letters of "Hi" are one step, and a token
    // returns with its full marker. Where the keys only moved the cursor, there is nothing to
    // undo.
    await keys('{Control>}z{/Control}');
    expect(editor.text).toBe(before.replaceAll('|', ''));
  });
});

describe('input methods', () => {
  // Speaks to the browser's debugging protocol, since plain key presses start no input method.
  // Each step replaces the one before, and the last text is then committed.
  const compose = async (...steps: string[]) => {
    for (const text of steps) {
      await cdp().send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
    }
    await cdp().send('Input.insertText', { text: steps.at(-1) ?? '' });
  };

  it.each([
    ['beside tokens', `${ann}|${quote}`, `${ann}日本|${quote}`],
    ['over a selected token', `Ask |${ann}|!`, 'Ask 日本|!'],
    ['on an empty last line', 'One\n|', 'One\n日本|'],
    ['in the empty field', '|', '日本|'],
  ])('compose %s as one step', async (_name, before, after) => {
    write(before);
    await compose('に', 'にほ', 'にほん', '日本');
    expect(written()).toBe(after);
    // The states in between, such as "にほ", must not become steps of their own.
    await keys('{Control>}z{/Control}');
    expect(editor.text).toBe(before.replaceAll('|', ''));
  });
});

it('takes only what has room, with whole tokens, and says so', () => {
  // Leaves room for one token and 3 characters. "ab" and the first token fit with 1 to spare; the
  // second token does not, and is left out whole. The "c" behind it is dropped too, although it
  // alone would have had room.
  write(`${'x'.repeat(INPUT_LIMITS.messageText - ann.length - 3)}|`);
  editor.insert(`ab${ann}${ann}c`);
  expect(editor.text.endsWith(`xab${ann}`)).toBe(true);
  expect(shortened).toBe(1);
});

it('never splits a token, whatever keys are pressed, and undoes all of it', async () => {
  const start = `Ask ${ann} about ${quote}${ann}\n\nand **this**.\n`;
  const pressable = [
    ...['a', 'b ', '{Enter}', '{Backspace}', '{Backspace}', '{Delete}', '{ArrowLeft}', '{ArrowRight}', '{ArrowUp}', '{End}'],
    ...['{Shift>}{ArrowLeft}{ArrowLeft}{/Shift}', '{Shift>}{ArrowDown}{/Shift}', '{Control>}{Backspace}{/Control}'],
    ...['{Control>}{Delete}{/Control}', '{Control>}z{/Control}', '{Control>}y{/Control}', '{Control>}{ArrowLeft}{/Control}'],
  ];
  // A fixed seed gives the same keys in each run, so a failure can be repeated.
  let seed = 7;
  const random = (below: number): number => {
    // The product stays below 2 to the power of 53, so the remainder is exact.
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  write(`${start}|`);
  const pressed: string[] = [];
  for (let press = 0; press < 200; press += 1) {
    const key = pressable[random(pressable.length)] ?? '';
    pressed.push(key);
    await keys(key);
    const where = pressed.slice(-4).join(' ');
    const tokens = [...field.querySelectorAll<HTMLElement>('[data-marker]')].map(({ dataset }) => dataset.marker);
    // The markers read from the text and those that the tokens carry must be the same, in the same
    // order. A split token would show up as a difference here.
    expect(
      inlineMarkers(editor.text).map(({ start: from, end }) => editor.text.slice(from, end)),
      where,
    ).toEqual(tokens);
    // For each marker its written length is taken off and the length of its name added. The line
    // break element at the end adds nothing to `textContent`.
    expect(field.textContent?.length, where).toBe(
      inlineMarkers(editor.text).reduce(
        (length, { name, start: from, end }) => length - (end - from) + name.length,
        editor.text.length,
      ),
    );
  }
  // A press changes the text at most twice, as "b " does, so 200 presses make no more than 400
  // steps. That is within what the history keeps, and the undos left over must change nothing.
  for (let step = 0; step < 500; step += 1) editor.undo();
  expect(editor.text).toBe(start);
});
