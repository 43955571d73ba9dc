import { FEED_TAIL_MARK } from '@tevu/contracts/conversation-item-types';
import { beforeEach, expect, test, vi } from 'vitest';
import { message, type TemporaryConversations, temporaryConversations } from './testing/temporary-conversations.ts';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  return () => vi.useRealTimers();
});

/** A running turn whose answers grow as a program sends them. */
const running = async () => {
  const box = await temporaryConversations();
  box.runtime.change({ agentId: 'ann' }, {}, (chat) => {
    chat.activeTurnId = 'turn';
  });
  const chat = box.runtime.ensureSnapshot('ann');
  const threadId = chat.threadId ?? '';
  const grow = (text: string, messageId = 'answer') => {
    let answer = chat.messages.find(({ id }) => id === messageId);
    if (answer === undefined) {
      answer = message(messageId, { text: '', status: 'streaming', turnId: 'turn' });
      chat.messages.push(answer);
      box.runtime.emitConversation(chat);
      answer = chat.messages.find(({ id }) => id === messageId) ?? answer;
    }
    answer.text += text;
    const { createdAt } = answer;
    box.deltas.buffer({
      externalThreadId: 'x',
      turnId: 'turn',
      messageId,
      text,
      agentId: 'ann',
      publicThreadId: threadId,
      createdAt,
    });
  };
  const sent = () => box.emitted('conversation-delta').map(({ delta }) => delta);
  return { ...box, chat, threadId, grow, sent, storedText: (id = 'answer') => storedText(box, threadId, id) };
};

/** As somebody who starts now reads it. */
const storedText = ({ restarted }: TemporaryConversations, threadId: string, messageId: string): string | undefined =>
  restarted().queries.readConversationMessages('ann', threadId, [messageId])[0]?.text;

test('stores and sends a growing answer once in 100 ms or 8192 bytes', async () => {
  const { grow, sent, storedText, database } = await running();
  grow('Hel');
  vi.advanceTimersByTime(60);
  grow('lo');
  vi.advanceTimersByTime(39);
  expect(sent()).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(sent()).toEqual(['Hello']);
  expect(storedText()).toBe('Hello');

  grow('é'.repeat(4000));
  grow('x'.repeat(191));
  expect(sent()).toEqual([]);
  grow('!');
  expect(sent()).toEqual([`${'é'.repeat(4000)}${'x'.repeat(191)}!`]);
  grow('y'.repeat(10_000));
  expect(sent()).toEqual([]);
  vi.advanceTimersByTime(100);
  expect(sent()).toEqual(['y'.repeat(10_000)]);
  expect(storedText()?.length).toBe(5 + 4000 + 192 + 10_000);

  const events = database.connection.rows(`SELECT 1 FROM orchestration_events WHERE event_type = 'response.delta-flushed'`);
  expect(events).toHaveLength(1);
});

test('lets out what waits for an item, with its continuations, and for a turn', async () => {
  const { grow, sent, deltas } = await running();
  const items = ['item', `item${FEED_TAIL_MARK}1`, 'item2'];
  for (const id of items) grow('', id);
  for (const [index, text] of ['a', 'b', 'c'].entries()) grow(text, items[index]);
  deltas.flushItem('x', 'turn', 'item');
  expect(sent()).toEqual(['a', 'b']);
  deltas.flushTurn('other');
  deltas.flushTurn('turn');
  deltas.flushTurn('turn');
  expect(sent()).toEqual(['c']);
});

test('does not send text again that went out with the whole conversation', async () => {
  const { grow, sent, chat, runtime, emitted, storedText } = await running();
  grow('seen');
  emitted('conversation');
  chat.messages.push(message('other'));
  runtime.emitConversation(chat);
  expect(emitted('conversation')[0]?.snapshot.messages.map(({ text }) => text)).toContain('seen');
  grow(' and new');
  vi.advanceTimersByTime(100);
  expect(sent()).toEqual([' and new']);
  expect(storedText()).toBe('seen and new');
});

test('keeps characters whole that a program cut in two', async () => {
  const { grow, sent, deltas, storedText } = await running();
  for (const half of ['a 🙂'.slice(0, 3), 'a 🙂'.slice(3), ' b']) {
    grow(half);
    deltas.flushTurn('turn');
  }
  expect(sent().join('')).toBe('a 🙂 b');
  expect(storedText()).toBe('a 🙂 b');
});

test('stores what waits before it ends', async () => {
  const { grow, deltas, storedText } = await running();
  grow('half an answer');
  deltas.dispose();
  expect(storedText()).toBe('half an answer');
  expect(vi.getTimerCount()).toBe(0);
});

test('shows the whole conversation when storing fails, tells once, and catches up', async () => {
  const { grow, sent, emitted, errors, storedText, database, threadId } = await running();
  grow('first, ');
  vi.advanceTimersByTime(100);
  sent();
  emitted('conversation');
  database.connection.execute(`CREATE TEMP TRIGGER full BEFORE INSERT ON orchestration_events
    BEGIN SELECT RAISE(ABORT, 'disk full'); END`);
  grow('second, ');
  vi.advanceTimersByTime(100);
  grow('third, ');
  vi.advanceTimersByTime(100);
  expect(sent()).toEqual([]);
  expect(emitted('conversation').at(-1)?.snapshot.messages[0]?.text).toBe('first, second, third, ');
  expect(errors).toEqual(['conversation_store_failed']);

  database.connection.execute('DROP TRIGGER temp.full');
  grow('fourth');
  vi.advanceTimersByTime(100);
  expect(sent()).toEqual(['fourth']);
  expect(storedText()).toBe('first, second, third, fourth');
  expect(threadId).toBe('chat-of-ann');
});
