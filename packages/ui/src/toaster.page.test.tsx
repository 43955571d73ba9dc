import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './base.css';
import { Dialog } from './dialog.tsx';
import { toast } from './toast.tsx';
import { Toaster } from './toaster.tsx';

const reported = vi.fn();
let dispose = () => {};
beforeEach(() => {
  // However long a press takes to arrive, no toast goes meanwhile.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  reported.mockClear();
  dispose = render(
    () => (
      <>
        <input aria-label="Message" />
        <Toaster onToastShown={reported} />
      </>
    ),
    document.body,
  );
});
afterEach(() => {
  toast.dismiss();
  dispose();
  vi.useRealTimers();
});

const titles = () =>
  [...document.querySelectorAll('.tevu-toast:not([data-picture]) .tevu-toast-title')].map((title) => title.textContent);

test('the same failure shows once, with its reference, and is reported once it shows', () => {
  const error = Object.assign(new Error(), { code: 'ENOSPC' });
  const report = { operation: 'agent', source: 'action', cause_code: 'storage' };
  toast.error('Not saved', { error, fallback: 'Try again.', report });
  toast.error('Not saved', { error, description: 'Free some space.' });
  toast.warning('Not saved');
  expect(titles()).toEqual(['Not saved', 'Not saved']);
  expect(document.querySelector('.tevu-toast-description')).toHaveTextContent('Free some space.Code: errno/ENOSPC');
  expect(reported.mock.calls).toEqual([[{ ...report, severity: 'error', presentation: 'toast' }]]);
});

test('work that fails turns its toast into an error and reports it', async () => {
  toast.promise(() => Promise.reject(new Error()), { loading: 'Sending…', error: 'Not sent', report: { operation: 'turn' } });
  expect(titles()).toEqual(['Sending…']);
  await vi.waitFor(() => expect(titles()).toEqual(['Not sent']));
  expect(reported).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ operation: 'turn', source: 'action' }));
});

test('a toast waits while it is used, by pointer or keyboard, and gives the focus back', async () => {
  const closed = vi.fn();
  const undo = vi.fn();
  page.getByLabelText('Message').element().focus();
  toast('Deleted', { duration: 2000, onAutoClose: closed, action: { label: 'Undo', onClick: undo } });
  await userEvent.keyboard('{Alt>}t{/Alt}');
  expect(document.activeElement?.closest('.tevu-toast')).not.toBeNull();
  vi.advanceTimersByTime(2200);
  expect(closed).not.toHaveBeenCalled();
  page.getByRole('button', { name: 'Undo' }).element().focus();
  await userEvent.keyboard('{Enter}');
  expect(undo).toHaveBeenCalledOnce();
  expect(titles()).toEqual([]);
  expect(document.activeElement).toBe(page.getByLabelText('Message').element());

  toast('Short', { duration: 50, onAutoClose: closed });
  vi.advanceTimersByTime(50);
  expect(closed).toHaveBeenCalledOnce();
});

test('a toast can be pressed while a dialog is open, which stays', async () => {
  const pressed = vi.fn();
  const disposeDialog = render(
    () => (
      <Dialog defaultOpen>
        <Dialog.Content>
          <Dialog.Title>Settings</Dialog.Title>
        </Dialog.Content>
      </Dialog>
    ),
    document.body,
  );
  toast('Update ready', { action: { label: 'Restart', onClick: pressed } });
  await userEvent.click(page.getByRole('button', { name: 'Restart' }));
  expect(pressed).toHaveBeenCalledOnce();
  await expect.element(page.getByRole('dialog', { name: 'Settings' })).toBeVisible();
  disposeDialog();
});
