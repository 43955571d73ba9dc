import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSignal, on, onCleanup, onMount } from 'solid-js';
import { tracked } from '../../analytics/tracked.ts';
import { appPort, conversationPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { useComposers } from '../composer/composers-context.tsx';
import { useConversation } from '../conversation/conversation-context.tsx';
import type { AgentMessage } from '../conversation/model/agent-message.ts';
import { agentChat, type ChatEntry, isSameChat } from '../conversation/model/chat-target.ts';
import { toAgentMessage } from '../conversation/model/message-projection.ts';
import { useUiErrors } from '../conversation/ui-errors-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { isMac, usePlatform, usesTouchLayout } from '../window/platform-context.tsx';
import { useAgentThreads } from './agent-threads-context.tsx';
import { useAgents } from './agents-context.tsx';
import { chatHistoryShortcut, createChatHistory } from './chat-history.ts';
import type { ListedChat } from './chats/chat-kind.ts';
import { useChats } from './chats/chats-context.tsx';
import { useOpenedChat } from './chats/opened-chat-context.tsx';
import { useLayout } from './layout-context.tsx';
import { isStrayLetter, isWriting } from './typing.ts';
import { useWindowPage } from './window-page-context.tsx';

export interface MessageSearchHit {
  readonly agentId: string;
  readonly message: AgentMessage;
}
export interface MessageSearchAnswer {
  readonly results: readonly MessageSearchHit[];
  readonly total: number;
  readonly nextCursor: string | null;
}

/** The chat is to be scrolled to this message. */
export interface MessageFocus {
  readonly agentId: string;
  readonly messageId: string;
  readonly nonce: number;
}

const SEARCH_PAGE = 100;
const GLOBAL_SEARCH = {
  event: 'search_action',
  properties: { scope: 'global' },
  ofAnswer: ({ total }: { readonly total: number }) => ({ result_count: total }),
  failureCode: 'search_failed',
};
const hitKey = (agentId: string, messageId: string): string => `${agentId} ${messageId}`;

/** Which chat is open, and every way from one to another. */
const navigation = createSimpleContext({
  name: 'Navigation',
  init: () => {
    const { t } = useText();
    const { chatWindow } = usePlatform();
    const { showAgents, page } = useWindowPage();
    const { isDrawerOpen, setDrawerOpen } = useLayout();
    const { appendUiError } = useUiErrors();
    const agents = useAgents();
    const { chatOf } = useChats();
    const { openedChat, setOpenedChat } = useOpenedChat();
    const threads = useAgentThreads();
    const conversation = useConversation();
    const { focusComposer } = useComposers();
    const serverId = useServers().activeServerId()!;
    const isCurrent = createScopeGuard();

    const [messageFocus, setMessageFocus] = createSignal<MessageFocus | null>(null);
    const [globalSearchOpen, setGlobalSearchVisibility] = createSignal(false);
    /** The side thread of each hit of the latest search that lies in one. */
    const threadOfHit = new Map<string, string>();

    /** Whoever was writing in another chat goes on in this one, and so does who found it in the list over a small window. */
    const writesOn = (): boolean => isWriting(document.activeElement) || (isDrawerOpen() && !usesTouchLayout());

    /** True when the chat opened in this window. */
    const selectAgent = (agentId: string, isBeside = false): boolean => {
      if (agents.agentSetup() && agents.creatingAgent()) return false;
      if (chatWindow !== null && chatWindow.agentId !== agentId) {
        void appPort().openChatWindow({ serverId: chatWindow.serverId, agentId });
        return false;
      }
      const isWritingOn = isBeside || writesOn();
      showAgents();
      agents.closeAgentSetup();
      setDrawerOpen(false);
      setOpenedChat(null);
      if (isBeside) agents.panes.showBeside(agentId);
      else agents.setActiveAgentId(agentId);
      if (isWritingOn) focusComposer(agentChat(serverId, agentId));
      conversation.clearRecentReply(agentId);
      conversation.requestConversationRead(agentId, true);
      return true;
    };

    /** True when the chat opened in this window. */
    const selectChat = (chat: ChatEntry): boolean => {
      const { kind, id } = chat;
      if (kind === 'agent') return selectAgent(id);
      // The window of one agent's chat shows no other.
      if (chatWindow !== null || (agents.agentSetup() && agents.creatingAgent())) return false;
      const isWritingOn = writesOn();
      showAgents();
      agents.closeAgentSetup();
      setDrawerOpen(false);
      setOpenedChat({ kind, id });
      if (isWritingOn) focusComposer({ serverId, kind, id });
      return true;
    };
    createEffect((before: ListedChat | undefined) => {
      const chat = chatOf(openedChat());
      if (before && !chat && isSameChat(before, openedChat())) setOpenedChat(null);
      return chat;
    });

    /** Opens the chat's rows around a message. Who looks for one has seen what is new. */
    const openAgentMessage = async (agentId: string, messageId: string): Promise<void> => {
      const report = (failure: unknown, fallback: 'app.errorStatus.messageLoad' | 'chat.errorStatus.readState'): void =>
        appendUiError(agentChat(serverId, agentId), failure, t(fallback));
      let boundary = messageId;
      try {
        const rows = await conversation.loadAgentMessagePage(agentId, messageId);
        if (!rows || !isCurrent()) return;
        setMessageFocus({ agentId, messageId, nonce: Date.now() });
        boundary = rows.messages.at(-1)?.id ?? messageId;
      } catch (failure) {
        report(failure, 'app.errorStatus.messageLoad');
        return;
      }
      const newest = await conversationPort()
        .agent.readConversationPage({ agentId, anchor: { type: 'latest' }, limit: 1 }, serverId)
        .catch(() => null);
      if (!isCurrent()) return;
      try {
        await conversation.markAgentMessagesRead(agentId, newest?.messages.at(-1)?.id ?? boundary);
      } catch (failure) {
        report(failure, 'chat.errorStatus.readState');
      }
    };

    const openChat = createMemo(
      (): ChatEntry | null => {
        const id = agents.activeAgentId();
        if (page() !== 'agents' || agents.agentSetup()) return null;
        return openedChat() ?? (id === null ? null : { kind: 'agent', id });
      },
      null,
      { equals: isSameChat },
    );

    const history = createChatHistory((entry) => chatOf(entry) !== undefined);
    let target: number | null = null;
    createEffect(
      on(openChat, (entry) => {
        if (entry) history.record(entry, target);
        target = null;
      }),
    );
    const goInHistory = (offset: -1 | 1): void => {
      const place = history.nearest(offset);
      const entry = history.entryAt(place);
      if (!entry) return;
      target = place;
      if (!selectChat(entry)) target = null;
    };
    onMount(() => {
      const follow = (event: KeyboardEvent): void => {
        // Whoever has opened a chat can write at once, and the keys of the list work until then.
        const chat = openChat();
        if (chat && !globalSearchOpen() && isStrayLetter(event)) focusComposer({ serverId, ...chat });
        const direction = chatHistoryShortcut(event, isMac);
        if (direction === null || event.defaultPrevented) return;
        event.preventDefault();
        goInHistory(direction === 'back' ? -1 : 1);
      };
      addEventListener('keydown', follow);
      onCleanup(() => removeEventListener('keydown', follow));
    });

    return {
      selectAgent: (agentId: string) => selectAgent(agentId),
      /** Beside the chat that was used last, which stays open. */
      openBeside: (agentId: string) => selectAgent(agentId, true),
      selectChat,
      openAgentMessage,
      messageFocus,
      openChat,
      history,
      goInHistory,
      globalSearchOpen,
      setGlobalSearchVisibility,

      searchGlobalMessages: async (query: string, cursor?: string): Promise<MessageSearchAnswer> => {
        const asked = conversationPort().agent.searchConversationMessages({
          query,
          limit: SEARCH_PAGE,
          includeSideThreads: true,
          ...(cursor !== undefined && { cursor }),
        });
        const answer = await (cursor === undefined ? tracked(asked, GLOBAL_SEARCH) : asked);
        if (cursor === undefined) threadOfHit.clear();
        for (const { agentId, message, taskId } of answer.results) {
          if (taskId !== undefined) threadOfHit.set(hitKey(agentId, message.id), taskId);
        }
        const results = answer.results.map(({ agentId, message }) => ({ agentId, message: toAgentMessage(message) }));
        return { results, total: answer.total, nextCursor: answer.nextCursor };
      },
      selectGlobalSearchMessage: async (agentId: string, messageId: string): Promise<void> => {
        const threadId = threadOfHit.get(hitKey(agentId, messageId));
        if (threadId !== undefined) threads.open(agentId, threadId);
        if (selectAgent(agentId) && threadId === undefined) await openAgentMessage(agentId, messageId);
      },
    };
  },
});
export const NavigationProvider = navigation.provider;
export const useNavigation = navigation.use;
