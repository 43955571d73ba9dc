import { createSignal, type JSX } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './base.css';
import { Field } from './field.tsx';
import { Input } from './input.tsx';
import { NativeSelect } from './native-select.tsx';
import { RadioGroup } from './radio-group.tsx';
import { SearchSelect } from './search-select.tsx';
import { Select } from './select.tsx';
import { Switch } from './switch.tsx';
import { Textarea } from './textarea.tsx';

let dispose = () => {};
afterEach(() => dispose());
const show = (view: Parameters<typeof render>[0]) => {
  dispose = render(view, document.body);
};

const controls: [string, () => JSX.Element, 'textbox' | 'combobox' | 'button' | 'switch' | 'radiogroup'][] = [
  ['Input', () => <Input />, 'textbox'],
  ['Textarea', () => <Textarea />, 'textbox'],
  ['NativeSelect', () => <NativeSelect />, 'combobox'],
  ['Select', () => <Select options={['One']} />, 'button'],
  ['SearchSelect', () => <SearchSelect options={['One']} value={null} onChange={() => {}} label={String} />, 'button'],
  ['Switch', () => <Switch />, 'switch'],
  ['RadioGroup', () => <RadioGroup />, 'radiogroup'],
];

test.each(controls)('a field names and describes its %s, and says first what is wrong', async (_name, control, role) => {
  const [error, setError] = createSignal<string>();
  show(() => (
    <Field label="Effort" description="How long it thinks." error={error()}>
      {control()}
    </Field>
  ));
  const element = page.getByRole(role, { name: /^Effort/ });
  await expect.element(element).toHaveAccessibleDescription('How long it thinks.');
  setError('Choose one.');
  await expect.element(element).toHaveAccessibleDescription('Choose one.');
});

test('what a control says itself wins over its field', async () => {
  show(() => (
    <Field label="Name" error="Taken." for="name" required>
      <Input aria-describedby="own" aria-invalid="false" />
      <p id="own">Up to 40 letters.</p>
    </Field>
  ));
  const input = page.getByRole('textbox', { name: 'Name' });
  await expect.element(input).toHaveAccessibleDescription('Up to 40 letters. Taken.');
  await expect.element(input).toHaveAttribute('aria-invalid', 'false');
  await expect.element(input).toBeRequired();
  await expect.element(input).toHaveAttribute('id', 'name');
});

test('a text belongs to whoever had it at the start', async () => {
  const [text, setText] = createSignal('Otto');
  const hear = vi.fn();
  show(() => (
    <>
      <Input aria-label="Held" value={text()} onValueChange={setText} onInput={hear} />
      <Textarea aria-label="Own" defaultValue="Pip" onInput={hear} />
    </>
  ));
  await userEvent.type(page.getByLabelText('Held'), ' B');
  expect([text(), hear.mock.calls.length]).toEqual(['Otto B', 0]);
  setText('Juno');
  await expect.element(page.getByLabelText('Held')).toHaveValue('Juno');
  await userEvent.type(page.getByLabelText('Own'), '!');
  await expect.element(page.getByLabelText('Own')).toHaveValue('Pip!');
  expect(hear).toHaveBeenCalledOnce();
});
