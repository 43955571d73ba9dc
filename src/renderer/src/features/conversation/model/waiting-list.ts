import { createSignal } from 'solid-js';
import { createStored, plainRecord, updateStored } from './stored-record.ts';

interface Waiting {
  readonly requestId: string | number;
}
/** Hosts may tell a number as text. */
const keyOf = ({ requestId }: Waiting): string => String(requestId);

export interface WaitingList<Item extends Waiting> {
  /** Oldest first; each is a live record. */
  readonly items: () => readonly Item[];
  readonly put: (item: Item) => void;
  readonly change: (requestId: string | number, changes: Partial<Item>) => void;
  readonly remove: (requestId: string | number) => void;
  /**
   * The host has told what waits, with shortened texts. What is known already keeps its own. Unless the list is `complete`, what it
   * lacks may wait too.
   */
  readonly reconcile: (told: readonly Item[], complete: boolean) => void;
}

export const createWaitingList = <Item extends Waiting>(): WaitingList<Item> => {
  const [items, setItems] = createSignal<readonly Item[]>([]);
  const find = (requestId: string | number): Item | undefined =>
    items().find((item) => keyOf(plainRecord(item)) === String(requestId));
  const change = (requestId: string | number, changes: Partial<Item>): void => {
    const item = find(requestId);
    if (item) updateStored(item, { ...plainRecord(item), ...changes });
  };
  return {
    items,
    change,
    put: (item) => {
      const known = find(item.requestId);
      if (known) updateStored(known, item);
      else setItems((others) => [...others, createStored(item)]);
    },
    remove: (requestId) => {
      const gone = find(requestId);
      if (gone) setItems((all) => all.filter((item) => item !== gone));
    },
    reconcile: (told, complete) => {
      const isTold = new Set(told.map(keyOf));
      const known = items().filter((item) => !complete || isTold.has(keyOf(plainRecord(item))));
      const isKnown = new Set(known.map((item) => keyOf(plainRecord(item))));
      const fresh = told.filter((item) => !isKnown.has(keyOf(item))).map((item) => createStored(item));
      if (fresh.length > 0 || known.length !== items().length) setItems([...known, ...fresh]);
    },
  };
};
