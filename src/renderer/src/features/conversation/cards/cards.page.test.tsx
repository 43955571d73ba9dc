import type { AgentPromptQuestion, PromptAnswers } from '@tevu/contracts/prompts';
import type { UiBlockResponse } from '@tevu/contracts/ui-block-state';
import type { UiBlockSpec } from '@tevu/contracts/ui-blocks';
import '@tevu/ui/base.css';
import { createSignal, type JSX, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { UiBlockingBlock } from './blocks/ui-blocking-block.tsx';
import { guardPresses } from './press-guard.ts';
import { QuestionPromptBubble } from './question/question-prompt-bubble.tsx';
import { returnFocus } from './return-focus.ts';

let unmount = (): void => {};
afterEach(() => unmount());
const show = (draw: () => JSX.Element): void => {
  const host = document.createElement('main');
  document.body.replaceChildren(host);
  unmount = render(draw, host);
};
const button = (name: string) => page.getByRole('button', { name, exact: true });
/** As the browser tells of a press at this place, whatever lies there. */
const pressAt = ({ x, y, width, height }: DOMRect): void => {
  const place = { clientX: x + width / 2, clientY: y + height / 2, bubbles: true, cancelable: true, detail: 1 };
  const target = document.elementFromPoint(place.clientX, place.clientY)!;
  for (const type of ['mousedown', 'mouseup', 'click']) target.dispatchEvent(new MouseEvent(type, place));
};
/** Presses count again. A click waits for that by itself. */
const open = () => expect.poll(() => document.querySelector('[aria-disabled=true]')).toBeNull();

it('does nothing for a press that was meant for what stood there before, and gives the focus back', async () => {
  const [isOpen, setOpen] = createSignal(false);
  const [above, setAbove] = createSignal(0);
  const allowed = vi.fn();
  show(() => (
    <>
      <div style={{ height: `${above()}px` }} />
      <Show when={isOpen()}>
        <div
          ref={(card) => {
            guardPresses(card);
            returnFocus(card, () => {});
          }}
        >
          <button type="button" onClick={allowed}>
            Allow
          </button>
        </div>
      </Show>
      <textarea aria-label="Message" />
    </>
  ));
  await userEvent.click(page.getByRole('textbox'));
  setOpen(true);
  const allow = button('Allow').element();
  pressAt(allow.getBoundingClientRect());
  expect(allowed).not.toHaveBeenCalled();
  expect(page.getByRole('textbox').element()).toHaveFocus();
  await open();

  setAbove(40);
  await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
  pressAt(allow.getBoundingClientRect());
  expect(allowed).not.toHaveBeenCalled();

  await userEvent.click(allow);
  expect(allowed).toHaveBeenCalledOnce();
  expect(allow).toHaveFocus();
  setOpen(false);
  await vi.waitFor(() => expect(page.getByRole('textbox').element()).toHaveFocus());
});

const question = (id: string, more: Partial<AgentPromptQuestion> = {}): AgentPromptQuestion => ({
  id,
  header: id,
  question: `${id}?`,
  isSecret: false,
  options: ['One', 'Two (recommended)'].map((label) => ({ label, description: '' })),
  ...more,
});

it('asks by the keyboard alone, comes back to what was passed, and sends everything at once', async () => {
  const sent: PromptAnswers[] = [];
  const results = [false, true];
  show(() => (
    <QuestionPromptBubble
      questions={[
        question('First'),
        question('Second', { multiSelect: true }),
        question('Third', { options: null, isSecret: true }),
        question('Fourth'),
      ]}
      onSubmit={async (answers) => {
        sent.push(answers);
        return results.shift()!;
      }}
    />
  ));
  const heading = () => page.getByRole('heading').element().textContent;
  const radio = () => page.getByRole('radio');
  radio().first().element().focus();
  // No option has this letter.
  await userEvent.keyboard('c');
  expect(heading()).toBe('First?');
  // The arrows only lead to an option.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}b');
  expect(heading()).toBe('First?');
  await userEvent.keyboard('{Enter}');
  expect(heading()).toBe('Second?');

  await userEvent.click(button('Next question'));
  expect(heading()).toBe('Third?');
  await vi.waitFor(() => expect(page.getByLabelText('Your own answer to: Third?').element()).toHaveFocus());
  await userEvent.keyboard('1234{Enter}');
  expect(heading()).toBe('Fourth?');
  await vi.waitFor(() => expect(radio().first().element()).toHaveFocus());
  await userEvent.keyboard('a{Enter}');

  expect(heading()).toBe('Second?');
  await vi.waitFor(() => expect(page.getByRole('checkbox').first().element()).toHaveFocus());
  await userEvent.keyboard('ba');
  await userEvent.fill(page.getByRole('textbox'), ' and three ');
  expect(sent).toEqual([]);
  await userEvent.keyboard('{Enter}');
  const answers = {
    First: ['Two (recommended)'],
    Second: ['Two (recommended)', 'One', 'and three'],
    Third: ['1234'],
    Fourth: ['One'],
  };
  await vi.waitFor(() => expect(sent).toEqual([answers]));

  // The host did not take it: everything is still there.
  await vi.waitFor(() => expect(page.getByRole('textbox').element()).toHaveValue(' and three '));
  await userEvent.click(button('Submit answer'));
  await vi.waitFor(() => expect(sent).toEqual([answers, answers]));
  await expect.element(page.getByText(/and three/)).toBeVisible();
  expect(document.body.textContent).not.toContain('1234');
});

const answersTo = (spec: UiBlockSpec): UiBlockResponse[] => {
  const responses: UiBlockResponse[] = [];
  show(() => <UiBlockingBlock spec={spec} state={{ status: 'pending' }} onRespond={(response) => responses.push(response)} />);
  return responses;
};

const HOLD_MS = 3000;

it('takes a weighty action only when it is held, or asked again', async () => {
  const responses = answersTo({
    type: 'confirm',
    title: 'Delete the archive?',
    confirmHold: HOLD_MS,
    fields: [{ label: 'Year', select: 'year', options: ['2024', '2025'] }],
    actions: [
      { id: 'delete', label: 'Delete', style: 'danger' },
      { id: 'keep', label: 'Keep' },
    ],
  });
  await userEvent.click(button('Delete'));
  await expect.element(page.getByText('Delete?', { exact: true })).toBeVisible();
  expect(button('Cancel').element()).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  expect(button('Delete').element()).toHaveFocus();

  await userEvent.keyboard('{Enter>}');
  await expect.poll(() => button('Delete').element()).toHaveAttribute('data-holding');
  await userEvent.keyboard('{/Enter}');
  await expect.poll(() => button('Delete').element()).not.toHaveAttribute('data-holding');
  expect(responses).toEqual([]);
  const heldFrom = performance.now();
  await userEvent.keyboard('{Enter>}');
  await vi.waitFor(() => expect(responses).toHaveLength(1));
  // The time of the first hold does not count.
  expect(performance.now() - heldFrom).toBeGreaterThan(HOLD_MS - 1);
  await userEvent.keyboard('{/Enter}');
  expect(responses).toEqual([{ actionId: 'delete', values: { year: '2024' } }]);
});

it('sends a form only with what it needs, and as it was typed', async () => {
  const responses = answersTo({
    type: 'form',
    title: 'A customer',
    fields: [
      { kind: 'text', id: 'name', label: 'Name', required: true },
      { kind: 'text', id: 'town', label: 'Town', required: true, value: ' Kiel ' },
      { kind: 'select', id: 'size', label: 'Size', options: ['Small', 'Large'] },
    ],
  });
  await userEvent.fill(page.getByRole('textbox', { name: /Name/ }), '  ');
  await userEvent.click(button('Send'));
  await expect.element(page.getByText('Fill this in')).toBeVisible();
  expect(responses).toEqual([]);
  await userEvent.fill(page.getByRole('textbox', { name: /Name/ }), 'Lumen');
  expect(page.getByText('Fill this in').query()).toBeNull();
  await userEvent.click(button('Send'));
  expect(responses).toEqual([{ actionId: '_submit', values: { name: 'Lumen', town: ' Kiel ' } }]);
});
