import { currentText } from '@tevu/ui/text.tsx';
import { createEffect, createSignal, onCleanup, untrack } from 'solid-js';
import { type ChatTarget, chatKey } from '../../conversation/model/chat-target.ts';
import type { ChatDelivery, SendOutcome } from './chat-delivery.ts';
import { isTooOldToRepeat, type PendingSend } from './pending-send.ts';
import type { PendingSends } from './pending-sends.ts';

const LOCK = 'tevu:sender';
/** After the disk refused a change. */
const RETRY_MS = 2000;

export interface SenderPorts {
  readonly send: ChatDelivery['send'];
  /** Nothing can leave the chat now. */
  readonly isHeld: (target: ChatTarget) => boolean;
  /** Nobody knows whether the host has it. */
  readonly onUncertain: (send: PendingSend) => void;
}

/** What a window that went away left behind. The host recognises a repeat; where it does not, the person decides. */
const recovered = (send: PendingSend): PendingSend | null => {
  if (send.state === 'sent') return null;
  if (send.state !== 'sending') return send;
  return { ...send, state: send.retrySafe ? 'waiting' : 'failed' };
};

const begun = (send: PendingSend): PendingSend => {
  if (send.state !== 'waiting') return send;
  if (send.retrySafe && isTooOldToRepeat(send)) return { ...send, state: 'failed', retrySafe: false };
  return { ...send, state: 'sending', delivery: 'unknown', error: null };
};

const ended = (send: PendingSend, outcome: SendOutcome, mayHaveArrived: boolean): PendingSend => {
  if ('messageId' in outcome) return { ...send, state: 'sent', delivery: 'confirmed', messageId: outcome.messageId };
  const { errorDetails, t } = currentText();
  const { message, reference = null } = errorDetails(outcome.failure, t('chat.send.failed'));
  const delivery = outcome.isRejected && !mayHaveArrived ? 'rejected' : 'unknown';
  return { ...send, state: 'failed', delivery, error: { message, reference } };
};

/** Sends what waits: one message of a chat at a time, in their order. One window does it for all. */
export const startSender = ({ list, change, reread }: PendingSends, { send, isHeld, onUncertain }: SenderPorts): void => {
  const [isSender, setSender] = createSignal(false);
  /** Chats of which a message is on its way. */
  const busy = new Set<string>();

  const deliver = async ({ clientMessageId, delivery }: PendingSend): Promise<void> => {
    const mayHaveArrived = delivery === 'unknown';
    const sending = await change(clientMessageId, begun);
    if (sending?.state !== 'sending') return;
    const outcome = await send(sending, (senderScope) => change(clientMessageId, (current) => ({ ...current, senderScope })));
    const result = await change(clientMessageId, (current) => ended(current, outcome, mayHaveArrived));
    if (result?.state === 'failed' && result.delivery === 'unknown') onUncertain(result);
  };

  const pump = (): void => {
    const next = new Map<string, PendingSend>();
    for (const waiting of list()) {
      const key = chatKey(waiting.target);
      if (waiting.state === 'waiting' && !next.has(key)) next.set(key, waiting);
    }
    for (const [key, waiting] of next) {
      if (busy.has(key) || isHeld(waiting.target)) continue;
      busy.add(key);
      deliver(waiting)
        .catch((failure: unknown) => {
          // The storage closes with the window; the next sender finds what was left.
          if (isSender()) reportError(failure);
          return new Promise((resolve) => setTimeout(resolve, RETRY_MS));
        })
        .finally(() => {
          busy.delete(key);
          if (isSender()) untrack(pump);
        });
    }
  };

  const end = new AbortController();
  const release = Promise.withResolvers<void>();
  navigator.locks
    .request(LOCK, { signal: end.signal }, async () => {
      for (const { clientMessageId } of await reread()) await change(clientMessageId, recovered);
      setSender(true);
      await release.promise;
    })
    .catch(() => {});
  onCleanup(() => {
    setSender(false);
    end.abort();
    release.resolve();
  });

  createEffect(() => {
    if (isSender()) pump();
  });
};
