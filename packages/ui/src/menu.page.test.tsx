import type {} from '@vitest/browser-playwright';
import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import './base.css';
import { ContextMenu, DropdownMenu } from './menu.tsx';

let dispose = () => {};
afterEach(() => dispose());
const show = (view: Parameters<typeof render>[0]) => {
  dispose = render(view, document.body);
};

const menus = () => document.querySelectorAll('[role="menu"]');
const pictures = () => document.querySelectorAll('[data-picture]');
const frames = async (count: number) => {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
};

/** Moves the real pointer, without the waits of a click. */
const movePointer = async (x: number, y: number) => {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  const scale = frame.width / innerWidth;
  await cdp().send('Input.dispatchMouseEvent', { type: 'mouseMoved', x: frame.x + x * scale, y: frame.y + y * scale });
};

const sections = ['Product', 'Office', 'People'];

test('a hundred sweeps over submenus leave one panel, and the focus goes back to the trigger', async () => {
  show(() => (
    <DropdownMenu>
      <DropdownMenu.Trigger>Options</DropdownMenu.Trigger>
      <DropdownMenu.Content>
        {sections.map((section) => (
          <DropdownMenu.Sub>
            <DropdownMenu.SubTrigger>{section}</DropdownMenu.SubTrigger>
            <DropdownMenu.SubContent>
              <DropdownMenu.Item>Into {section}</DropdownMenu.Item>
            </DropdownMenu.SubContent>
          </DropdownMenu.Sub>
        ))}
      </DropdownMenu.Content>
    </DropdownMenu>
  ));
  await userEvent.click(page.getByRole('button', { name: 'Options' }));
  let travelled = 0;
  for (let sweep = 0; sweep < 100; sweep++) {
    const section = sections[sweep % sections.length] ?? '';
    const trigger = page.getByRole('menuitem', { name: section, exact: true }).element().getBoundingClientRect();
    await movePointer(trigger.x + 20, trigger.y + 10);
    // Most sweeps are too quick for a submenu. The others wiggle on, as a hand does, until it is there.
    for (let x = 20; sweep % 5 === 0 && !page.getByRole('menuitem', { name: `Into ${section}` }).query(); x = 60 - x) {
      await movePointer(trigger.x + x, trigger.y + 10);
      await frames(1);
    }
    travelled += document.querySelectorAll('[role="menu"][data-travelling]').length;
    expect(menus().length).toBeLessThanOrEqual(2);
    expect(pictures().length).toBeLessThanOrEqual(3);
  }
  expect(travelled).toBeGreaterThan(0);
  // The pointer rests on the last one, whose submenu opens and stays alone.
  await vi.waitFor(() => expect([pictures().length, menus().length]).toEqual([0, 2]), 20_000);

  await userEvent.keyboard('{Escape}');
  await vi.waitFor(() => expect(document.activeElement).toHaveTextContent('Options'));
  await vi.waitFor(() => expect(pictures()).toHaveLength(0));
  expect(menus()).toHaveLength(0);
  expect(getComputedStyle(document.body).pointerEvents).toBe('auto');
});

test('a menu works by keyboard, and an action that waits for its end finds the focus on the trigger', async () => {
  const order: string[] = [];
  show(() => (
    <DropdownMenu>
      <DropdownMenu.Trigger>Agent</DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.Item onSelect={() => order.push('copied')}>Copy</DropdownMenu.Item>
        <DropdownMenu.Sub>
          <DropdownMenu.SubTrigger>More</DropdownMenu.SubTrigger>
          <DropdownMenu.SubContent>
            <DropdownMenu.Item
              onSelect={() => order.push('chosen')}
              onSelectAfterClose={() => order.push(`${menus().length} menus, focus on ${document.activeElement?.textContent}`)}
            >
              Rename
            </DropdownMenu.Item>
          </DropdownMenu.SubContent>
        </DropdownMenu.Sub>
      </DropdownMenu.Content>
    </DropdownMenu>
  ));
  page.getByRole('button', { name: 'Agent' }).element().focus();
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(document.activeElement).toHaveTextContent('Copy'));
  await userEvent.keyboard('{ArrowDown}{ArrowRight}');
  await vi.waitFor(() => expect(document.activeElement).toHaveTextContent('Rename'));
  await userEvent.keyboard('{Enter}');
  await vi.waitFor(() => expect(order).toEqual(['chosen', '0 menus, focus on Agent']));
});

test('a context menu opens at the pointer and its picture cannot be pressed or read', async () => {
  show(() => (
    <ContextMenu>
      <ContextMenu.Trigger style={{ height: '200px' }}>Area</ContextMenu.Trigger>
      <ContextMenu.Content aria-label="Message">
        <ContextMenu.Item>Reply</ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu>
  ));
  await userEvent.click(page.getByText('Area'), { button: 'right', position: { x: 60, y: 40 } });
  const menu = page.getByRole('menu').element();
  await frames(2);
  expect(menu.getBoundingClientRect().x).toBeGreaterThanOrEqual(60);
  // The picture lasts a moment, so the key comes without the way through the browser.
  menu.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  await frames(1);
  expect(menus()).toHaveLength(0);
  const picture = pictures()[0] as HTMLElement | undefined;
  expect(picture?.inert).toBe(true);
  expect(picture?.querySelector('[id]')).toBeNull();
  await vi.waitFor(() => expect(pictures()).toHaveLength(0));
});

test('a press beside a menu only closes it, and its caller may keep the focus', async () => {
  const pressed = vi.fn();
  const [keepsFocus, setKeepsFocus] = createSignal(false);
  show(() => (
    <div style={{ padding: '100px' }}>
      <DropdownMenu>
        <DropdownMenu.Trigger>Agent</DropdownMenu.Trigger>
        <DropdownMenu.Content onCloseAutoFocus={(event) => keepsFocus() && event.preventDefault()}>
          <DropdownMenu.Item>Copy</DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu>
      <button type="button" style={{ display: 'block', 'margin-top': '200px' }} onClick={pressed}>
        Behind
      </button>
    </div>
  ));
  const { x, y } = page.getByRole('button', { name: 'Behind' }).element().getBoundingClientRect();
  for (const keeps of [false, true]) {
    setKeepsFocus(keeps);
    await userEvent.click(page.getByRole('button', { name: 'Agent' }));
    await userEvent.click(document.querySelector('.tevu-menu-backdrop') as Element, { position: { x: x + 5, y: y + 5 } });
    await vi.waitFor(() => expect(menus()).toHaveLength(0));
    await frames(3);
    expect(document.activeElement?.textContent === 'Agent').toBe(!keeps);
  }
  expect(pressed).not.toHaveBeenCalled();
});
