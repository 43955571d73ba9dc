import { type Accessor, createMemo, createSignal, mapArray, onCleanup } from 'solid-js';
import type { PendingSend } from '../outgoing/pending-send.ts';

/** A message that has not started by then waits: for a free turn, or for its program. */
export const PASSING_MS = 1000;

type Sent = Pick<PendingSend, 'clientMessageId' | 'isForQueue'>;
interface Delivery {
  readonly desktopSendId?: string | undefined;
}

/**
 * The deliveries that are the queue panel's business. A message for an idle agent passes through the queue too, while it stands in
 * the chat already: taken over at once, it would leave the chat, flash up in the panel and come back.
 */
export const withoutPassingMessages = <Item extends Delivery>(
  deliveries: Accessor<readonly Item[]>,
  sends: Accessor<readonly Sent[]>,
): Accessor<readonly Item[]> => {
  const inBoth = createMemo(() => {
    const arrived = new Set(deliveries().map(({ desktopSendId }) => desktopSendId));
    return sends().flatMap(({ clientMessageId: id, isForQueue }) => (!isForQueue && arrived.has(id) ? [id] : []));
  });
  const watched = mapArray(inBoth, (id) => {
    const [isPassing, setPassing] = createSignal(true);
    const timer = setTimeout(() => setPassing(false), PASSING_MS);
    onCleanup(() => clearTimeout(timer));
    return { id, isPassing };
  });
  return createMemo(() => {
    const passing = watched().filter(({ isPassing }) => isPassing());
    return deliveries().filter(({ desktopSendId }) => !passing.some(({ id }) => id === desktopSendId));
  });
};
