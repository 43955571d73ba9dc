import '@tevu/ui/base.css';
import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, it, vi } from 'vitest';
import { ConversationLoadNotice } from './conversation-load-notice.tsx';

let unmount = (): void => {};
afterEach(() => {
  unmount();
  vi.useRealTimers();
});

it('covers a chat only while its first history is slow, and never hides a failure', () => {
  vi.useFakeTimers();
  const [loading, setLoading] = createSignal(true);
  const [error, setError] = createSignal<string | null>(null);
  const retry = vi.fn();
  const host = document.createElement('main');
  document.body.replaceChildren(host);
  unmount = render(() => <ConversationLoadNotice name="Otto" loading={loading()} error={error()} onRetry={retry} />, host);
  const cover = () => host.querySelector<HTMLElement>('[role="status"]');

  vi.advanceTimersByTime(300);
  setLoading(false);
  vi.advanceTimersByTime(1000);
  expect(cover()).toBeNull();

  setLoading(true);
  vi.advanceTimersByTime(500);
  expect(cover()?.textContent).toBe('Opening Otto…');
  setLoading(false);
  expect(cover()?.dataset.leaving).toBe('');
  // The next load begins while the cover of the last one is still on its way out.
  setLoading(true);
  vi.advanceTimersByTime(500);
  expect(cover()?.dataset.leaving).toBeUndefined();

  setError('No answer');
  expect(cover()).toBeNull();
  host.querySelector('button')?.click();
  expect(retry).toHaveBeenCalledOnce();
});
