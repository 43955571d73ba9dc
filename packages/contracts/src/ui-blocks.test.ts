/*
 * Checks cards from their spec to their kept state: which specs are taken, which answers fit them,
 * how answers survive the way through plain questions, and what a card in a message loses or is
 * refused for. Small builders make a valid card, and a test changes the one thing it is about.
 * Tables of taken values compare the result with the whole input, so a key that is silently
 * dropped or added fails them. Refusals are expected as null and not as a thrown error.
 */
import * as fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { isAgentPromptQuestion } from './prompts.ts';
import {
  uiBlockAnswersFromResponse,
  uiBlockFallbackQuestions,
  uiBlockOutcomeText,
  uiBlockResponseFromAnswers,
} from './ui-block-questions.ts';
import {
  conversationUiBlock,
  normalizeConversationUiBlock,
  type UiBlockResponse,
  validateUiBlockResponse,
} from './ui-block-state.ts';
import { normalizeUiBlockSpec, type UiBlockSpec, uiBlockActionIsPrivileged, uiBlockHasPrivilegedAction } from './ui-blocks.ts';

/**
 * The label falls back to the id, so in most cards here `yes` is both. `more` is spread last and
 * can add to a button or override it.
 */
const button = (id: string, label = id, more = {}) => ({ id, label, ...more });
const confirm = (more = {}) => ({ type: 'confirm', title: 'Send?', actions: [button('yes'), button('no')], ...more });
const choice = (more = {}) => ({ type: 'choice', title: 'Which?', options: [button('a'), button('b')], ...more });
const form = (...fields: unknown[]) => ({ type: 'form', title: 'Details', fields });
/**
 * Throws on a card that is refused, so that a mistake in a fixture shows up as such and is not
 * taken for the null that a test expects from an answer.
 */
const spec = (value: unknown): UiBlockSpec => {
  const read = normalizeUiBlockSpec(value);
  if (!read) throw new Error('The card of this test is not valid.');
  return read;
};

describe('a card', () => {
  // An unknown key is added to each card, and the result must equal the card without it: unknown
  // keys are dropped and do not cause a refusal.
  it.each([
    ['a value row may be empty', confirm({ fields: [{ label: 'To', value: '' }] })],
    [
      'several options start chosen',
      choice({ multiple: true, options: [button('a', 'A', { selected: true }), button('b', 'B', { selected: true })] }),
    ],
    ['a textarea that says it is not secret', form({ id: 'note', kind: 'textarea', label: 'Note', secret: false })],
    ['a leap day', form({ id: 'day', kind: 'date', label: 'Day', value: '2028-02-29' })],
  ])('is taken: %s', (_name, value) => expect(normalizeUiBlockSpec({ ...value, unknown: 1 })).toEqual(value));

  // The last two rows put their trouble under `junk`, a key that would otherwise be dropped. So
  // the size is judged on the value as it was given, and a BigInt, on which JSON.stringify throws,
  // must still end in null.
  it.each([
    ['no buttons', confirm({ actions: [] })],
    ['labels that look the same', confirm({ actions: [button('yes', 'Yes'), button('no', ' yes ')] })],
    ['an id that the application uses', confirm({ actions: [button('botId')] })],
    ['an id that is no ordinary key', form({ id: '__proto__', kind: 'text', label: 'Name' })],
    ['a label of blanks', confirm({ actions: [button('yes', ' ')] })],
    ['two select rows with one id', confirm({ fields: ['x', 'y'].map((label) => ({ label, select: 'to', options: ['a'] })) })],
    ['a select row that nobody can answer', confirm({ fields: [{ label: 'To', select: 'to', options: [] }] })],
    ['two chosen options of a single choice', choice({ options: ['a', 'b'].map((id) => button(id, id, { selected: true })) })],
    ['a secret that the card itself holds', form({ id: 'key', kind: 'text', label: 'Key', secret: true, value: 'abc' })],
    ['a secret textarea', form({ id: 'key', kind: 'textarea', label: 'Key', secret: true })],
    ['a value that is no option', form({ id: 'size', kind: 'select', options: ['S'], value: 'M' })],
    ['too much text', confirm({ junk: 'x'.repeat(70_000) })],
    ['text that JSON cannot hold', confirm({ junk: 1n })],
  ])('is refused: %s', (_name, value) => expect(normalizeUiBlockSpec(value)).toBeNull());

  it('keeps dangerous buttons for owner and admins', () => {
    // On a card marked as dangerous, the primary button needs the privilege and the plain `no`
    // does not, so anyone may still decline.
    const dangerous = spec(confirm({ danger: true, actions: [button('go', 'Go', { style: 'primary' }), button('no')] }));
    expect([uiBlockActionIsPrivileged(dangerous, 'go'), uiBlockActionIsPrivileged(dangerous, 'no')]).toEqual([true, false]);
    expect(uiBlockActionIsPrivileged(spec({ ...dangerous, danger: false }), 'go')).toBe(false);
    // A button with `confirm: true` is privileged by itself, without `danger` on the card.
    expect(uiBlockHasPrivilegedAction(spec(confirm({ actions: [button('go', 'Go', { confirm: true })] })))).toBe(true);
  });
});

/**
 * `key` is both secret and required, which lets the tests tell a fresh answer, where it must be
 * given, from a kept one, where it may be gone. `size` has no label, so its id serves as its name
 * in the texts expected below.
 */
const secretForm = form(
  { id: 'key', kind: 'text', label: 'Key', secret: true, required: true },
  { id: 'size', kind: 'select', options: ['S', 'M'] },
);
const toSend = confirm({ fields: [{ label: 'To', select: 'to', options: ['Ada', 'Bo'] }] });

describe('an answer', () => {
  // The emptied `size` must come back as an empty string and not vanish: an optional field may be
  // cleared, and the answer keeps that.
  it.each([
    ['a picked option', toSend, { actionId: 'yes', values: { to: 'Bo' } }],
    ['no pick', toSend, { actionId: 'yes' }],
    ['words', choice(), { actionId: '_text', text: 'neither' }],
    ['an emptied field', secretForm, { actionId: '_submit', values: { key: 'k', size: '' } }],
  ])('fits its card: %s', (_name, card, value) => expect(validateUiBlockResponse(spec(card), value)).toEqual(value));

  // Even an empty `values` object is refused beside words or for quick replies, since its presence
  // counts and not its content.
  it.each([
    ['words with values', choice(), { actionId: '_text', text: 'x', values: {} }],
    ['empty words', choice(), { actionId: '_text', text: '' }],
    ['words beside a button', confirm(), { actionId: 'yes', text: 'x' }],
    ['values for quick replies', { type: 'quick_replies', options: [button('a')] }, { actionId: 'a', values: {} }],
    ['an option of another card', toSend, { actionId: 'yes', values: { to: 'Cy' } }],
    ['two ids for a single choice', choice(), { actionId: '_submit', values: { choice: ['a', 'b'] } }],
    ['one id twice', choice({ multiple: true }), { actionId: '_submit', values: { choice: ['a', 'a'] } }],
    ['a second key', choice(), { actionId: '_submit', values: { choice: ['a'], more: 'x' } }],
    ['a required field left out', secretForm, { actionId: '_submit', values: {} }],
  ])('is refused: %s', (_name, card, value) => expect(validateUiBlockResponse(spec(card), value)).toBeNull());

  it('reads back from the questions that clients without cards answer', () => {
    // The labels are picked to trip the reading of typed text: separators inside a label, outer
    // blanks, a line break, and `constructor`, which plain objects inherit as a property.
    const word = fc.constantFrom('A', 'b', 'yes, send it', 'a; b', ' C ', 'line\nbreak', 'constructor', 'x');
    // Ids end in a digit and none of the labels does, so no label can be mistaken for the id of
    // another option. Options that repeat an earlier label are filtered out, because a card with
    // labels that look the same is refused.
    const options = fc
      .uniqueArray(fc.record({ id: fc.stringMatching(/^[a-z]{1,3}[0-9]$/), label: word }), {
        minLength: 1,
        selector: ({ id }) => id,
      })
      .map((found) => found.filter(({ label }, place) => found.findIndex((other) => other.label === label) === place));
    // Draws a shuffled, non-empty part of the ids, and just one for a single choice. As the arrays
    // are compared in order, the trip through the questions must keep the order of choosing too.
    const cases = fc.tuple(options, fc.boolean()).chain(([found, multiple]) =>
      fc.tuple(
        fc.constant({ type: 'choice', title: 'Which?', options: found, multiple }),
        fc.shuffledSubarray(
          found.map(({ id }) => id),
          { minLength: 1, maxLength: multiple ? found.length : 1 },
        ),
      ),
    );
    fc.assert(
      fc.property(cases, ([card, ids]) => {
        const response = { actionId: '_submit', values: { choice: ids } };
        const answers = uiBlockAnswersFromResponse(spec(card), response);
        expect(uiBlockResponseFromAnswers(spec(card), answers)).toEqual(response);
      }),
    );
    // Covers the other kinds of card. The secret ` k ` has to keep its blanks, and `later` has to
    // come back as words because it names no button.
    const others: [unknown, UiBlockResponse][] = [
      [toSend, { actionId: 'no', values: { to: 'Ada' } }],
      [secretForm, { actionId: '_submit', values: { key: ' k ', size: 'M' } }],
      [{ type: 'quick_replies', options: [button('a', 'Fine')] }, { actionId: 'a' }],
      [confirm(), { actionId: '_text', text: 'later' }],
    ];
    for (const [card, response] of others) {
      expect(uiBlockResponseFromAnswers(spec(card), uiBlockAnswersFromResponse(spec(card), response))).toEqual(response);
    }
  });

  it('becomes words when it names no option, and never tells a secret', () => {
    // One unknown part is enough: `a` is an option and `none` is not, so the whole text is kept as
    // words and `a` is not chosen alone.
    expect(uiBlockResponseFromAnswers(spec(choice()), { choice: ['a; none'] })).toEqual({ actionId: '_text', text: 'a; none' });
    expect(uiBlockResponseFromAnswers(spec(choice()), { choice: [' '] })).toBeNull();
    // `huge` is no option, so the form falls back to words, and the secret that was answered
    // beside it must not get into them.
    const odd = uiBlockResponseFromAnswers(spec(secretForm), { key: ['hunter2'], size: ['huge'] });
    expect(odd).toEqual({ actionId: '_text', text: 'size: huge' });
    const kept = { actionId: '_submit', values: { key: 'hunter2', size: 'M' } };
    expect(uiBlockOutcomeText(spec(secretForm), kept)).toBe('size: M');
    expect(uiBlockOutcomeText(spec(toSend), { actionId: 'yes', values: { to: 'Bo' } })).toBe('yes · Bo');
  });

  it('can be asked for in questions of every length', () => {
    // Each label has over 110 characters and starts with its own number, so the twenty stay
    // distinct. In the preview below, each emoji takes two UTF-16 units, so a cut by units could
    // fall inside one.
    const many = Array.from({ length: 20 }, (_, place) => button(`o${place}`, `${place} ${'long '.repeat(22)}`));
    const cards = [choice({ options: many, title: 'W'.repeat(200) }), confirm({ preview: '😀'.repeat(4000) }), secretForm];
    for (const card of cards) expect(uiBlockFallbackQuestions(spec(card)).every(isAgentPromptQuestion)).toBe(true);
  });
});

describe('a card in a message', () => {
  const block = (card: unknown, state: unknown) => ({ version: 1, blockId: 'block', spec: card, state });
  // Without a quote, a friend card asks for the buttons `yes`, `always` and `no`; with the quote
  // below, for `yes` and `no`, which are the buttons of the default confirm.
  const friend = { kind: 'friend', id: '1', name: 'Ada', nick: 'ada' };
  const quote = { author: 'Ada', time: '10:00', text: '' };
  // Blank text and no files: there would be nothing to send.
  const replay = { text: ' ', format: 'plain', fileIds: [] };

  // These parts can be left out without making the card useless, so the rest must survive. `short`
  // has five characters, under the eight that a receipt key needs.
  it.each([
    [
      'a secret',
      block(secretForm, { status: 'answered', response: { actionId: '_submit', values: { key: 'hunter2', size: 'M' } } }),
    ],
    ['a receipt key of the wrong form', block(confirm(), { status: 'closed', receiptKey: 'short' })],
    ['a send that sends nothing', block(confirm(), { status: 'closed', receiptReplay: replay })],
    ['a reason without a failure', block(confirm(), { status: 'closed', delivery: 'sent', failureReason: 'x' })],
  ])('loses %s, and nothing else', (_name, value) => {
    const kept = normalizeConversationUiBlock(value);
    expect(kept?.state.status).toBe((value.state as { status: string }).status);
    expect(JSON.stringify(kept)).not.toMatch(/hunter2|short|fileIds|failureReason/);
    // What was kept must pass the check again, although the required `key` is now missing from the
    // answer: a stored answer may lack a secret field.
    expect(conversationUiBlock.is(kept)).toBe(true);
  });

  // Here the state contradicts the card or breaks a limit, so the whole block is refused. The
  // receipt key of 81 characters belongs here and not above, because it is over the length that
  // the state itself takes.
  it.each([
    ['answered by nothing', block(confirm(), { status: 'answered' })],
    ['a card of another kind of button', block(confirm(), { status: 'pending', friendCard: friend })],
    [
      'a group of a hundred',
      block(confirm(), { status: 'pending', friendCard: { kind: 'group', name: 'G', memberCount: 100, members: '' } }),
    ],
    ['a button that is not there', block(confirm(), { status: 'pending', autoAnswer: { actionId: 'maybe', at: '2026-01-01' } })],
    ['an endless receipt key', block(confirm(), { status: 'closed', receiptKey: 'k'.repeat(81) })],
  ])('is refused: %s', (_name, value) => expect(normalizeConversationUiBlock(value)).toBeNull());

  it('takes a reply to a friend', () => {
    // The quote makes this a reply, so `yes` and `no` are enough. Its empty text is allowed and
    // must be kept.
    const value = block(confirm(), { status: 'pending', friendCard: { ...friend, quote } });
    expect(normalizeConversationUiBlock(value)).toEqual(value);
  });
});
