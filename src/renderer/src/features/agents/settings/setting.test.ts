import { createSignal } from 'solid-js';
import { expect, it } from 'vitest';
import { createSetting, createTextSetting } from './setting.ts';

/** A host that answers only when the test says so. */
const slowHost = <Value>(initial: Value) => {
  const [stored, setStored] = createSignal(initial);
  const calls: { value: Value; answer: (isRefused?: boolean) => Promise<void> }[] = [];
  const failures: unknown[] = [];
  const save = (value: Value) =>
    new Promise<void>((resolve, reject) => {
      calls.push({
        value,
        answer: async (isRefused) => {
          if (isRefused) reject(new Error('refused'));
          else {
            setStored(() => value);
            resolve();
          }
          for (let turn = 0; turn < 10; turn += 1) await null;
        },
      });
    });
  return { stored, calls, failures, options: { stored, save, onFailure: (failure: unknown) => void failures.push(failure) } };
};

it('ends with what the host has, when quick choices are refused', async () => {
  const { calls, failures, options } = slowHost('full');
  const level = createSetting<string>(options);
  level.change('ask');
  level.change('auto-edits');
  level.change('approve-for-me');
  expect(level.value()).toBe('approve-for-me');
  await calls[0]?.answer(true);
  expect(calls.map(({ value }) => value)).toEqual(['ask', 'approve-for-me']);
  expect(level.value()).toBe('approve-for-me');
  await calls[1]?.answer(true);
  expect(level.value()).toBe('full');
  expect(failures).toHaveLength(2);
});

it('stores the last words, also when a person returns to those that are on their way', async () => {
  const { stored, calls, options } = slowHost('');
  const name = createTextSetting({ ...options, prepare: (text) => text });
  for (const text of ['abc', 'abcd', 'abc']) {
    name.type(text);
    name.save();
  }
  await calls[0]?.answer();
  expect(stored()).toBe('abc');
  expect([calls.length, name.isDirty()]).toEqual([1, false]);
});

it('keeps what was typed when a save fails, and what cannot be stored', async () => {
  const { calls, options } = slowHost('Otto');
  const name = createTextSetting({ ...options, prepare: (text) => text.trim() || null });
  name.type(' ');
  name.save();
  expect([calls.length, name.text()]).toEqual([0, ' ']);
  name.type('Juno');
  name.save();
  name.type('Juno B');
  await calls[0]?.answer(true);
  expect([name.text(), name.isDirty()]).toEqual(['Juno B', true]);
  name.save();
  await calls[1]?.answer();
  expect([name.text(), name.isDirty()]).toEqual(['Juno B', false]);
});
