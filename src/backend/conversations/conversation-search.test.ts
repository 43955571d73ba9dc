import { expect, test } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { addThread, message, temporaryConversations } from './testing/temporary-conversations.ts';

const file = (id: string, name: string) => ({
  id,
  name,
  size: 1,
  kind: 'file' as const,
  mimeType: 'text/plain',
  previewKind: 'text' as const,
  previewUrl: null,
});

test('finds messages and files in the chats that somebody may see', async () => {
  const { runtime, search, database } = await temporaryConversations();
  for (const agentId of ['ann', 'ben']) {
    runtime.change({ agentId }, {}, (chat) => {
      chat.messages.push(
        message(`${agentId} 1`, { text: 'The  Größe of\nthe 100% report' }),
        message(`${agentId} 2`, {
          text: 'größe OF THE',
          author: 'user',
          attachments: [file(`f-${agentId}`, 'Über  uns 100%.txt')],
        }),
        message(`${agentId} 3`, { text: 'größe of the thought', itemType: 'commentary' }),
        message(`${agentId} 4`, { text: 'x', attachments: [file(`g-${agentId}`, 'plan.txt')] }),
      );
    });
  }
  addThread(database, 'task', 'ann');
  database.connection.run(
    `INSERT INTO projection_agent_threads (thread_id, agent_id, origin, title, title_source, created_at, updated_at, last_event_sequence)
     VALUES ('task', 'ann', 'user', '', '', '', '', 0)`,
  );
  runtime.change({ agentId: 'ann', threadId: 'task' }, {}, (chat) => {
    chat.messages.push(message('in a task', { text: 'Größe of the task' }));
  });
  const messages = async (request: object) => {
    const page = await runCauseEffect(search.searchConversationMessages({ query: ' GRÖSSE of  the', ...request }));
    return { ...page, results: page.results.map((result) => [result.message.id, result.taskId]) };
  };
  const query = 'größe of the';
  expect(await messages({ query })).toEqual({
    results: [
      ['ben 2', undefined],
      ['ben 1', undefined],
      ['ann 2', undefined],
      ['ann 1', undefined],
    ],
    total: 4,
    nextCursor: null,
  });
  const first = await messages({ query, agentIds: ['ann'], includeSideThreads: true, limit: 2 });
  expect(first).toMatchObject({
    results: [
      ['in a task', 'task'],
      ['ann 2', undefined],
    ],
    total: 3,
  });
  expect((await messages({ query, agentIds: ['ann'], includeSideThreads: true, cursor: first.nextCursor })).results).toEqual([
    ['ann 1', undefined],
  ]);
  await expect(messages({ query: ' ' })).rejects.toThrow('Enter something to search for.');
  await expect(messages({ query, cursor: 'wrong' })).rejects.toThrow('The conversation search cursor is invalid.');

  const files = async (request: { query: string; agentIds?: string[]; limit?: number }) =>
    (await runCauseEffect(search.searchConversationFiles(request))).results.map(({ attachment }) => attachment.id);
  expect(await files({ query: ' über UNS 100%' })).toEqual(['f-ben', 'f-ann']);
  expect(await files({ query: '', limit: 3 })).toEqual(['g-ben', 'f-ben', 'g-ann']);
  expect(await files({ query: '%', agentIds: [] })).toEqual([]);
});
