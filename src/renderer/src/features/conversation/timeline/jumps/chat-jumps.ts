import type { MessageList, Place } from '@tevu/ui/features/message-list/create-message-list.ts';
import { createEffect } from 'solid-js';
import { createScopeGuard } from '../../../../scope-guard.ts';
import { useNavigation } from '../../../workspace/navigation-context.tsx';
import type { AgentMessage } from '../../model/agent-message.ts';
import type { ChatSource } from '../chat-source.ts';
import type { TimelineRows } from '../rows/timeline-rows.ts';
import { flash } from './flash.ts';

interface ChatJumpsInput {
  readonly source: ChatSource;
  readonly timeline: TimelineRows;
  readonly list: MessageList<AgentMessage>;
}

/** Brings the reader of one chat to a message, wherever it lies. */
export const createChatJumps = ({ source, timeline, list }: ChatJumpsInput) => {
  const { chat, target } = source;
  const { messageFocus } = useNavigation();
  const isCurrent = createScopeGuard();

  const drawnRow = (messageId: string): HTMLElement | null => {
    timeline.uncover(messageId);
    const key = timeline.keyOf(messageId);
    return key === undefined ? null : list.elementOf(key);
  };

  /** The row of a message; its part of the chat is loaded if need be. Null when the chat was left or another message asked for. */
  const find = async (messageId: string): Promise<HTMLElement | null> => {
    const row = drawnRow(messageId);
    if (row) return row;
    await source.loadAround(messageId);
    return isCurrent() ? drawnRow(messageId) : null;
  };

  const toNewest = async (): Promise<void> => {
    const isNear = chat.windowMode === 'latest';
    if (!isNear) await source.loadLatest();
    if (isCurrent()) list.toEnd(isNear);
  };

  // Navigation has loaded the message that it asks for.
  let handled = 0;
  createEffect(() => {
    const focus = messageFocus();
    if (!focus || target.kind !== 'agent' || focus.agentId !== target.id || focus.nonce === handled || !chat.loaded) return;
    queueMicrotask(() => {
      const row = isCurrent() ? drawnRow(focus.messageId) : null;
      if (!row) return;
      handled = focus.nonce;
      list.show(row);
      flash(row);
    });
  });

  return {
    find,
    /** Null as with `find`; rejects when the message is gone. */
    reveal: async (messageId: string, place?: Place): Promise<HTMLElement | null> => {
      const isLoaded = timeline.keyOf(messageId) !== undefined;
      const row = await find(messageId);
      if (row) list.show(row, place, isLoaded);
      return row;
    },
    toNewest,
  };
};
export type ChatJumps = ReturnType<typeof createChatJumps>;
