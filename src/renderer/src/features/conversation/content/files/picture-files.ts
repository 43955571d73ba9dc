import type { FileTarget } from '@tevu/ui/features/message-text/message-scope.tsx';
import type { ChatFiles } from './chat-files.ts';

/** A larger picture opens from its name. */
const LARGEST_BYTES = 10_485_760;
const MOST_KEPT = 40;

/** The pictures that messages name by path, each read once while the chat is open. */
export const createPictureFiles = (files: ChatFiles) => {
  const known = new Map<string, Promise<string | null>>();
  const read = async (file: FileTarget): Promise<string | null> => {
    const { kind, address } = await files
      .read(file, { maxBytes: LARGEST_BYTES, isUnasked: true })
      .catch(() => ({ kind: 'none', address: undefined }));
    return kind === 'image' && address !== undefined ? address : null;
  };
  return {
    /** Null when the file is not there, or no picture. */
    load: (file: FileTarget): Promise<string | null> => {
      const key = `${file.kind}:${file.path}`;
      const earlier = known.get(key);
      if (earlier) return earlier;
      const [oldest] = known.keys();
      if (known.size >= MOST_KEPT && oldest !== undefined) known.delete(oldest);
      const picture = read(file).then((address) => {
        // The agent may still be about to write it.
        if (address === null) known.delete(key);
        return address;
      });
      known.set(key, picture);
      return picture;
    },
  };
};
