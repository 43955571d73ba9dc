import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { expect, test } from 'vitest';
import { addThread, message, temporaryConversations } from './testing/temporary-conversations.ts';

const MARKS = [
  'commentary',
  'plan',
  'memory-changes',
  'routine_quiet_answer',
  'agent_attachment',
  'context-reset',
  'skill-event:created:s:1',
];

const chat = async () => {
  const box = await temporaryConversations();
  addThread(box.database, 'chat', 'ann');
  const write = (messages: ConversationMessage[], removedMessageIds: string[] = []) =>
    box.writer.persistConversationChanges({
      agentId: 'ann',
      threadId: 'chat',
      activeTurnId: null,
      changedMessages: messages,
      removedMessageIds,
    });
  write([
    message('asked', { author: 'user' }),
    message('one'),
    ...MARKS.map((itemType) => message(itemType, { itemType })),
    message('two', { itemType: 'final_answer' }),
  ]);
  const events = () =>
    box.database.connection.rows(`SELECT event_type FROM orchestration_events WHERE aggregate_type = 'thread-read'`).length;
  return { ...box, write, events };
};

test('counts what was written to a person since they read last', async () => {
  const { reads, write, events } = await chat();
  const state = (unreadCount: number, firstUnreadMessageId: string | null, throughMessageId: string | null) => ({
    unreadCount,
    firstUnreadMessageId,
    throughMessageId,
  });
  expect(reads.readStateForThread('me', 'chat')).toEqual(state(2, 'one', null));
  expect(reads.markReadForThread('me', 'chat', 'one')).toEqual(state(1, 'two', 'one'));
  expect(reads.markReadForThread('me', 'chat', 'asked')).toEqual(state(1, 'two', 'one'));
  expect(reads.markReadForThread('me', 'chat', 'unknown')).toEqual(state(1, 'two', 'one'));
  expect(reads.markReadForThread('me', 'chat', null)).toEqual(state(1, 'two', 'one'));
  expect(events()).toBe(2);

  expect(reads.markReadForThread('me', 'chat', 'skill-event:created:s:1', { excludeRoutineEvents: true })).toEqual(
    state(1, 'two', 'context-reset'),
  );
  write([message('three')], ['skill-event:created:s:1']);
  expect(reads.readStateForThread('me', 'chat')).toEqual(state(0, null, 'three'));
  expect(reads.markUnreadForThread('me', 'chat')).toEqual(state(3, 'one', null));
  expect(
    reads.listStates('me', [
      { id: 'ann', threadId: 'chat' },
      { id: 'ben', threadId: null },
    ]),
  ).toEqual({
    ann: state(3, 'one', null),
    ben: state(0, null, null),
  });
});

test('what there was before read marks counts as read, and a member can take over the marks of another', async () => {
  const { reads, database } = await chat();
  addThread(database, 'old', 'ben');
  database.connection.run(`INSERT INTO projection_thread_read_baselines VALUES ('chat', 'one', '')`);
  expect(reads.readStateForThread('me', 'chat').unreadCount).toBe(1);
  reads.markReadForThread('me', 'chat', 'two');
  reads.readStateForThread('me', 'old');
  reads.markReadForThread('guest', 'old', null);
  reads.adoptMemberState('me', 'guest');
  reads.adoptMemberState('me', 'me');
  expect(reads.readStateForThread('guest', 'chat')).toMatchObject({ unreadCount: 0, throughMessageId: 'two' });
});
