/**
 * Threads that are being deleted while the person can still undo it. Each stands in the storage of this computer until its host has
 * deleted it, so a window that closes meanwhile leaves nothing half done. The window that shows the undo holds a lock of its name:
 * nobody else touches it then.
 */
import { anyText, boolean, decoder, record, type TypeOf } from '@tevu/contracts/decoder-kit';

const deletion = record({
  serverId: anyText,
  agentId: anyText,
  threadId: anyText,
  /** It was open before: an undo opens it again. */
  restore: boolean,
});
export interface StoredDeletion extends TypeOf<typeof deletion> {}

const PREFIX = 'tevu:thread-deletion:';
const keyOf = ({ serverId, agentId, threadId }: StoredDeletion): string => PREFIX + JSON.stringify([serverId, agentId, threadId]);

export const storeDeletion = (entry: StoredDeletion): void => localStorage.setItem(keyOf(entry), JSON.stringify(entry));
export const dropDeletion = (entry: StoredDeletion): void => localStorage.removeItem(keyOf(entry));

export const storedDeletions = (serverId: string): readonly StoredDeletion[] => {
  const decode = decoder(deletion, 'Invalid deletion.');
  return Object.keys(localStorage)
    .filter((key) => key.startsWith(PREFIX))
    .flatMap((key) => {
      try {
        return [decode(JSON.parse(localStorage.getItem(key) ?? 'null'))];
      } catch {
        localStorage.removeItem(key);
        return [];
      }
    })
    .filter((entry) => entry.serverId === serverId);
};

/** Keeps the deletion to this window until `settled`. */
export const holdDeletion = (entry: StoredDeletion, settled: Promise<void>): void => {
  void navigator.locks.request(keyOf(entry), () => settled);
};
/** Works on a deletion that no window holds. */
export const withDeletion = (entry: StoredDeletion, work: () => Promise<void>): Promise<void> =>
  navigator.locks.request(keyOf(entry), { ifAvailable: true }, async (lock) => {
    if (lock && localStorage.getItem(keyOf(entry)) !== null) await work();
  });
