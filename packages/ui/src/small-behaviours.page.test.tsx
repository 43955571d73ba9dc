import { createRoot, createSignal } from 'solid-js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { writeClipboardText } from './clipboard.ts';
import { createVerticalDragPreview } from './drag-preview.ts';
import { createExitPresence } from './exit-presence.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

test('a view stays for its exit, and comes back when its value does', () => {
  const [source, setSource] = createSignal<string | null>('first');
  const { value, leaving, dispose } = createRoot((dispose) => ({ ...createExitPresence(source, 200), dispose }));
  const state = () => [value(), leaving()];
  setSource(null);
  expect(state()).toEqual(['first', true]);
  vi.advanceTimersByTime(199);
  setSource('second');
  vi.advanceTimersByTime(500);
  expect(state()).toEqual(['second', false]);
  setSource(null);
  vi.advanceTimersByTime(200);
  expect(state()).toEqual([undefined, false]);
  dispose();
});

test('text is copied from inside an open dialog when the clipboard refuses', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('not focused'));
  document.body.innerHTML = '<div role="dialog"><button>Copy</button></div>';
  const button = document.querySelector('button');
  button?.focus();
  const copy = vi.spyOn(document, 'execCommand').mockImplementation(() => {
    expect(document.activeElement).toHaveProperty('value', 'the text');
    expect(document.activeElement?.closest('[role="dialog"]')).not.toBeNull();
    return true;
  });
  await writeClipboardText('the text');
  expect(document.activeElement).toBe(button);
  expect(document.querySelector('textarea')).toBeNull();
  copy.mockReturnValue(false);
  await expect(writeClipboardText('the text')).rejects.toThrow('This could not be copied.');
  expect(document.activeElement).toBe(button);
});

test('a drag preview follows the pointer inside its list', () => {
  document.body.innerHTML = `<div id="list" style="position: fixed; top: 100px; left: 20px; width: 200px; height: 300px">
    <div id="row" style="height: 40px">Row</div></div>`;
  const [list, row] = ['list', 'row'].map((id) => document.getElementById(id) as HTMLElement) as [HTMLElement, HTMLElement];
  const drag = createVerticalDragPreview();
  const place = () => {
    const { x, y } = document.querySelector('.tevu-drag-preview')?.getBoundingClientRect() ?? {};
    return [x, y];
  };
  drag.start({ bounds: list, event: { clientX: 50, clientY: 110 }, source: row });
  expect(place()).toEqual([20, 100]);
  drag.move(210, 400);
  expect(place()).toEqual([20, 200]);
  drag.move(900, 400);
  expect(place()).toEqual([20, 360]);
  expect(document.querySelectorAll('#row')).toHaveLength(1);
  drag.stop();
  expect(document.querySelector('.tevu-drag-preview')).toBeNull();
});
