import { expect, test } from 'vitest';
import { temporaryDatabase } from '../../database/testing/temporary-database.ts';
import { TeamChatStore } from './team-chat.ts';

const chatOf = () => {
  const store = new TeamChatStore(temporaryDatabase());
  const send = (senderMemberId: string, recipientMemberId: string, text: string, clientMessageId = text.trim()) =>
    store.sendMessage({ senderMemberId, recipientMemberId, text, clientMessageId });
  return { store, send };
};

test('two members share one thread, in which each has their own mark', () => {
  const { store, send } = chatOf();
  const first = send('ann', 'ben', ' one ');
  expect(first).toMatchObject({ text: 'one', senderMemberId: 'ann' });
  const second = send('ben', 'ann', 'two');
  expect(second.threadId).toBe(first.threadId);
  expect(send('ann', 'ben', 'another text', 'one')).toEqual(first);
  send('cat', 'ann', 'three');

  expect(store.listThreads('ann')).toMatchObject([
    { otherMemberId: 'cat', unreadCount: 1, lastMessage: { text: 'three' } },
    { otherMemberId: 'ben', unreadCount: 1, lastMessage: { text: 'two' } },
  ]);
  const { messages, readState, revision } = store.readConversation('ann', 'ben');
  expect(messages).toEqual([first, second]);
  expect(readState).toEqual({ unreadCount: 1, firstUnreadMessageId: 'two', throughSequence: 0 });
  expect(store.markRead('ann', 'ben', 10_000)).toEqual({
    unreadCount: 0,
    firstUnreadMessageId: null,
    throughSequence: revision,
  });
  expect(store.markRead('ann', 'ben', 0).throughSequence).toBe(revision);
  expect(store.listThreads('ben')).toMatchObject([{ unreadCount: 1 }]);
  expect(store.markRead('ann', 'dan', 5)).toEqual({ unreadCount: 0, firstUnreadMessageId: null, throughSequence: 0 });
});

test('a thread is read in pages', () => {
  const { store, send } = chatOf();
  const ids = Array.from('abcdefgh');
  for (const id of ids) send('ann', 'ben', id);
  const page = (anchor: Parameters<typeof store.readConversationPage>[2], limit = 3) => {
    const { messages, pageInfo } = store.readConversationPage('ben', 'ann', anchor, limit);
    return { ids: messages.map(({ id }) => id).join(''), ...pageInfo };
  };
  const latest = page({ type: 'latest' });
  expect(latest).toMatchObject({ ids: 'fgh', hasOlder: true, olderCount: 5 });
  const older = page({ type: 'before', cursor: latest.olderCursor! });
  expect(older.ids).toBe('cde');
  expect(page({ type: 'before', cursor: older.olderCursor! })).toMatchObject({ ids: 'ab', hasOlder: false, olderCursor: null });
  for (const limit of [1, 2, 3, 50]) {
    for (const messageId of ids) expect(page({ type: 'around', messageId }, limit).ids).toContain(messageId);
  }
  expect(page({ type: 'latest' }, 50).ids).toBe('abcdefgh');
  const damaged = Buffer.from('{"version":2,"sequence":1}').toString('base64url');
  expect(() => page({ type: 'before', cursor: damaged })).toThrow('cursor is invalid');
});

test.each([
  ['  ', 'Write a message first.'],
  ['x'.repeat(20_001), '20000'],
])('refuses a text that nobody could read', (text, refusal) => {
  expect(() => chatOf().send('ann', 'ben', text, 'one')).toThrow(refusal);
});
