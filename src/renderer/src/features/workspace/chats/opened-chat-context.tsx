import { createEffect, createSignal, on } from 'solid-js';
import { createSimpleContext } from '../../../simple-context.tsx';
import { type ChatEntry, isSameChat } from '../../conversation/model/chat-target.ts';
import { useSpaces } from '../spaces-context.tsx';

/** The channel or person whose chat fills the window. While it is null, the chats of agents do. */
const openedChat = createSimpleContext({
  name: 'OpenedChat',
  init: () => {
    const [opened, setOpened] = createSignal<ChatEntry | null>(null, { equals: isSameChat });
    // Another space comes with its own chats.
    createEffect(on(useSpaces().spaceRevision, () => setOpened(null), { defer: true }));
    return { openedChat: opened, setOpenedChat: (chat: ChatEntry | null) => setOpened(chat) };
  },
});
export const OpenedChatProvider = openedChat.provider;
export const useOpenedChat = openedChat.use;
