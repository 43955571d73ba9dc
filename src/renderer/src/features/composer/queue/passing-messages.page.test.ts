/*
 * Checks, on a faked clock, that a delivery whose message stands in the chat stays out of the
 * result for PASSING_MS after it reaches the queue, while one sent for the queue shows at once.
 */
import { createRoot, createSignal } from 'solid-js';
import { expect, onTestFinished, test, vi } from 'vitest';
import { PASSING_MS, withoutPassingMessages } from './passing-messages.ts';

test('a message that stands in the chat is left there, until it turns out to wait', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const sends = [
    { clientMessageId: 'in the chat', isForQueue: false },
    { clientMessageId: 'for the queue', isForQueue: true },
  ];
  const [queue, setQueue] = createSignal<readonly string[]>([]);
  const deliveries = createRoot((dispose) => {
    onTestFinished(dispose);
    return withoutPassingMessages(
      () => queue().map((desktopSendId) => ({ desktopSendId })),
      () => sends,
    );
  });
  const shown = () => deliveries().map(({ desktopSendId }) => desktopSendId);

  // The time counts from its arrival in the queue, and other changes there do not renew it.
  vi.advanceTimersByTime(PASSING_MS);
  setQueue(['in the chat', 'for the queue']);
  expect(shown()).toEqual(['for the queue']);
  vi.advanceTimersByTime(PASSING_MS - 1);
  // One millisecond before the end the first message is still hidden. The new delivery matches no
  // send, so it shows immediately, and the last step shows that its arrival did not restart the
  // time.
  setQueue(['in the chat', 'for the queue', 'of somebody else']);
  expect(shown()).toEqual(['for the queue', 'of somebody else']);
  vi.advanceTimersByTime(1);
  expect(shown()).toEqual(['in the chat', 'for the queue', 'of somebody else']);
});
