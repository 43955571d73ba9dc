import type { MessageList } from '@tevu/ui/features/message-list/create-message-list.ts';
import { createComputed, createEffect, createMemo, createSignal, on, untrack } from 'solid-js';
import type { ChatRows } from '../../conversations.ts';
import type { AgentMessage } from '../../model/agent-message.ts';
import { plainRecord } from '../../model/stored-record.ts';
import { countableTimelineMessage, NOTHING_NEW, tallyNewMessages } from '../rows/new-messages.ts';
import type { TimelineRows } from '../rows/timeline-rows.ts';

interface NewMessagesInput {
  readonly chat: ChatRows;
  readonly timeline: TimelineRows;
  readonly list: MessageList<AgentMessage>;
}

/** What has come since the person last looked, and while he reads further up. */
export const createNewMessages = ({ chat, timeline, list }: NewMessagesInput) => {
  // The tally.
  const [tally, setTally] = createSignal(NOTHING_NEW);
  // Before the list follows the new rows: by then every arrival looks like one that was watched.
  createComputed(
    on(timeline.rows, (rows) => {
      // What follows an older message is not new.
      if (untrack(() => chat.windowMode) === 'around') return void setTally(({ count }) => ({ count, anchorId: null }));
      const counted = rows.map((row) => ({ id: timeline.rowKey(row), countable: countableTimelineMessage(plainRecord(row)) }));
      setTally((before) => tallyNewMessages(before, counted, untrack(list.isFollowing)));
    }),
  );
  createEffect(() => list.isNearEnd() && chat.windowMode === 'latest' && setTally(({ anchorId }) => ({ count: 0, anchorId })));

  // The line above the first unread message.
  const dividerKey = createMemo((): string | undefined => {
    const id = chat.unreadFrom?.messageId;
    if (id === undefined) return undefined;
    const { messages } = chat;
    const first = messages.findIndex((row) => plainRecord(row).id === id);
    // What is not drawn by itself has the line above what follows it.
    const shown = messages.slice(Math.max(first, 0)).find((row) => timeline.keyOf(plainRecord(row).id) !== undefined);
    return timeline.keyOf(id) ?? (first === -1 || !shown ? undefined : timeline.keyOf(plainRecord(shown).id));
  });
  const [isDividerSeen, setDividerSeen] = createSignal(false);
  createEffect(
    on(
      () => chat.unreadFrom?.messageId,
      () => setDividerSeen(false),
    ),
  );

  /** The line lies further up than anything that is drawn, if it is loaded at all. */
  const isDividerAbove = createMemo((): boolean => {
    const key = dividerKey();
    return key === undefined || timeline.placeOf(key) < list.stretch().first;
  });

  return {
    /** Messages that came below while the reader was further up. */
    count: () => tally().count,
    /** The row that the line stands above. */
    dividerKey,
    /** The reader comes across the line. */
    seeDivider: (): void => void setDividerSeen(true),
    /** Unread messages above the view, to which the reader may want to go. */
    unseenCount: (): number => (isDividerSeen() || !isDividerAbove() ? 0 : (chat.unreadFrom?.count ?? 0)),
  };
};
export type NewMessages = ReturnType<typeof createNewMessages>;
