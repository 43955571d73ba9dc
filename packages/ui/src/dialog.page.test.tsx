import { createSignal, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './base.css';
import { ConfirmDialog } from './confirm-dialog.tsx';
import { Dialog } from './dialog.tsx';
import { DropdownMenu } from './menu.tsx';
import { Popover } from './popover.tsx';

let dispose = () => {};
afterEach(() => dispose());
const show = (view: Parameters<typeof render>[0]) => {
  dispose = render(view, document.body);
};

const focused = () => document.activeElement?.textContent;
const focusIsOn = (text: string) => vi.waitFor(() => expect(focused()).toBe(text));

test('dialogs that open out of menus and dialogs hand the focus back, each to what opened it', async () => {
  const [open, setOpen] = createSignal(false);
  const [asking, setAsking] = createSignal(false);
  show(() => (
    <>
      <DropdownMenu>
        <DropdownMenu.Trigger>Agent</DropdownMenu.Trigger>
        <DropdownMenu.Content>
          <DropdownMenu.Item onSelect={() => setOpen(true)}>Settings</DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu>
      {/* The caller takes the whole dialog away: there is no time for a farewell. */}
      <Show when={open()}>
        <Dialog open onOpenChange={setOpen}>
          <Dialog.Content>
            <Dialog.Title>Settings of Otto</Dialog.Title>
            <button type="button" onClick={() => setAsking(true)}>
              Delete
            </button>
          </Dialog.Content>
        </Dialog>
      </Show>
      <ConfirmDialog
        open={asking()}
        title="Delete Otto?"
        confirmLabel="Yes"
        initialFocus="cancel"
        onCancel={() => setAsking(false)}
        onConfirm={() => setAsking(false)}
      />
    </>
  ));
  await userEvent.click(page.getByRole('button', { name: 'Agent' }));
  await userEvent.click(page.getByRole('menuitem', { name: 'Settings' }));
  await focusIsOn('Delete');
  await userEvent.keyboard('{Enter}');
  await focusIsOn('Cancel');
  await expect.element(page.getByRole('alertdialog', { name: 'Delete Otto?' })).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await focusIsOn('Delete');
  expect(open()).toBe(true);
  await userEvent.keyboard('{Escape}');
  await focusIsOn('Agent');
  expect(getComputedStyle(document.body).pointerEvents).toBe('auto');
  await vi.waitFor(() => expect(document.querySelectorAll('[data-picture]')).toHaveLength(0));
});

test('a popover of a dialog is part of it: visible to screen readers, and pressed without closing anything', async () => {
  const pressed = vi.fn();
  show(() => (
    <Dialog defaultOpen>
      <Dialog.Content>
        <Dialog.Title>Move</Dialog.Title>
        <Popover>
          <Popover.Trigger>Where to</Popover.Trigger>
          <Popover.Content>
            <Popover.Title>Servers</Popover.Title>
            <button type="button" onClick={pressed}>
              Workshop
            </button>
          </Popover.Content>
        </Popover>
      </Dialog.Content>
    </Dialog>
  ));
  await userEvent.click(page.getByRole('button', { name: 'Where to' }));
  await userEvent.click(page.getByRole('dialog', { name: 'Servers' }).getByRole('button', { name: 'Workshop' }));
  expect(pressed).toHaveBeenCalledOnce();
  await userEvent.keyboard('{Escape}');
  await focusIsOn('Where to');
  await expect.element(page.getByRole('dialog', { name: 'Move' })).toBeVisible();
});

test('a confirmation waits for its work, shows a failure and stays open', async () => {
  let fail = (_: Error) => {};
  const cancelled = vi.fn();
  show(() => (
    <ConfirmDialog
      open
      title="Publish?"
      confirmLabel="Publish"
      pendingLabel="Publishing…"
      onCancel={cancelled}
      onConfirm={() => new Promise((_, reject) => (fail = reject))}
    />
  ));
  await focusIsOn('Publish');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('button', { name: 'Publishing…' })).toHaveAttribute('aria-busy', 'true');
  await userEvent.keyboard('{Escape}');
  expect(cancelled).not.toHaveBeenCalled();
  fail(new Error());
  await expect.element(page.getByRole('alert')).toHaveTextContent('That did not work. Try again.');
  await userEvent.keyboard('{Escape}');
  expect(cancelled).toHaveBeenCalledOnce();
});
