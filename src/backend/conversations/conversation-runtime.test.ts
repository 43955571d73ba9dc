import { expect, test } from 'vitest';
import { addThread, message, temporaryConversations } from './testing/temporary-conversations.ts';

const texts = (messages: readonly { text: string }[] = []): string[] => messages.map(({ text }) => text);

test('a change of a chat and all that belongs to it is stored, then shown, or never happened', async () => {
  const { runtime, database, agents, emitted } = await temporaryConversations();
  const say = (text: string, end: () => void = () => {}) =>
    runtime.change({ agentId: 'ann' }, { type: 'system.note' }, (chat) => {
      chat.messages.push(message(text));
      database.connection.run(`INSERT INTO message_pins (owner_id, message_id, pinned_at) VALUES ('ann', ?, '')`, text);
      end();
      return chat.messages.length;
    });
  const refuse = () => {
    throw new Error('refused');
  };
  expect(() => say('never', refuse)).toThrow('refused');
  expect(agents.list()[0]?.threadId).toBeNull();
  expect(runtime.ensureSnapshot('ann')).toMatchObject({ threadId: null, messages: [], revision: 0 });

  const chat = runtime.ensureSnapshot('ann');
  expect(say('one')).toBe(1);
  expect(runtime.ensureSnapshot('ann')).toBe(chat);
  const [one] = chat.messages;
  expect(() => database.transaction(() => [say('two'), refuse()])).toThrow('refused');
  expect(() => say('three', () => chat.messages.splice(0, 1) && refuse())).toThrow('refused');
  expect(texts(chat.messages)).toEqual(['one']);
  expect(chat.messages[0]).toBe(one);

  database.transaction(() => {
    say('four');
    say('five');
    expect(emitted('conversation')).toHaveLength(1);
  });
  const shown = emitted('conversation').map(({ snapshot }) => [snapshot.revision, ...texts(snapshot.messages)]);
  expect(shown).toEqual([[chat.revision, 'one', 'four', 'five']]);
  expect(database.connection.rows('SELECT message_id FROM message_pins ORDER BY rowid').map((row) => row.message_id)).toEqual([
    'one',
    'four',
    'five',
  ]);
});

test('an agent whose chat begins elsewhere keeps the object that was handed out before', async () => {
  const { runtime, agents, queries } = await temporaryConversations();
  const chat = runtime.ensureSnapshot('ann');
  const threadId = agents.ensureThreadIdNow('ann');
  expect(runtime.ensureSnapshot('ann')).toBe(chat);
  chat.messages.push(message('one'));
  runtime.emitConversation(chat);
  expect(texts(queries.readConversationPage('ann', threadId).messages)).toEqual(['one']);
});

test('stores and shows only what changed', async () => {
  const { runtime, database, emitted } = await temporaryConversations();
  const chat = runtime.ensureSnapshot('ann');
  chat.messages.push(message('one'), message('two'), message('steps', { itemType: 'subagents' }));
  runtime.emitConversation(chat);
  const events = () =>
    database.connection
      .rows(`SELECT event_type, payload_json FROM orchestration_events WHERE aggregate_type = 'thread'`)
      .map((row) => [row.event_type, JSON.parse(String(row.payload_json))]);
  emitted('conversation');
  runtime.emitConversation(chat);
  expect(events()).toHaveLength(1);
  expect(emitted('conversation')).toEqual([]);

  const [, two, steps] = chat.messages;
  if (two === undefined || steps === undefined) throw new Error('Missing messages.');
  two.text = 'two, better';
  chat.messages.shift();
  runtime.emitConversation(chat, 'turn.completed', { turnId: 'turn', status: 'completed' });
  expect(events()[1]).toMatchObject([
    'turn.completed',
    { changedMessageIds: ['two'], removedMessageIds: ['one'], detail: { status: 'completed' } },
  ]);
  for (const text of ['1 step', '2 steps', '3 steps']) {
    steps.text = text;
    runtime.emitReplacedMessage(chat, 'steps', 'turn.subagents-updated');
  }
  expect(events().slice(2)).toMatchObject([['turn.subagents-updated', { streamedMessage: { text: '3 steps' } }]]);
  expect(emitted('conversation')).toHaveLength(4);
});

test('keeps 100 messages, the running turn, and what still waits to be delivered', async () => {
  const { runtime, sync, say } = await temporaryConversations();
  say('ann', 'waits');
  sync.emitQueue('ann');
  const chat = runtime.ensureSnapshot('ann');
  const add = (count: number, turnId?: string) => {
    for (let number = 0; number < count; number += 1)
      chat.messages.push(message(`${turnId} ${number}`, turnId ? { turnId } : {}));
    runtime.emitConversation(chat);
  };
  add(250);
  expect(chat.messages).toHaveLength(101);
  chat.activeTurnId = 'turn';
  add(150, 'turn');
  expect(chat.messages).toHaveLength(251);
  chat.activeTurnId = null;
  runtime.emitConversation(chat);
  expect(chat.messages).toHaveLength(101);
  expect(texts(chat.messages)).toContain('waits');
  expect(runtime.addStoredMessage(chat, 'undefined 3')?.text).toBe('undefined 3');
  expect(runtime.addStoredMessage(chat, 'unknown')).toBeNull();
});

test('lets idle chats go and gives whoever still holds one the same object', async () => {
  const { runtime } = await temporaryConversations();
  const later = Date.now() + 3_600_000;
  const open = (agentId: string) => {
    const chat = runtime.ensureSnapshot(agentId);
    chat.messages.push(message(`of ${agentId}`));
    runtime.emitConversation(chat);
    return chat;
  };
  const [ann, ben] = [open('ann'), open('ben')];
  ben.activeTurnId = 'turn';
  runtime.emitConversation(ben);
  ann.messages.push(message('not stored yet'));
  runtime.evictIdle(later);
  expect(runtime.ownSnapshots()).toEqual([ann, ben]);
  runtime.emitConversation(ann);
  runtime.evictIdle(later);
  expect(runtime.ownSnapshots()).toEqual([ben]);
  expect(runtime.ensureSnapshot('ann')).toBe(ann);
});

test('takes over what was written past it, but for text that is still growing', async () => {
  const { runtime, writer, emitted } = await temporaryConversations();
  const chat = runtime.ensureSnapshot('ann');
  chat.activeTurnId = 'turn';
  chat.messages.push(message('old'), message('growing', { turnId: 'turn', status: 'streaming', text: 'stored' }));
  runtime.emitConversation(chat);
  const [old, growing] = chat.messages;
  if (old === undefined || growing === undefined || chat.threadId === null) throw new Error('Missing messages.');
  growing.text += ', and more';
  emitted('conversation');
  writer.importMessages({
    agentId: 'ann',
    threadId: chat.threadId,
    messages: [
      { ...old, text: 'as the program tells it', createdAt: 'other' },
      message('forgotten', { createdAt: old.createdAt }),
    ],
  });
  runtime.reload(chat.threadId);
  expect(texts(chat.messages)).toEqual(['as the program tells it', 'forgotten', 'stored, and more']);
  expect(chat.messages[0]).toBe(old);
  expect(old.createdAt).not.toBe('other');
  expect(chat.activeTurnId).toBe('turn');
  expect(emitted('conversation')).toHaveLength(1);
});

test('tells threads apart by their agents, and forgets deleted ones', async () => {
  const { runtime, database, emitted } = await temporaryConversations();
  addThread(database, 'task', 'ann');
  runtime.threads.bindThread('program-thread', 'ann', 'task');
  const task = runtime.ensureSnapshot('ann', 'program-thread');
  expect(runtime.ensureSnapshot('ann', 'task')).toBe(task);
  expect(runtime.loadedSnapshot('ann')).toBeNull();
  for (const threadId of ['task', 'no-thread']) {
    expect(() => runtime.ensureSnapshot('ben', threadId)).toThrow('Execution thread belongs to another agent.');
  }
  task.activeTurnId = 'turn';
  runtime.registerTaskThread('task');
  expect([runtime.workingTaskSnapshots('ann'), runtime.workingSnapshot('ann')]).toEqual([[task], null]);
  expect(runtime.snapshotWithTurn('ann', 'turn')).toBe(task);

  runtime.forgetExecutionThread('task');
  task.messages.push(message('too late'));
  runtime.emitConversation(task);
  expect(emitted('conversation')).toEqual([]);
  expect(runtime.activeSnapshots()).toEqual([]);
  expect(() => runtime.emitConversation({ ...task })).toThrow(TypeError);
});
