import { createSignal } from 'solid-js';
import { isTooOldToRepeat, type PendingSend } from './pending-send.ts';
import type { PendingSends } from './pending-sends.ts';

const TIMEOUT_MS = 5000;

interface ReceiptChecksOptions {
  readonly change: PendingSends['change'];
  readonly canReach: (send: PendingSend) => boolean;
  /** The host's id of the message, or null when it does not say that it has it. */
  readonly lookUp: (send: PendingSend) => Promise<string | null>;
}

/** Asks hosts whether they have a message whose answer was lost. Once per call, and without ever sending anything. */
export const createReceiptChecks = ({ change, canReach, lookUp }: ReceiptChecksOptions) => {
  const [checked, setChecked] = createSignal<ReadonlySet<string>>(new Set());
  const isChecking = ({ clientMessageId }: PendingSend): boolean => checked().has(clientMessageId);
  const canCheck = (send: PendingSend): boolean =>
    send.state === 'failed' &&
    send.delivery === 'unknown' &&
    send.senderScope !== undefined &&
    !isChecking(send) &&
    !isTooOldToRepeat(send) &&
    canReach(send);

  const check = async (send: PendingSend): Promise<void> => {
    if (!canCheck(send)) return;
    const { clientMessageId } = send;
    setChecked((others) => new Set([...others, clientMessageId]));
    try {
      const noAnswer = new Promise<null>((resolve) => setTimeout(resolve, TIMEOUT_MS, null));
      const messageId = await Promise.race([lookUp(send).catch(() => null), noAnswer]);
      if (messageId === null) return;
      // It may have been sent again meanwhile.
      await change(clientMessageId, (current) =>
        current.state === 'failed' ? { ...current, state: 'sent', delivery: 'confirmed', messageId, error: null } : current,
      );
    } finally {
      setChecked((others) => new Set([...others].filter((id) => id !== clientMessageId)));
    }
  };
  return { isChecking, canCheck, check };
};
