import { expect, test } from 'vitest';
import { addThread, message, temporaryConversations } from './testing/temporary-conversations.ts';

const importing = async () => {
  const box = await temporaryConversations();
  addThread(box.database, 'chat', 'ann');
  const session = box.sessions.bindProviderSession({
    threadId: 'chat',
    provider: 'claude',
    externalSessionId: 'program-1',
    model: 'm',
    effort: '',
  });
  const { id: sessionId } = session;
  box.history.ensureImport({ sessionId, threadId: 'chat', provider: 'claude', externalSessionId: 'program-1' });
  const item = (id: string, text: string) => ({ type: 'agentMessage', id, text });
  return { ...box, session, sessionId, item };
};

test('stages what a program tells in parts, and imports a turn once unless it changes', async () => {
  const { history, sessionId, item, queries } = await importing();
  const stage = (complete: boolean, ...items: ReturnType<typeof item>[]) =>
    history.stageFragment(sessionId, { turnId: 'turn', items, complete, startedAt: 5 }).turnImported;
  const texts = () => history.readStagedItems({ sessionId, turnId: 'turn' }).map((staged) => staged.item.text);
  expect(stage(false, item('a', 'Hel'))).toBe(false);
  for (const [next, merged] of [
    ['Hello', 'Hello'],
    ['llo', 'Hello'],
    [' you', 'Hello you'],
  ] as const) {
    stage(false, item('a', next));
    expect(texts()).toEqual([merged]);
  }
  stage(true, item('a', 'Hello you'), item('b', 'Bye'));
  expect(history.hasTurnToImport(sessionId)).toBe(true);
  const page = { sessionId, turnId: 'turn', agentId: 'ann', threadId: 'chat', detail: {} };
  expect(() => history.importPage({ ...page, messages: [], throughItemIndex: 1.5, complete: false })).toThrow('progress');
  history.importPage({ ...page, messages: [message('a')], throughItemIndex: 0, complete: false });
  expect(history.readStagedItems({ sessionId, turnId: 'turn', pendingOnly: true }).map(({ itemKey }) => itemKey)).toEqual(['b']);
  history.importPage({ ...page, messages: [message('b')], complete: true });
  expect(history.hasTurnToImport(sessionId)).toBe(false);
  expect(queries.readConversationPage('ann', 'chat').messages.map(({ id }) => id)).toEqual(['a', 'b']);
  expect([stage(true, item('b', 'Bye')), stage(true, item('b', 'Bye!')), history.hasTurnToImport(sessionId)]).toEqual([
    true,
    false,
    true,
  ]);
});

test('reads staged turns in pages, those without a time last, and remembers how far an import came', async () => {
  const { history, sessionId } = await importing();
  for (const [turnId, startedAt] of [
    ['a', 1],
    ['b', 3],
    ['c', undefined],
    ['d', undefined],
    ['e', 3],
  ] as const) {
    history.stageFragment(sessionId, { turnId, items: [], complete: true, ...(startedAt !== undefined && { startedAt }) });
  }
  const met: string[] = [];
  let after: ReturnType<typeof history.readStagedTurnPage>['nextCursor'] | undefined;
  while (after !== null) {
    const page = history.readStagedTurnPage(sessionId, { limit: 2, ...(after && { after }) });
    met.push(...page.turns.map(({ turnId }) => turnId));
    after = page.nextCursor;
  }
  expect(met).toEqual(['e', 'b', 'a', 'd', 'c']);
  history.markImportState(sessionId, 'complete', { page: 2 });
  history.markImportState(sessionId, 'failed');
  expect(history.readImport(sessionId)).toMatchObject({ state: 'failed', cursor: { page: 2 } });
  expect(() => history.markImportState('unknown', 'failed')).toThrow('Unknown provider history session: unknown');
});

test('a thread has one active session with a program', async () => {
  const { sessions, session } = await importing();
  const bind = (externalSessionId: string, model = 'm') =>
    sessions.bindProviderSession({ threadId: 'chat', provider: 'claude', externalSessionId, model, effort: '' });
  expect(bind('program-1')).toEqual(session);
  const second = bind('program-2');
  expect(sessions.activeProviderSession('chat', 'claude')).toEqual(second);
  expect(bind('program-1', 'other')).toMatchObject({ id: session.id, model: 'other', state: 'active' });
  expect(sessions.listProviderSessions('chat').map(({ state }) => state)).toEqual(['active', 'inactive']);
  expect(sessions.activeProviderSessionThreads('ann')).toEqual(['chat']);
  sessions.deactivateProviderSessions('chat');
  expect([sessions.activeProviderSession('chat', 'claude'), sessions.listExternalSessionIds()]).toEqual([
    null,
    ['program-1', 'program-2'],
  ]);
});
