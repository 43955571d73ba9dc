import { currentText } from '@tevu/ui/text.tsx';
import { createSignal } from 'solid-js';
import { offerUndo } from '../deletion/undo-toast.tsx';

/** Whose photos are hidden while their removal can be taken back. They outlive the screens on which that began. */
const waiting = new Map<string, AbortController>();
const [hidden, setHidden] = createSignal<ReadonlySet<string>>(new Set());

/** `key` names the owner of the photo, with its server. */
export const isPhotoHidden = (key: string): boolean => hidden().has(key);

/** For a new photo or face: the old photo must not be removed behind it. */
export const cancelPhotoRemoval = (key: string): void => waiting.get(key)?.abort();

/** Hides the photo at once. It is removed when nobody took that back. */
export const removePhotoLater = async (key: string, remove: () => Promise<unknown>, onError: (error: unknown) => void) => {
  cancelPhotoRemoval(key);
  const mine = new AbortController();
  waiting.set(key, mine);
  setHidden((keys) => new Set(keys).add(key));
  try {
    const isTakenBack = await offerUndo(currentText().t('avatar.removed'), {}, mine.signal);
    if (!isTakenBack) await remove();
  } catch (error) {
    onError(error);
  }
  if (waiting.get(key) !== mine) return;
  waiting.delete(key);
  setHidden((keys) => new Set([...keys].filter((other) => other !== key)));
};
