import { LOCAL_SERVER_ID, type ServerSummary } from '@tevu/contracts/servers';
import { createEffect } from 'solid-js';
import { type ChatTarget, chatKey } from '../../conversation/model/chat-target.ts';
import type { ChatDraft, ComposerDraft } from '../draft.ts';
import type { ComposerStorage } from '../storage/composer-storage.ts';
import { deliveryOf } from './chat-delivery.ts';
import { isTooOldToRepeat, type PendingSend } from './pending-send.ts';
import { createPendingSends } from './pending-sends.ts';
import { createReceiptChecks } from './receipt-checks.ts';
import { startSender } from './sender.ts';

export interface OutgoingMessage {
  readonly target: ChatTarget;
  readonly draft: ComposerDraft;
  readonly isForQueue: boolean;
  /** The composer as it stands once the message has left it; null when it never stood there. */
  readonly chat: ChatDraft | null;
  readonly onStored?: (() => void) | undefined;
}

interface OutgoingMessagesOptions {
  readonly storage: ComposerStorage;
  readonly serverOf: (target: ChatTarget) => ServerSummary | undefined;
}

/** A row that is drawn now. */
export interface DrawnRow {
  readonly id: string;
  readonly desktopSendId?: string | undefined;
}

const isOf =
  (target: ChatTarget) =>
  (send: PendingSend): boolean =>
    chatKey(send.target) === chatKey(target);

/**
 * The road of every message out of this window: first to the disk, then to its host, which gets it once, whatever is killed or
 * repeated in between.
 */
export const createOutgoingMessages = ({ storage, serverOf }: OutgoingMessagesOptions) => {
  const isLocal = ({ serverId }: ChatTarget): boolean => serverId === LOCAL_SERVER_ID;
  const isHeld = (target: ChatTarget): boolean =>
    deliveryOf(target) === undefined || (!isLocal(target) && serverOf(target)?.state !== 'online');
  const sends = createPendingSends(storage);
  const checks = createReceiptChecks({
    change: sends.change,
    canReach: ({ target }) => !isHeld(target),
    lookUp: (send) => deliveryOf(send.target)!.lookUp(send),
  });
  startSender(sends, {
    send: (send, onSenderScope) => deliveryOf(send.target)!.send(send, onSenderScope),
    isHeld,
    onUncertain: (send) => void checks.check(send),
  });

  const followers = new Map<string, () => void>();
  createEffect(() => {
    for (const { state, clientMessageId } of sends.list()) {
      if (state !== 'sent') continue;
      followers.get(clientMessageId)?.();
      followers.delete(clientMessageId);
    }
  });

  return {
    /** Its messages cannot leave now. */
    isHeld,
    /** Resolves when the message can no longer be lost. */
    send: ({ target, draft, isForQueue, chat, onStored }: OutgoingMessage): Promise<void> => {
      const clientMessageId = crypto.randomUUID();
      if (onStored) followers.set(clientMessageId, onStored);
      const send: PendingSend = {
        clientMessageId,
        target,
        draft,
        createdAt: new Date().toISOString(),
        state: 'waiting',
        delivery: 'unattempted',
        messageId: null,
        error: null,
        retrySafe: isLocal(target) || deliveryOf(target)?.recognisesRepeats(serverOf(target)) === true,
        isForQueue,
      };
      return sends.add(send, chat);
    },
    sendsOf: (target: ChatTarget): readonly PendingSend[] => sends.list().filter(isOf(target)),

    settle: (target: ChatTarget, rows: readonly DrawnRow[]): void => {
      const own = sends.list().filter(isOf(target));
      if (own.length === 0) return;
      const ids = new Set(rows.flatMap(({ id, desktopSendId }) => [id, desktopSendId]));
      for (const { clientMessageId, messageId } of own) {
        if (ids.has(clientMessageId) || (messageId !== null && ids.has(messageId)))
          void sends.change(clientMessageId, () => null);
      }
    },

    canRetry: (send: PendingSend): boolean =>
      send.state === 'failed' &&
      send.retrySafe &&
      !checks.isChecking(send) &&
      !isTooOldToRepeat(send) &&
      (send.delivery === 'rejected' || send.senderScope !== undefined),
    retry: ({ clientMessageId }: PendingSend): void =>
      void sends.change(clientMessageId, (send) => (send.state === 'failed' ? { ...send, state: 'waiting', error: null } : send)),

    isChecking: checks.isChecking,
    canCheck: checks.canCheck,
    check: checks.check,
    /** A server that is back may have stored what it never confirmed. */
    recheck: (target?: ChatTarget): void => {
      for (const send of sends.list()) if (!target || isOf(target)(send)) void checks.check(send);
    },

    /** Null when it is on its way, or has arrived. The composer becomes what `chatWith` answers in the same breath. */
    takeBack: (
      { clientMessageId }: PendingSend,
      chatWith: (send: PendingSend) => ChatDraft | null,
    ): Promise<PendingSend | null> =>
      sends.take(clientMessageId, ({ state, target }) => state === 'failed' || (state === 'waiting' && isHeld(target)), chatWith),
  };
};
export type OutgoingMessages = ReturnType<typeof createOutgoingMessages>;
