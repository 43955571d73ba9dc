import { legacyOf } from '@tevu/contracts/legacy-names';
import { expect, it } from 'vitest';
import { migrateLegacyStorageKeys } from './legacy-storage-keys.ts';

const memoryStorage = (entries: Readonly<Record<string, string>>, room = Number.POSITIVE_INFINITY) => {
  const values = new Map(Object.entries(entries));
  const storage: Storage = {
    get length() {
      return values.size;
    },
    key: (index) => [...values.keys()][index] ?? null,
    getItem: (key) => values.get(key) ?? null,
    setItem: (key, value) => {
      if (values.size >= room) throw new Error('The quota is exceeded.');
      values.set(key, value);
    },
    removeItem: (key) => void values.delete(key),
    clear: () => values.clear(),
  };
  return { storage, entries: () => Object.fromEntries(values) };
};
const old = (name: string): string => legacyOf(`tevu:${name}`);

it('gives old keys their new names, and never a newer value an older one', () => {
  const { storage, entries } = memoryStorage({ [old('one')]: '1', [old('two')]: 'old', 'tevu:two': 'new', other: 'x' });
  expect(migrateLegacyStorageKeys(storage)).toEqual(['tevu:one']);
  expect(entries()).toEqual({ 'tevu:one': '1', 'tevu:two': 'new', other: 'x' });
});

it('leaves everything as it was when there is no room', () => {
  const before = { [old('one')]: '1', [old('two')]: '2' };
  const { storage, entries } = memoryStorage(before, 3);
  expect(() => migrateLegacyStorageKeys(storage)).toThrow('quota');
  expect(entries()).toEqual(before);
});
