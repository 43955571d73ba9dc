import type { ConversationPage, PageAnchor } from '@tevu/contracts/conversation-snapshot';
import { useText } from '@tevu/ui/text.tsx';
import { batch, untrack } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { useServers } from '../servers/servers-context.tsx';
import type { PageRead } from './model/chat-log.ts';
import { nextFrame } from './model/frame-task.ts';
import type { LiveChat } from './model/live-chat.ts';

const PAGE_SIZE = 50;
/** How far back a chat is read again after the connection was away. */
const RESTORED_PAGES = 20;

export interface ChatPageHooks {
  /** Applies the events that wait for the next drawing. */
  readonly flush: () => void;
  readonly show: (chat: LiveChat) => void;
  /** What a page tells beside its messages. */
  readonly takeParts: (chat: LiveChat, page: ConversationPage) => void;
}

/** Reads the pages of one server's chats. */
export const createChatPages = ({ flush, show, takeParts }: ChatPageHooks) => {
  const { t, errorMessage } = useText();
  const { activeServer, activeServerId } = useServers();
  const serverId = activeServerId()!;
  const isCurrent = createScopeGuard();
  /** By chat: only the newest wish for a place in it counts. */
  const wishes = new WeakMap<LiveChat, number>();
  const loads = new WeakMap<LiveChat, Promise<void>>();
  const wish = (chat: LiveChat): (() => boolean) => {
    const number = (wishes.get(chat) ?? 0) + 1;
    wishes.set(chat, number);
    return () => isCurrent() && wishes.get(chat) === number;
  };
  const canAsk = (): boolean => untrack(() => activeServer()?.kind !== 'remote' || activeServer()?.state === 'online');

  /** Null when the window has gone to another server meanwhile. */
  const read = async (
    chat: LiveChat,
    anchor: PageAnchor,
    apply: (page: ConversationPage, read: PageRead) => void,
  ): Promise<ConversationPage | null> => {
    flush();
    const open = chat.log.beginRead();
    try {
      const page = await conversationPort().agent.readConversationPage(
        { agentId: chat.agentId, anchor, limit: PAGE_SIZE },
        serverId,
      );
      if (chat.log.isLoaded) await nextFrame();
      if (!isCurrent()) return null;
      flush();
      batch(() => {
        apply(page, open);
        takeParts(chat, page);
        show(chat);
      });
      return page;
    } finally {
      chat.log.endRead(open);
    }
  };
  const readNewest = (chat: LiveChat): Promise<unknown> =>
    read(chat, { type: 'latest' }, (page, open) => chat.log.applyLatestPage(page, open));
  const readAround = (chat: LiveChat, messageId: string, isWanted: () => boolean): Promise<ConversationPage | null> =>
    read(chat, { type: 'around', messageId }, (page, open) => {
      if (isWanted() && page.messages.some(({ id }) => id === messageId)) chat.log.applyPageAround(page, open);
    });
  const readOlder = async (chat: LiveChat): Promise<void> => {
    const { log } = chat;
    const { history } = log;
    if (history.olderCursor === null) return;
    await read(chat, { type: 'before', cursor: history.olderCursor }, (page, open) => {
      if (log.history === history) log.applyOlderPage(page, open);
    });
  };

  /** One load at a time: whoever asks meanwhile gets the same. */
  const load = (chat: LiveChat): Promise<void> => {
    const running = loads.get(chat);
    if (running || !canAsk()) return running ?? Promise.resolve();
    chat.change({ loading: true, loadError: null });
    const loading = readNewest(chat)
      .then(
        () => null,
        () => t('server.connection.conversationFailed'),
      )
      .then((loadError) => {
        loads.delete(chat);
        if (isCurrent()) chat.change({ loading: false, loadError });
      });
    loads.set(chat, loading);
    return loading;
  };

  return {
    load,

    loadOlder: async (chat: LiveChat): Promise<void> => {
      if (untrack(() => chat.state.olderLoading) || chat.log.history.olderCursor === null) return;
      chat.change({ olderLoading: true, olderError: null });
      let olderError: string | null = null;
      try {
        await readOlder(chat);
      } catch (failure) {
        olderError = errorMessage(failure, t('chat.history.olderFailed'));
      }
      if (isCurrent()) chat.change({ olderLoading: false, olderError });
    },

    loadAround: async (chat: LiveChat, messageId: string): Promise<ConversationPage | null> => {
      const isWanted = wish(chat);
      const page = await readAround(chat, messageId, isWanted);
      if (!isWanted()) return null;
      if (!page?.messages.some(({ id }) => id === messageId)) throw new Error(t('chat.messageUnavailable'));
      return page;
    },

    /** A quoted message of which nothing is known, because no page has told the message that quotes it. */
    loadQuoted: async (chat: LiveChat, messageId: string): Promise<void> => {
      const page = await conversationPort()
        .agent.readConversationPage({ agentId: chat.agentId, anchor: { type: 'around', messageId }, limit: 1 }, serverId)
        .catch(() => null);
      if (!isCurrent()) return;
      chat.log.takeQuoted(messageId, page?.messages.find(({ id }) => id === messageId) ?? null);
      show(chat);
    },

    showNewest: async (chat: LiveChat): Promise<void> => {
      const isWanted = wish(chat);
      if (!chat.log.isLoaded) await readNewest(chat);
      if (!isWanted()) return;
      chat.log.showNewest();
      show(chat);
    },

    /** Events were missed. What is on the screen is read again, and changes there all at once. */
    restore: async (chat: LiveChat): Promise<void> => {
      const { log } = chat;
      const { messages, isWindowed } = log;
      log.loseTrack();
      if (chat.viewers.size === 0) return;
      chat.isRestoring = true;
      // A load that began before counts for nothing.
      await load(chat);
      if (!log.isLoaded) await load(chat);
      try {
        const middle = messages[Math.floor(messages.length / 2)];
        if (isWindowed && middle) await readAround(chat, middle.id, wish(chat));
        const isBack = (): boolean => log.messages.some(({ id }) => id === messages[0]?.id) || !log.history.hasOlder;
        for (let pages = 1; !isBack() && pages < RESTORED_PAGES; pages += 1) await readOlder(chat);
      } catch {
        // The newest messages are there, and the others can be loaded again.
      }
      chat.isRestoring = false;
      if (isCurrent()) show(chat);
    },
  };
};
