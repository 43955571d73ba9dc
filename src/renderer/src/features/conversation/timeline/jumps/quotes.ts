import type { MessageList } from '@tevu/ui/features/message-list/create-message-list.ts';
import { onCleanup } from 'solid-js';
import type { AgentMessage } from '../../model/agent-message.ts';
import { centreOf, drawnMatch, forgetAll } from '../../search/drawn-matches.ts';
import { createQuoteMark } from '../../search/highlights.ts';
import { searchPattern } from '../../search/text-search.ts';
import type { ChatJumps } from './chat-jumps.ts';
import { flash } from './flash.ts';

/** From a quote to the passage that it repeats, which is marked until the next press. */
export const createQuotes = (jumps: ChatJumps, list: MessageList<AgentMessage>) => {
  const mark = createQuoteMark();
  const clear = (event: Event): void => {
    if (event instanceof KeyboardEvent && event.key !== 'Escape') return;
    mark([]);
    removeEventListener('pointerdown', clear, true);
    removeEventListener('keydown', clear, true);
  };
  onCleanup(() => clear(new Event('end')));

  return {
    /** Rejects when the message is gone. */
    open: async (messageId: string, passage: string): Promise<void> => {
      const row = await jumps.find(messageId);
      if (!row) return;
      forgetAll();
      // Words of several paragraphs begin in the first of them.
      const range = [passage, passage.trim().split('\n', 1)[0]!]
        .map((words) => drawnMatch(row, searchPattern(words) ?? '', 0))
        .find((found) => found !== undefined);
      list.show(row, range && centreOf(range));
      if (!range) return flash(row);
      mark([range]);
      addEventListener('pointerdown', clear, true);
      addEventListener('keydown', clear, true);
    },
  };
};
export type Quotes = ReturnType<typeof createQuotes>;
