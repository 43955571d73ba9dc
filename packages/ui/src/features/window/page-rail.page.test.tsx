import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import '../../base.css';
import { BotIcon } from '../../icon.tsx';
import { PageRail, type RailEntry } from './page-rail.tsx';

let dispose = (): void => {};
afterEach(() => dispose());

const drawRail = () => {
  const [order, setOrder] = createSignal<readonly string[]>([]);
  const open = vi.fn();
  const hide = vi.fn();
  const entry = (id: string): RailEntry => ({ id, label: id.toUpperCase(), icon: BotIcon, open: () => open(id) });
  dispose = render(
    () => (
      <div style={{ height: '600px', display: 'flex' }}>
        <PageRail
          label="Pages"
          entries={['a', 'b', 'c', 'd'].map(entry)}
          more={[entry('e')]}
          savedOrder={order()}
          onOrder={setOrder}
          onHide={hide}
        />
      </div>
    ),
    document.body,
  );
  const shown = () => [...document.querySelectorAll<HTMLElement>('ul > [data-rail-id]')].map((slot) => slot.dataset.railId);
  const button = (name: string) => document.querySelector<HTMLElement>(`[aria-label="${name}"]`)!;
  return { order, open, hide, shown, button };
};

const middleOf = (element: HTMLElement) => {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { clientX: left + width / 2, clientY: top + height / 2, pointerId: 1, bubbles: true, button: 0 };
};

test('an icon is dragged to a new place, and a press that hardly moves opens its page', async () => {
  const { order, open, shown, button } = drawRail();
  const [from, to] = [middleOf(button('B')), middleOf(button('D'))];
  const press = (name: string, type: string, place: object) =>
    button(name).dispatchEvent(new PointerEvent(type, { ...from, ...place }));

  press('B', 'pointerdown', {});
  press('B', 'pointermove', { clientY: from.clientY + 3 });
  press('B', 'pointerup', {});
  expect(order()).toEqual([]);
  await userEvent.click(button('B'));
  expect(open).toHaveBeenCalledExactlyOnceWith('b');

  press('B', 'pointerdown', {});
  press('B', 'pointermove', { clientY: from.clientY + 10 });
  press('B', 'pointermove', to);
  const steps = [...document.querySelectorAll<HTMLElement>('ul > [data-rail-id]')].map((slot) =>
    slot.style.getPropertyValue('--window-rail-drag-step'),
  );
  expect(steps).toEqual(['0', '0', '-1', '-1', '0']);
  press('B', 'pointerup', to);
  expect(shown()).toEqual(['a', 'c', 'd', 'b', 'more']);
  expect(open).toHaveBeenCalledOnce();
});

test('the keys move an icon, and it keeps the focus', async () => {
  const { order, shown, button } = drawRail();
  button('A').focus();
  await userEvent.keyboard('{Alt>}{ArrowUp}{/Alt}');
  expect(order()).toEqual([]);
  await userEvent.keyboard('{Alt>}{ArrowDown}{ArrowDown}{/Alt}');
  expect(shown()).toEqual(['b', 'c', 'a', 'd', 'more']);
  expect(document.activeElement).toBe(button('A'));
  expect(document.querySelector('[role="status"]')?.textContent).toBe('A is now at place 3 of 5');

  await userEvent.keyboard('{Shift>}{F10}{/Shift}');
  await userEvent.click(await vi.waitUntil(() => document.querySelector('[role="menu"] [role="menuitem"]:last-of-type')));
  expect(shown()).toEqual(['a', 'b', 'c', 'd', 'more']);
});

test('the last icon lists the other pages', async () => {
  const { open, button } = drawRail();
  await userEvent.click(button('More'));
  await userEvent.click(await vi.waitUntil(() => document.querySelector('[role="menuitem"]')));
  await expect.poll(() => open.mock.calls).toEqual([['e']]);
});
