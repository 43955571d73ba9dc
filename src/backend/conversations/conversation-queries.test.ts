import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { expect, test } from 'vitest';
import { addThread, message, temporaryConversations } from './testing/temporary-conversations.ts';

/** A stored chat, without anything in memory. */
const chatOf = async (messages: readonly ConversationMessage[], activeTurnId: string | null = null) => {
  const box = await temporaryConversations();
  addThread(box.database, 'chat', 'ann');
  box.writer.persistConversationChanges({ agentId: 'ann', threadId: 'chat', activeTurnId, changedMessages: messages });
  return box;
};
const ids = (messages: readonly { id: string }[]): string[] => messages.map(({ id }) => id);

const turns = (count: number, size: number): ConversationMessage[] =>
  Array.from({ length: count * size }, (_, number) => message(`m${number}`, { turnId: `turn-${Math.floor(number / size)}` }));

test('pages meet each message once, from the newest back, and cut no turn', async () => {
  const messages = turns(40, 7);
  const { queries } = await chatOf(messages);
  const first = queries.readConversationPage('ann', 'chat', { type: 'latest' }, 50);
  expect(first.messages).toHaveLength(56);
  expect(first.pageInfo).toMatchObject({ hasOlder: true, olderCount: 224, oldestAt: messages[0]?.createdAt });
  const met = [...first.messages];
  let { olderCursor } = first.pageInfo;
  while (olderCursor !== null) {
    const page = queries.readConversationPage('ann', 'chat', { type: 'before', cursor: olderCursor }, 50);
    expect(page.messages.length % 7).toBe(0);
    met.unshift(...page.messages);
    olderCursor = page.pageInfo.olderCursor;
  }
  expect(ids(met)).toEqual(ids(messages));

  const around = queries.readConversationPage('ann', 'chat', { type: 'around', messageId: 'm100' }, 20);
  expect(ids(around.messages)).toEqual(ids(messages.slice(91, 112)));
  const cursor = Buffer.from('{"version":3}').toString('base64url');
  for (const refused of [cursor, 'no cursor', '']) {
    const read = () => queries.readConversationPage('ann', 'chat', { type: 'before', cursor: refused });
    expect(read).toThrow('The conversation page cursor is invalid.');
  }
  expect(queries.readConversationPage('ben', 'chat')).toMatchObject({ messages: [], revision: 0 });
});

test('only a turn that is longer than a page can be is shown in parts', async () => {
  const { queries } = await chatOf([message('before'), ...turns(1, 450), message('after')]);
  const sizes: number[] = [];
  let cursor: string | null | undefined;
  while (cursor !== null) {
    const { messages, pageInfo } = queries.readConversationPage('ann', 'chat', cursor ? { type: 'before', cursor } : undefined);
    sizes.push(messages.length);
    cursor = pageInfo.olderCursor;
  }
  expect(sizes).toEqual([1, 400, 50, 1]);
  expect(ids(queries.readConversationPage('ann', 'chat', { type: 'around', messageId: 'm440' }).messages)).toContain('m440');
});

test('leaves out marks that a client cannot show, and brings along what is quoted', async () => {
  const { queries } = await chatOf([
    message('quoted'),
    message('skill', { author: 'system', itemType: 'skill-event:created:s:1' }),
    message('run', { author: 'system', itemType: 'routine-run-event:failed:r:1' }),
    ...turns(1, 5).map((one) => ({ ...one, replyToMessageId: one.id === 'm0' ? 'quoted' : 'run' })),
  ]);
  const read = (exclusions = {}) => queries.readConversationPage('ann', 'chat', { type: 'latest' }, 5, exclusions);
  expect(Object.keys(read().references).sort()).toEqual(['quoted', 'run']);
  const page = read({ excludeRoutineEvents: true, excludeRoutineRunEvents: true });
  expect([Object.keys(page.references), page.pageInfo.olderCount]).toEqual([['quoted'], 1]);
  const shown = (exclusions = {}) => queries.supportedConversationCursor('chat', 'run', exclusions);
  expect([shown(), shown({ excludeRoutineRunEvents: true }), queries.supportedConversationCursor('chat', 'gone')]).toEqual([
    'run',
    'skill',
    null,
  ]);
});

test('tells the latest answer, and what a restart must settle', async () => {
  const question = { questions: [], resolution: null };
  const prompt = { author: 'assistant', itemType: 'question_prompt', turnId: 'old' } as const;
  const subagent = { id: 's', title: '', agentType: null, prompt: null, startedAt: '', endedAt: null, steps: [], error: null };
  const { queries, writer } = await chatOf(
    [
      message('answer', { turnId: 'old' }),
      message('open', { ...prompt, questionPrompt: { requestId: 'r', ...question } }),
      message('busy', { itemType: 'subagents', subagents: [{ ...subagent, status: 'running' }] }),
      message('done', { itemType: 'subagents', subagents: [{ ...subagent, status: 'completed' }] }),
      message('thought', { itemType: 'commentary', turnId: 'now', status: 'streaming' }),
      message('other', { turnId: 'old', status: 'streaming', author: 'system' }),
      message('from ben', { author: 'agent', senderAgentId: 'ben', itemType: 'agent-exchange' }),
    ],
    'now',
  );
  expect(queries.readConversationRuntime('ann', 'chat')).toMatchObject({ activeTurnId: 'now', latestMessage: { id: 'answer' } });
  const settle = queries.readConversationRecoveryMessages('ann', 'chat', 'now');
  expect(ids(settle).sort()).toEqual(['busy', 'open', 'thought']);
  expect(queries.readRunningTurnIds()).toEqual(new Map([['chat', ['now']]]));
  expect(queries.turnAnswer('ann', 'chat', 'old')).toBe('answer');

  const interrupted = { agentId: 'ann', threadId: 'chat', activeTurnId: null, eventType: 'turn.interrupted-by-restart' };
  writer.persistConversationChanges({ ...interrupted, changedMessages: [] });
  expect([queries.readRunningTurnIds().size, queries.readActiveTurnId('ann', 'chat')]).toEqual([0, null]);
});

test('one unreadable row does not cost people the rest of the chat', async () => {
  const { queries, database, runtime } = await chatOf(turns(1, 3));
  database.connection.run(`UPDATE projection_thread_messages SET message_json = '{' WHERE message_id = 'm1'`);
  expect(ids(queries.readConversationPage('ann', 'chat').messages)).toEqual(['m0', 'm2']);
  const chat = runtime.ensureSnapshot('ann', 'chat');
  chat.messages.push(message('goes on'));
  runtime.emitConversation(chat);
  expect(ids(queries.readConversationPage('ann', 'chat').messages)).toEqual(['m0', 'm2', 'goes on']);
});

test('an agent reads its own past, newest first', async () => {
  const { queries, sessions, runtime } = await chatOf(turns(1, 2));
  const session = sessions.bindProviderSession({
    threadId: 'chat',
    provider: 'claude',
    externalSessionId: 'program-1',
    model: 'm',
    effort: 'high',
  });
  const chat = runtime.ensureSnapshot('ann', 'chat');
  chat.activeTurnId = 'next';
  chat.messages.push(message('asked', { author: 'user', turnId: 'next' }), message('answered', { turnId: 'next' }));
  runtime.emitConversation(chat);
  const read = (request: object) =>
    queries
      .readAgentHistory('ann', 'chat', { limit: 2, ...request })
      .messages.map((row) => [row.message.id, row.providerSessionId]);
  expect(read({})).toEqual([
    ['answered', session.id],
    ['asked', session.id],
  ]);
  expect(read({ author: 'assistant', before: 'answered' })).toEqual([
    ['m1', null],
    ['m0', null],
  ]);
});
