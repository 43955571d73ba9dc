import { type Accessor, createSignal } from 'solid-js';
import { isSameValue } from '../../conversation/model/stored-record.ts';
import type { ChatDraft } from '../draft.ts';
import type { ComposerStorage } from '../storage/composer-storage.ts';
import type { PendingSend } from './pending-send.ts';

export interface PendingSends {
  /** Of all chats, oldest first. A record stays the same object until it changes. */
  readonly list: Accessor<readonly PendingSend[]>;
  /** Shows the message at once; resolves when it can no longer be lost. */
  readonly add: (send: PendingSend, chat: ChatDraft | null) => Promise<void>;
  readonly change: ComposerStorage['changeSend'];
  readonly take: ComposerStorage['takeSend'];
  /** Answers what the storage holds now. */
  readonly reread: () => Promise<readonly PendingSend[]>;
}

/** The messages on their way, as this window sees them. The storage alone is true: all windows change it. */
export const createPendingSends = (storage: ComposerStorage): PendingSends => {
  const [stored, setStored] = createSignal<readonly PendingSend[]>([]);
  const [arriving, setArriving] = createSignal<readonly PendingSend[]>([]);

  let reading: Promise<void> | null = null;
  let isStale = false;
  /** Never fails: a message that is stored must not count as lost because it could not be read back at once. */
  const read = async (): Promise<void> => {
    try {
      do {
        isStale = false;
        const next = await storage.readSends();
        const known = new Map(stored().map((send) => [send.clientMessageId, send]));
        setStored(
          next.map((send) => {
            const shown = known.get(send.clientMessageId);
            return shown && isSameValue(shown, send) ? shown : send;
          }),
        );
      } while (isStale);
    } catch (failure) {
      console.warn('Messages on their way could not be read.', failure);
    } finally {
      reading = null;
    }
  };
  const refresh = (): Promise<void> => {
    isStale = true;
    reading ??= read();
    return reading;
  };
  void refresh();
  storage.onForeignChange((change) => {
    if (change === 'sends') void refresh();
  });

  return {
    list: () => {
      const ids = new Set(stored().map(({ clientMessageId }) => clientMessageId));
      return [...stored(), ...arriving().filter(({ clientMessageId }) => !ids.has(clientMessageId))];
    },
    add: async (send, chat) => {
      setArriving((others) => [...others, send]);
      try {
        await storage.addSend(send, chat);
        await refresh();
      } finally {
        setArriving((others) => others.filter((other) => other !== send));
      }
    },
    take: async (...request) => {
      const taken = await storage.takeSend(...request);
      await refresh();
      return taken;
    },
    reread: async () => {
      await refresh();
      return stored();
    },
    change: async (id, change) => {
      const changed = await storage.changeSend(id, change);
      await refresh();
      return changed;
    },
  };
};
