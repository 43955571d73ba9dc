import { MessageList } from '@tevu/ui/features/message-list/message-list.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createSignal, type JSX, Show, untrack } from 'solid-js';
import { createScopeGuard } from '../../../scope-guard.ts';
import { ConversationLoadNotice } from '../conversation-load-notice.tsx';
import { ChatSearchBar } from '../search/chat-search-bar.tsx';
import { useTurns } from '../turns-context.tsx';
import './chat-list.css';
import { followChatKeys, stepThroughMessages } from './chat-keys.ts';
import { ChatRow } from './chat-row.tsx';
import { useChatView } from './chat-view.ts';
import { OlderPages } from './marks/older-pages.tsx';
import { ReturnPill, ToNewestPill } from './marks/pills.tsx';
import { UnreadMessagesBanner } from './marks/unread-banner.tsx';
import { MessageMenu } from './messages/message-menu.tsx';
import { ChatScrollRail } from './rail/chat-scroll-rail.tsx';

/**
 * The reader finds the first unread message a third of the way down, below the last one that he knows. An agent that waits for an
 * answer asks at the end: there the chat stays.
 */
const UnreadOpening = () => {
  const { chat, list, news, source } = useChatView();
  const turns = useTurns();
  const isCurrent = createScopeGuard();
  const open = (): void => {
    const { agentId } = source;
    if (agentId !== undefined && (turns.promptOf(agentId, chat.threadId) || turns.approvalOf(agentId, chat.threadId))) return;
    const key = news.dividerKey();
    // Who has scrolled or asked for a message is somewhere else already.
    const row = isCurrent() && key !== undefined && list.isFollowing() ? list.elementOf(key) : null;
    if (!row) return;
    const last = row.previousElementSibling?.classList.contains('virtual-chat-row') ? row.previousElementSibling : null;
    list.show(row, (_row, view) => Math.min(view.height / 3, last?.getBoundingClientRect().height ?? 0));
    if (list.isNearEnd()) list.toEnd();
  };
  let isDue = true;
  createEffect(() => {
    if (!isDue || (!chat.loaded && news.dividerKey() === undefined)) return;
    isDue = false;
    queueMicrotask(open);
  });
  return null;
};

interface ChatListProps {
  /** Below the last message: who works on an answer. */
  readonly activity: JSX.Element;
  /** What waits for the person, at the very end. */
  readonly cards: JSX.Element;
  /** In place of messages, while there are none. */
  readonly empty: JSX.Element;
}

/** What was said in a chat, and the ways through it. */
export const ChatList = (props: ChatListProps) => {
  const { t } = useText();
  const { chat, list, source, timeline, replies, search } = useChatView();
  followChatKeys();

  createEffect(() => {
    timeline.rows();
    if (!list.wantsOlder() || !chat.loaded || !chat.page.hasOlder || chat.olderLoading || chat.olderError) return;
    void source.loadOlder();
  });
  // Below an older message the reader goes on to the newer ones.
  const [isLoadingNewer, setLoadingNewer] = createSignal(false);
  createEffect(() => {
    const last = chat.messages.at(-1);
    if (!last || !list.wantsNewer() || isLoadingNewer()) return;
    setLoadingNewer(true);
    const done = (): boolean => setLoadingNewer(false);
    source.loadAround(untrack(() => last.id)).then(done, done);
  });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys reach it from the messages
    <div class="chat-list" ref={search.bind} onKeyDown={stepThroughMessages}>
      <MessageMenu>
        <MessageList
          list={list}
          label={t('chat.messages.label')}
          before={<OlderPages />}
          after={props.activity}
          atEnd={props.cards}
        >
          {(row) => <ChatRow row={row} />}
        </MessageList>
      </MessageMenu>
      <UnreadOpening />
      <Show when={timeline.rows().length > 0}>
        <ChatScrollRail />
      </Show>
      <UnreadMessagesBanner />
      <ChatSearchBar />
      <Show when={replies.returnId() !== null} fallback={<ToNewestPill />}>
        <ReturnPill />
      </Show>
      <Show when={chat.loaded && timeline.rows().length === 0}>{props.empty}</Show>
      <Show when={!chat.loaded && timeline.rows().length === 0}>
        <ConversationLoadNotice
          name={source.name()}
          loading={chat.loading}
          error={chat.loadError}
          onRetry={() => void source.load()}
        />
      </Show>
    </div>
  );
};
