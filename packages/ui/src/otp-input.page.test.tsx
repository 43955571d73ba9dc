import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './base.css';
import { OtpInput, type OtpInputProps } from './otp-input.tsx';

let dispose = () => {};
afterEach(() => dispose());

const show = (options: Partial<OtpInputProps> = {}) => {
  const [value, setValue] = createSignal('');
  const changed = vi.fn(setValue);
  const completed = vi.fn();
  dispose = render(
    () => <OtpInput label="Code" autofocus value={value()} onChange={changed} onComplete={completed} {...options} />,
    document.body,
  );
  const field = page.getByRole('textbox', { name: 'Code' }).element() as HTMLInputElement;
  const slots = () => [...document.querySelectorAll('.tevu-otp-slot')].map((slot) => slot.textContent).join('|');
  return { value, setValue, changed, completed, field, slots };
};

/** A real paste: the text goes over the clipboard of the browser. */
const paste = async (text: string) => {
  const source = document.body.appendChild(document.createElement('textarea'));
  source.value = text;
  source.select();
  await userEvent.copy();
  source.remove();
  page.getByRole('textbox', { name: 'Code' }).element().focus();
  await userEvent.paste();
};

test('typing, deleting and typing over', async () => {
  const { value, changed, completed, field, slots } = show({ length: 4, numeric: true });
  await userEvent.keyboard('1a2b34');
  expect(completed).toHaveBeenCalledExactlyOnceWith('1234');
  changed.mockClear();
  await userEvent.keyboard('4');
  expect(changed).toHaveBeenCalledExactlyOnceWith('1234');
  expect(completed).toHaveBeenCalledOnce();
  await userEvent.keyboard('5');
  expect(completed).toHaveBeenLastCalledWith('1235');
  await userEvent.keyboard('{Home}{Delete}');
  expect(slots()).toBe('|2|3|5');
  expect(field.value).toBe('235');
  await userEvent.keyboard('{End}{Backspace}{Backspace}');
  expect(value()).toBe('2');
});

test('a pasted code fills every slot, wherever the caret is', async () => {
  const { completed, slots } = show();
  await userEvent.keyboard('ab');
  await paste('k7m-2q9');
  expect(slots()).toBe('K|7|M|2|Q|9');
  expect(completed).toHaveBeenCalledExactlyOnceWith('K7M2Q9');
});

test('a press picks the nearest slot; the caller can change the code; a locked field changes nothing', async () => {
  const { setValue, changed, slots, field } = show({ masked: true });
  setValue('123456');
  expect(slots()).toBe('•|•|•|•|•|•');
  await userEvent.click(field, { position: { x: 45, y: 20 } });
  await userEvent.keyboard('x');
  expect(changed).toHaveBeenLastCalledWith('1X3456');
  dispose();

  const locked = show({ value: '12', status: 'verifying' });
  await userEvent.keyboard('3');
  await paste('999999');
  expect(locked.changed).not.toHaveBeenCalled();
  expect(locked.field.value).toBe('12');
});
