import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './base.css';
import { Questionnaire } from './questionnaire.tsx';

let dispose = () => {};
afterEach(() => dispose());

test('the buttons follow the step', async () => {
  const [step, setStep] = createSignal({ current: 1, total: 3, disabled: false });
  const next = vi.fn();
  dispose = render(
    () => (
      <Questionnaire.Root {...step()} onNext={next}>
        <Questionnaire.Progress />
        <Questionnaire.Previous />
        <Questionnaire.Cancel />
        <Questionnaire.Next />
        <Questionnaire.Submit />
      </Questionnaire.Root>
    ),
    document.body,
  );
  const buttons = () =>
    [...document.querySelectorAll('button')]
      .filter((button) => !button.disabled && button.checkVisibility())
      .map((button) => button.textContent)
      .join(' ');
  const progress = page.getByRole('progressbar', { name: 'Progress' });
  expect(buttons()).toBe('Cancel Next');
  await userEvent.click(page.getByRole('button', { name: 'Next' }));
  expect(next).toHaveBeenCalledOnce();
  setStep({ current: 3, total: 3, disabled: false });
  expect(buttons()).toBe('Previous Cancel Submit');
  expect(progress.element()).toHaveAttribute('aria-valuetext', 'Step 3 of 3');
  setStep({ current: 1, total: 0, disabled: false });
  expect(buttons()).toBe('Cancel');
  expect(progress.element()).not.toHaveAttribute('aria-valuenow');
  setStep({ current: 2, total: 3, disabled: true });
  expect(buttons()).toBe('');
});

test('an answer tells of its first press and of a second one, and shows what the caller holds', async () => {
  const [chosen, setChosen] = createSignal('');
  const heard = vi.fn();
  dispose = render(
    () => (
      <>
        <Questionnaire.Choice
          value="yes"
          checked={chosen() === 'yes'}
          onChange={(value) => {
            heard(value);
            setChosen(value);
          }}
        >
          Yes
        </Questionnaire.Choice>
        <Questionnaire.Choice multiple value="fixed" checked={false} onChange={heard}>
          Fixed
        </Questionnaire.Choice>
      </>
    ),
    document.body,
  );
  const yes = page.getByRole('radio', { name: 'Yes' });
  await userEvent.click(yes);
  expect(heard.mock.calls).toEqual([['yes']]);
  expect(yes.element()).toBeChecked();
  await userEvent.click(yes);
  expect(heard.mock.calls).toEqual([['yes'], ['yes']]);
  const fixed = page.getByRole('checkbox', { name: 'Fixed' });
  await userEvent.click(fixed);
  expect(heard).toHaveBeenCalledTimes(3);
  expect(fixed.element()).not.toBeChecked();
});
