import { createSignal } from 'solid-js';
import { type ChatEntry, isSameChat } from '../conversation/model/chat-target.ts';
import { isWriting } from './typing.ts';

const LONGEST = 50;

/** The chats that this window has shown, for Back and Forward. `exists`: the chat can still be opened. */
export const createChatHistory = (exists: (entry: ChatEntry) => boolean) => {
  const [state, setState] = createSignal<{ readonly entries: readonly ChatEntry[]; readonly index: number }>({
    entries: [],
    index: -1,
  });
  const entryAt = (index: number): ChatEntry | undefined => state().entries[index];

  /** The open chat is passed by: without what was deleted between, it can stand on both sides of itself. */
  const nearest = (offset: -1 | 1): number => {
    const { entries, index } = state();
    const open = entries[index];
    for (let place = index + offset; place >= 0 && place < entries.length; place += offset) {
      const entry = entries[place]!;
      if (!isSameChat(entry, open) && exists(entry)) return place;
    }
    return -1;
  };

  return {
    entryAt,
    nearest,
    previous: () => entryAt(nearest(-1)),
    next: () => entryAt(nearest(1)),
    /** `target`: where Back or Forward is going, which keeps what lies on the other side. Null for any other way to a chat. */
    record: (entry: ChatEntry, target: number | null): void => {
      const { entries, index } = state();
      if (target !== null && isSameChat(entries[target], entry)) setState({ entries, index: target });
      else if (!isSameChat(entries[index], entry)) {
        const next = [...entries.slice(0, index + 1), entry].slice(-LONGEST);
        setState({ entries: next, index: next.length - 1 });
      }
    },
  };
};

export const chatHistoryShortcut = (event: KeyboardEvent, mac: boolean): 'back' | 'forward' | null => {
  const { altKey, ctrlKey, key, metaKey, shiftKey, target } = event;
  const held = mac ? metaKey && !altKey && !ctrlKey : altKey && !metaKey && !ctrlKey && !isWriting(target);
  if (!held || shiftKey) return null;
  const [back, forward] = mac ? ['[', ']'] : ['ArrowLeft', 'ArrowRight'];
  if (key === back) return 'back';
  return key === forward ? 'forward' : null;
};
/** As hints name the two keys. */
export const chatHistoryKeys = (mac: boolean) => (mac ? { back: '⌘[', forward: '⌘]' } : { back: 'Alt+←', forward: 'Alt+→' });
