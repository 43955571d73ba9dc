import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test } from 'vitest';
import '../../base.css';
import { durationToMilliseconds, SaveBarDock } from './save-bar-dock.tsx';

let dispose = (): void => {};
afterEach(() => dispose());

test('the save bar grows in, keeps its words while it leaves, and comes back when something changes again', async () => {
  const [value, setValue] = createSignal<string | null>(null);
  dispose = render(
    () => <SaveBarDock value={value()}>{(text) => <button type="button">{text()}</button>}</SaveBarDock>,
    document.body,
  );
  const dock = () => document.querySelector<HTMLElement>('.settings-modal-save-dock');
  const state = () => [dock()?.dataset.open, dock()?.inert, dock()?.textContent];
  expect(dock()).toBeNull();

  setValue('one');
  expect(state()).toEqual(['false', true, 'one']);
  await expect.poll(state).toEqual(['true', false, 'one']);
  setValue(null);
  expect(state()).toEqual(['false', true, 'one']);
  setValue('two');
  await expect.poll(state).toEqual(['true', false, 'two']);
  setValue(null);
  await expect.poll(dock).toBeNull();
});

test.each([
  ['180ms', 180],
  [' 0.25s ', 250],
  ['', 300],
  ['0ms', 300],
  ['soon', 300],
])('reads the time "%s" as %i ms', (text, expected) => {
  expect(durationToMilliseconds(text, 300)).toBe(expected);
});
