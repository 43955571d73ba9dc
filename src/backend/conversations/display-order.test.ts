import { FEED_TAIL_MARK } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { refreshThreadOrder } from '../database/message-order.ts';
import { temporaryDatabase } from '../database/testing/temporary-database.ts';
import { ConversationWriter } from './conversation-writer.ts';
import { otherTurnSortsAfter, sortConversationMessages } from './display-order.ts';
import { NEWEST_FIRST } from './page-cursors.ts';
import { addThread, message } from './testing/temporary-conversations.ts';

const said = (id: string, minute: number, turnId?: string, more: Partial<ConversationMessage> = {}): ConversationMessage =>
  message(id, { createdAt: new Date(Date.UTC(2026, 0, 1, 0, minute)).toISOString(), ...(turnId && { turnId }), ...more });
const asked = (id: string, minute: number, turnId?: string) => said(id, minute, turnId, { author: 'user' });
const thought = (id: string, minute: number, turnId?: string) => said(id, minute, turnId, { itemType: 'commentary' });

test.each<[string, ConversationMessage[]]>([
  [
    'an answer stands with its question, whatever was asked meanwhile',
    [asked('q1', 1, 'one'), said('a1', 4, 'one'), asked('q2', 2, 'two'), said('a2', 5, 'two')],
  ],
  [
    'a turn is told in parts when another one answers between',
    [said('a1', 1, 'one'), said('a2', 2, 'two'), said('b1', 3, 'one'), said('b2', 4, 'two')],
  ],
  [
    'questions come before thoughts, and thoughts before answers',
    [asked('q', 3, 'one'), thought('t', 2, 'one'), said('a', 1, 'one')],
  ],
  [
    'what follows a second question stands below it',
    [asked('q1', 1, 'one'), thought('t1', 2, 'one'), said('a1', 3, 'one'), asked('q2', 4, 'one'), thought('t2', 5, 'one')],
  ],
  [
    'the continuation of an answer stands alone',
    [said('a', 1, 'one'), said('b', 2, 'two'), said(`a${FEED_TAIL_MARK}1`, 3, 'one')],
  ],
])('%s', (_name, messages) => {
  const ids = messages.map(({ id }) => id);
  expect(sortConversationMessages(messages.toReversed()).map(({ id }) => id)).toEqual(ids);
});

test('text may grow in place until another turn stands below it', () => {
  const first = said('a1', 1, 'one');
  const chat = [first, said('a2', 2, 'two'), said('own', 3)];
  expect(chat.map((one) => otherTurnSortsAfter(chat, one))).toEqual([true, false, false]);
  expect(otherTurnSortsAfter([first], first)).toBe(false);
  expect(otherTurnSortsAfter([], first)).toBe(false);
});

const authors = fc.constantFrom('user', 'assistant', 'system');
const change = fc.record({
  id: fc.integer({ min: 0, max: 12 }).map((number) => `m${number}${number % 7 === 0 ? FEED_TAIL_MARK : ''}`),
  minute: fc.integer({ min: 0, max: 8 }),
  turnId: fc.constantFrom(undefined, 'one', 'two', 'three'),
  author: authors,
  itemType: fc.constantFrom(undefined, 'commentary'),
  isRemoved: fc.integer({ min: 0, max: 5 }).map((chance) => chance === 0),
});

test('after any writes, the stored order is the shown one, and equals an order computed anew', async () => {
  const database = temporaryDatabase();
  const writer = new ConversationWriter(database, { list: () => [], ensureThreadIdNow: () => '' });
  const stored = (threadId: string) =>
    database.connection.rows(
      `SELECT message_id, group_id, group_start, group_first, turn_rank FROM projection_thread_messages
       WHERE thread_id = ? ORDER BY ${NEWEST_FIRST}`,
      threadId,
    );
  let threads = 0;
  await fc.assert(
    fc.property(fc.array(fc.array(change, { minLength: 1, maxLength: 3 }), { maxLength: 15 }), (writes) => {
      threads += 1;
      const threadId = `thread-${threads}`;
      addThread(database, threadId, 'ann');
      const chat = new Map<string, ConversationMessage>();
      for (const changes of writes) {
        const removed = changes.filter(({ isRemoved }) => isRemoved).map(({ id }) => id);
        const written = new Map(
          changes.map(({ id, minute, turnId, author, itemType }) => [
            id,
            said(id, minute, turnId, { author, ...(itemType && { itemType }) }),
          ]),
        );
        for (const id of removed) written.delete(id);
        for (const id of removed) chat.delete(id);
        for (const [id, one] of written) chat.set(id, one);
        const changedMessages = [...written.values()];
        writer.persistConversationChanges({
          agentId: 'ann',
          threadId,
          activeTurnId: null,
          changedMessages,
          removedMessageIds: removed,
        });
      }
      const shown = sortConversationMessages([...chat.values()]).map(({ id }) => id);
      const rows = stored(threadId);
      expect(rows.map((row) => row.message_id).reverse()).toEqual(shown);
      refreshThreadOrder(database.connection, threadId);
      expect(stored(threadId)).toEqual(rows);
    }),
    { numRuns: 300 },
  );
});
