import { isBoolean, isDynamicRecord } from '@tevu/contracts/runtime-values';
import { createSignal } from 'solid-js';

const STORED = 'tevu:background-work-open';

/** What could not be stored holds until the page closes. */
const inMemory = new Map<string, boolean>();
const [revision, setRevision] = createSignal(0);

const stored = (): Record<string, unknown> => {
  try {
    const value: unknown = JSON.parse(localStorage.getItem(STORED) ?? '');
    return isDynamicRecord(value) ? value : {};
  } catch {
    return {};
  }
};

/** Whether the person wants to see the background work of a chat; undefined for one where nobody chose. */
export const backgroundWorkOpen = (chatKey: string | undefined): boolean | undefined => {
  revision();
  if (chatKey === undefined) return undefined;
  const all = stored();
  const kept = Object.hasOwn(all, chatKey) ? all[chatKey] : undefined;
  return inMemory.get(chatKey) ?? (isBoolean(kept) ? kept : undefined);
};

export const setBackgroundWorkOpen = (chatKey: string | undefined, isOpen: boolean): void => {
  if (chatKey === undefined) return;
  try {
    localStorage.setItem(STORED, JSON.stringify({ ...stored(), [chatKey]: isOpen }));
    inMemory.delete(chatKey);
  } catch {
    inMemory.set(chatKey, isOpen);
  }
  setRevision((count) => count + 1);
};
