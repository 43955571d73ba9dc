import { legacyOf } from '@tevu/contracts/legacy-names';

const LEGACY = legacyOf('tevu');
const currentName = (key: string): string => key.replace(LEGACY, 'tevu');
const keysOf = (storage: Storage): string[] =>
  Array.from({ length: storage.length }, (_, index) => storage.key(index)).filter((key) => key !== null);

/**
 * Gives what older builds saved its name of today. A value that already stands there wins. Answers the names that it wrote; when
 * the storage has no room for a copy, everything stays as it was for another try.
 */
export const migrateLegacyStorageKeys = (storage: Storage): string[] => {
  const legacyKeys = keysOf(storage).filter((key) => key.includes(LEGACY));
  const written: string[] = [];
  try {
    for (const key of legacyKeys) {
      const value = storage.getItem(key);
      if (value === null || storage.getItem(currentName(key)) !== null) continue;
      storage.setItem(currentName(key), value);
      written.push(currentName(key));
    }
  } catch (failure) {
    for (const key of written) storage.removeItem(key);
    throw failure;
  }
  // Every value has its copy by now: nothing is lost if this ends half way.
  for (const key of legacyKeys) storage.removeItem(key);
  return written;
};
