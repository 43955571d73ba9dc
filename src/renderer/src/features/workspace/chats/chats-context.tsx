import { createMemo } from 'solid-js';
import { createSimpleContext } from '../../../simple-context.tsx';
import type { ChatEntry } from '../../conversation/model/chat-target.ts';
import { createAgentChats } from '../../sidebar/agent-chats.tsx';
import { chatKinds, type ListedChat } from './chat-kind.ts';

/** All chats of the shown server, whoever they are with. */
const chats = createSimpleContext({
  name: 'Chats',
  init: () => {
    const ofAgents = createAgentChats();
    const ofKinds = chatKinds.map(({ create }) => create());
    const all = createMemo((): readonly ListedChat[] => [...ofKinds.flatMap(({ list }) => list()), ...ofAgents()]);
    const byId = createMemo(() => new Map(all().map((chat) => [`${chat.kind} ${chat.id}`, chat])));
    return {
      /** Agents come last. */
      chats: all,
      /** Undefined for a chat that is gone. */
      chatOf: (entry: ChatEntry | null | undefined): ListedChat | undefined =>
        entry ? byId().get(`${entry.kind} ${entry.id}`) : undefined,
      /** What can be made new, beside agents. */
      makes: () => ofKinds.flatMap(({ make }) => make?.() ?? []),
    };
  },
});
export const ChatsProvider = chats.provider;
export const useChats = chats.use;
