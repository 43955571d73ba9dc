import { REFUSED, type Rule } from '@tevu/contracts/decoder-kit';
import { type Accessor, createSignal, onCleanup } from 'solid-js';
import { samePlainValue } from '../settings/plain-values.ts';

export interface StoredValue<Value> {
  readonly value: Accessor<Value>;
  /** Starts from what is saved: another window may have changed it since this one looked. */
  readonly update: (change: (saved: Value) => Value) => void;
}

/** Something that all windows on this computer share. What cannot be read is as if it were not there. */
export const createStoredValue = <Value>(key: string, rule: Rule<Value>, initial: Value): StoredValue<Value> => {
  const read = (): Value => {
    try {
      const saved = rule.read(JSON.parse(localStorage.getItem(key) ?? 'null'));
      return saved === REFUSED ? initial : saved;
    } catch {
      return initial;
    }
  };
  const [value, setValue] = createSignal(read(), { equals: samePlainValue });
  const follow = (event: StorageEvent): void => {
    // Without a key: the whole storage was cleared.
    if (event.key === null || event.key === key) setValue(read);
  };
  addEventListener('storage', follow);
  onCleanup(() => removeEventListener('storage', follow));
  return {
    value,
    update: (change) => {
      const next = change(read());
      setValue(() => next);
      try {
        if (samePlainValue(next, initial)) localStorage.removeItem(key);
        else localStorage.setItem(key, JSON.stringify(next));
      } catch {
        // The storage is full: the choice holds in this window.
      }
    },
  };
};
