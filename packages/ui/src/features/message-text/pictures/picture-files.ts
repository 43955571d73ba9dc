import { type Accessor, createEffect, createSignal, on } from 'solid-js';
import type { FileTarget, MessageScope } from '../message-scope.tsx';

/** The address of a picture file that a text names: nothing while it loads, null when it cannot be shown. */
export const createPictureFile = (scope: MessageScope, file: Accessor<FileTarget>): Accessor<string | null | undefined> => {
  const [address, setAddress] = createSignal<string | null>();
  createEffect(
    on(file, async (wanted) => {
      const found = await (scope.loadPictureFile?.(wanted) ?? Promise.resolve(null)).catch(() => null);
      if (file() === wanted) setAddress(found);
    }),
  );
  return address;
};
