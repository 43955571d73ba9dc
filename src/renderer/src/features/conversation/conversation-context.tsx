import type { LinkRecoveryEvent } from '@tevu/contracts/conversation-snapshot';
import { useText } from '@tevu/ui/text.tsx';
import { type Accessor, batch, createEffect, createMemo, getOwner, on, onCleanup, runWithOwner, untrack } from 'solid-js';
import { tracked } from '../../analytics/tracked.ts';
import { conversationPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useAgentEvents } from './agent-events-context.tsx';
import { createChatPages } from './chat-pages.ts';
import { createChatReads } from './chat-reads.ts';
import type { Conversations } from './conversations.ts';
import type { AgentMessage } from './model/agent-message.ts';
import type { ChatEvent } from './model/chat-log.ts';
import { agentChat } from './model/chat-target.ts';
import { createFrameTask } from './model/frame-task.ts';
import { isOwnThread, threadKey } from './model/keys.ts';
import { mergeLinkRecoveries } from './model/link-recoveries.ts';
import { LiveChat } from './model/live-chat.ts';
import { toAgentMessage } from './model/message-projection.ts';
import { newestReadable } from './model/read-state.ts';
import { createKeyedStore, plainRecord } from './model/stored-record.ts';
import { useTurns } from './turns-context.tsx';
import { useUiErrors } from './ui-errors-context.tsx';

const SEARCH_RESULTS = 100;

const conversation = createSimpleContext({
  name: 'Conversation',
  init: (): Conversations => {
    const { t } = useText();
    const { appFocused } = usePlatform();
    const { appendUiError } = useUiErrors();
    const { onAgentEvent, onReconnected } = useAgentEvents();
    const { agentList, agentOf } = useAgents();
    const turns = useTurns();
    const serverId = useServers().activeServerId()!;
    const isCurrent = createScopeGuard();
    const owner = getOwner();

    const chats = new Map<string, LiveChat>();
    const chatOf = (agentId: string): LiveChat => {
      const chat = chats.get(agentId) ?? new LiveChat(agentId);
      chats.set(agentId, chat);
      return chat;
    };
    const reads = createChatReads((agentId) => chats.get(agentId));

    const linkRecoveries = createKeyedStore<readonly LinkRecoveryEvent[]>();
    const takeRecoveries = (agentId: string, threadId: string | null, told: readonly LinkRecoveryEvent[]): void => {
      if (told.length === 0) return;
      const key = threadKey(agentId, threadId);
      const known = untrack(() => linkRecoveries.values[key]) ?? [];
      linkRecoveries.set(key, mergeLinkRecoveries(known, told, { agentId, threadId }));
    };

    // What happens reaches the screen once per drawing.

    /** By chat, the running turn as it was told last. */
    const toldTurns = new WeakMap<LiveChat, string | null>();
    const show = (chat: LiveChat): void => {
      if (chat.isRestoring) return;
      const { arrived, listChanged, touched } = chat.show();
      if (listChanged) reads.noteMessages(chat, arrived);
      for (const id of touched) {
        const prompt = chat.log.message(id)?.questionPrompt;
        if (prompt?.resolution === null) turns.noteQuestions(prompt.requestId, prompt.questions);
      }
      const { activeTurnId, threadId } = chat.log;
      if (threadId === null || toldTurns.get(chat) === activeTurnId) return;
      toldTurns.set(chat, activeTurnId);
      turns.noteActiveTurn(chat.agentId, activeTurnId);
    };
    let waiting: (readonly [LiveChat, ChatEvent])[] = [];
    const { request, flush } = createFrameTask(() => {
      const events = waiting;
      waiting = [];
      for (const [chat, event] of events) chat.log.applyEvent(event);
      batch(() => {
        for (const chat of new Set(events.map(([changed]) => changed))) show(chat);
      });
    });
    const take = (agentId: string, event: ChatEvent): void => {
      waiting.push([chatOf(agentId), event]);
      request();
    };
    const isOwnChat = (agentId: string, threadId: string | null): boolean =>
      untrack(() => isOwnThread(agentOf(agentId), threadId));
    onAgentEvent('conversation', ({ snapshot }) => {
      const { agentId, threadId, linkRecoveries: told = [] } = snapshot;
      takeRecoveries(agentId, threadId, told);
      if (isOwnChat(agentId, threadId)) take(agentId, { type: 'snapshot', snapshot });
    });
    /** By thread, the number of the last event. */
    const numbers = new Map<string, number>();
    onAgentEvent('conversation-changed', ({ type: _type, ...changes }) => {
      const { agentId, threadId, firstNumber, number, isCut, linkRecoveries: told = [] } = changes;
      takeRecoveries(agentId, threadId, told);
      if (!isOwnChat(agentId, threadId)) return;
      const key = threadKey(agentId, threadId);
      const chat = chatOf(agentId);
      const isMissing = firstNumber - 1 !== (numbers.get(key) ?? 0) && (numbers.has(key) || chat.log.isLoaded);
      numbers.set(key, number);
      take(agentId, { type: 'changes', changes });
      if (isCut || isMissing) readAgain(chat);
    });
    onAgentEvent('conversation-delta', ({ type: _type, ...delta }) => {
      if (isOwnChat(delta.agentId, delta.threadId)) take(delta.agentId, { type: 'delta', delta });
    });
    onAgentEvent('link-recovery', ({ type: _type, ...recovery }) => {
      for (const { agentId, threadId } of recovery.targets) takeRecoveries(agentId, threadId, [recovery]);
    });

    // Pages.

    const pages = createChatPages({
      flush,
      show,
      takeParts: (chat, { threadId, linkRecoveries: told = [], readState }) => {
        takeRecoveries(chat.agentId, threadId, told);
        if (readState) reads.take(chat, readState);
      },
    });
    const load = async (chat: LiveChat): Promise<void> => {
      await pages.load(chat);
      if (!isCurrent()) return;
      if (chat.log.isLoaded) reads.markOwed(chat);
      else reads.markDrawn(chat);
    };
    onReconnected(() => {
      for (const chat of chats.values()) void pages.restore(chat);
      void loadReads();
    });
    /** Something that happened in the chat was not told. */
    const readAgain = (chat: LiveChat): void => {
      flush();
      void pages.restore(chat);
      readMissed();
    };
    /** What is known of chats that nobody looks at: what is unread, and what was said last. */
    const { request: readMissed } = createFrameTask(() => {
      void loadReads();
      conversationPort()
        .agent.requestRuntimeSnapshot(serverId)
        .catch(() => {});
    });
    onAgentEvent('conversation-invalidated', ({ agentId }) => {
      const chat = chats.get(agentId);
      if (chat) void pages.restore(chat);
    });

    // What is unread.

    /** Agents whose read state was asked for. */
    let asked = new Set<string>();
    const loadReads = async (): Promise<void> => {
      const states = await conversationPort()
        .agent.listConversationReads(serverId)
        .catch(() => ({}));
      if (!isCurrent()) return;
      batch(() => {
        for (const [agentId, state] of Object.entries(states)) reads.take(chatOf(agentId), state);
      });
    };
    createEffect(
      on(agentList, (agents) => {
        const present = new Set(agents.map(({ id }) => id));
        for (const [agentId, chat] of chats) {
          if (present.has(agentId) || chat.viewers.size > 0) continue;
          chats.delete(agentId);
          reads.unreadReplies.set(agentId, undefined);
          reads.recentReplies.set(agentId, undefined);
        }
        if (agents.some(({ id }) => !asked.has(id))) void loadReads();
        asked = present;
      }),
    );
    createEffect(
      on(
        appFocused,
        (isFocused) => {
          if (!isFocused) return;
          reads.recentReplies.replace([]);
          for (const chat of chats.values()) {
            if (chat.viewers.size === 0) continue;
            reads.owe(chat);
            reads.markOwed(chat);
          }
        },
        { defer: true },
      ),
    );
    const markRead = async (agentId: string, throughMessageId: string | null): Promise<void> => {
      flush();
      const chat = chatOf(agentId);
      chat.change({ unreadFrom: null });
      const newest = async (): Promise<string | undefined> => {
        const page = await conversationPort().agent.readConversationPage({ agentId, limit: 1 }, serverId);
        return page.messages.at(-1)?.id;
      };
      const through = throughMessageId ?? newestReadable(chat.log.newestMessages)?.id ?? (await newest());
      if (through !== undefined) await reads.mark(chat, through);
    };

    // The rows to draw.

    const drawnRows = new WeakMap<LiveChat, Accessor<readonly AgentMessage[]>>();
    /** An open question is drawn where it can be answered. */
    const rowsOf = (chat: LiveChat): Accessor<readonly AgentMessage[]> => {
      const known = drawnRows.get(chat);
      if (known) return known;
      const rows = runWithOwner(owner, () =>
        createMemo(() => {
          const { messages } = chat.state;
          const isOpen = (row: AgentMessage): boolean => plainRecord(row).questionPrompt?.resolution === null;
          return messages.some(isOpen) ? messages.filter((row) => !isOpen(row)) : messages;
        }),
      )!;
      drawnRows.set(chat, rows);
      return rows;
    };

    return {
      chat: (agentId) => chatOf(agentId).state,
      agentMessages: (agentId) => rowsOf(chatOf(agentId))(),
      linkRecoveries: linkRecoveries.values,

      showChat: (agentId, isReadable = () => true) => {
        const chat = chatOf(agentId);
        chat.viewers.add(isReadable);
        const { unreadCount: count, firstUnreadMessageId: messageId } = untrack(() => chat.state.read);
        if (count > 0 && messageId !== null) chat.change({ unreadFrom: { messageId, count } });
        if (chat.log.isLoaded) reads.markOwed(chat);
        else void load(chat);
        createEffect(on(isReadable, () => reads.markOwed(chat), { defer: true }));
        onCleanup(() => {
          chat.viewers.delete(isReadable);
          if (chat.viewers.size > 0 || !isCurrent()) return;
          turns.acknowledgeFailedTurn(agentId);
          chat.log.trim();
          chat.change({ unreadFrom: null });
          show(chat);
        });
      },
      loadAgentChat: (agentId) => load(chatOf(agentId)),
      loadOlderAgentMessages: (agentId) => pages.loadOlder(chatOf(agentId)),
      loadAgentMessagePage: (agentId, messageId) => pages.loadAround(chatOf(agentId), messageId),
      loadQuotedMessage: (agentId, messageId) => pages.loadQuoted(chatOf(agentId), messageId),
      loadLatestAgentMessages: (agentId) => pages.showNewest(chatOf(agentId)),

      unreadReplies: reads.unreadReplies.values,
      recentReplies: reads.recentReplies.values,
      clearRecentReply: (agentId) => reads.recentReplies.set(agentId, undefined),
      clearRecentReplies: () => reads.recentReplies.replace([]),
      requestConversationRead: (agentId) => {
        const chat = chatOf(agentId);
        reads.owe(chat);
        reads.markOwed(chat);
      },
      markAgentMessagesRead: markRead,
      markAllAgentMessagesRead: async () => {
        const unread = Object.entries(plainRecord(reads.unreadReplies.values)).filter(([, count]) => count !== undefined);
        await Promise.all(
          unread.map(([agentId]) =>
            markRead(agentId, null).catch((failure) =>
              appendUiError(agentChat(serverId, agentId), failure, t('chat.errorStatus.readState')),
            ),
          ),
        );
      },
      searchAgentMessages: async (agentId, query) => {
        const asked = conversationPort().agent.searchConversationMessages({ agentId, query, limit: SEARCH_RESULTS });
        const { results, total } = await tracked(asked, {
          event: 'search_action',
          properties: { scope: 'agent' },
          ofAnswer: (answer) => ({ result_count: answer.total }),
          failureCode: 'search_failed',
        });
        return { messages: results.map(({ message }) => toAgentMessage(message)), total };
      },
    };
  },
});
export const ConversationProvider = conversation.provider;
export const useConversation = conversation.use;
