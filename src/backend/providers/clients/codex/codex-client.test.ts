import { Effect } from 'effect';
import { describe, expect, it, onTestFinished } from 'vitest';
import { eventually } from '../../../../../tests/support/eventually.ts';
import { type CodexScenario, installScriptedCodex } from '../../../../../tests/support/scripted-codex-installation.ts';
import { temporaryFolder } from '../../../core/testing/temporary-folder.ts';
import {
  type AgentProviderClient,
  type HistoryFragment,
  type ProgramRequest,
  ProviderClientOperationError,
  type ProviderNotification,
} from '../contract.ts';
import { ProviderProcesses } from '../provider-processes.ts';
import { CodexAppServerClient } from './codex-client.ts';
import { readCodexHistory } from './codex-history.ts';

const answer = Effect.runPromise;
const anything = (value: unknown) => value;

const startClient = async (scenario: CodexScenario) => {
  const codex = await installScriptedCodex(await temporaryFolder(), scenario);
  const { executable } = codex;
  const client = new CodexAppServerClient({ executable, requestTimeoutMs: 20_000, processes: new ProviderProcesses() });
  onTestFinished(() => answer(client.stop()));
  const notifications: ProviderNotification[] = [];
  const requests: ProgramRequest[] = [];
  const exits: string[] = [];
  client.on('notification', (notification) => notifications.push(notification));
  client.on('request', (request) => requests.push(request));
  client.on('exit', ({ message }) => exits.push(message));
  client.start();
  const { thread } = (await answer(client.request('thread/start', {}, anything))) as { thread: { id: string } };
  const startTurn = async (text: string) => {
    const params = { threadId: thread.id, clientUserMessageId: `delivery of ${text}`, input: [{ type: 'text', text }] };
    const started = client.request('turn/start', params, (value) => value as { turn: { id: string } });
    const [{ turn }, heard] = await answer(Effect.map(started, (result) => [result, notifications.length] as const));
    return { threadId: thread.id, turnId: turn.id, heard };
  };
  const ended = () => notifications.filter(({ method }) => method === 'turn/completed').length;
  return { client, codex, notifications, requests, exits, startTurn, ended };
};

it('streams thinking and answers alike, and reads both back', async () => {
  const steps = [{ think: 'Let me see' }, { say: 'It is noon.' }];
  const { client, notifications, startTurn, ended } = await startClient({ turns: [{ steps }] });
  const { threadId, turnId, heard } = await startTurn('time');
  // Whoever started the turn knows its id before anybody hears of it.
  expect(heard).toBe(0);
  await eventually(() => expect(ended()).toBe(1));
  const deltas = notifications.flatMap(({ method, params }) => (method === 'item/agentMessage/delta' ? params.delta : []));
  expect(deltas).toEqual(['Let me see', 'It ', 'is ', 'noon.']);
  const read: HistoryFragment[] = [];
  const consume = (fragment: HistoryFragment) => Effect.sync(() => read.push(fragment) > 0);
  await answer(client.readHistory({ threadId, items: 'full' }, consume));
  expect(read).toMatchObject([
    {
      turnId,
      status: 'completed',
      complete: true,
      items: [
        { type: 'userMessage', clientId: 'delivery of time' },
        { type: 'agentMessage', phase: 'commentary', text: 'Let me see' },
        { type: 'agentMessage', phase: null, text: 'It is noon.' },
      ],
    },
  ]);
});

it('takes words before more work for a comment, unless nothing was said after it', async () => {
  const look = { say: 'Let me look.' };
  const turns = [
    { when: 'twice', steps: [look, { run: 'true' }, { say: 'All is well.' }] },
    { when: 'once', steps: [look, { run: 'true' }] },
  ];
  const { client, notifications, startTurn, ended } = await startClient({ turns });
  const phasesOf = async (text: string) => {
    const [before, { threadId, turnId }] = [ended(), await startTurn(text)];
    await eventually(() => expect(ended()).toBe(before + 1));
    const live = new Map(
      notifications.flatMap(({ method, params }) =>
        method === 'item/completed' && params.turnId === turnId && params.item.type === 'agentMessage'
          ? [[params.item.text, params.item.phase]]
          : [],
      ),
    );
    const read: unknown[] = [];
    const consume = (fragment: HistoryFragment) =>
      Effect.sync(() => {
        if (fragment.turnId === turnId) read.push(...fragment.items.flatMap(({ text: said, phase }) => (said ? [phase] : [])));
        return true;
      });
    await answer(client.readHistory({ threadId, items: 'full' }, consume));
    return [...live.values(), ...read];
  };
  expect(await phasesOf('twice')).toEqual(['commentary', null, 'commentary', null]);
  expect(await phasesOf('once')).toEqual(['final_answer', null]);
});

it('tells when the program no longer waits for an answer', async () => {
  const turns = [
    { when: 'tool', steps: [{ call: 'tell_time' }, { say: 'Done.' }] },
    { when: 'file', steps: [{ write: 'a.txt', text: 'a', because: 'May I?' }] },
  ];
  const { client, requests, startTurn, ended } = await startClient({ turns });
  for (const [index, text] of ['tool', 'file'].entries()) {
    const { threadId, turnId } = await startTurn(text);
    await eventually(() => expect(requests).toHaveLength(index + 1));
    expect(requests[index]?.signal?.aborted).toBe(false);
    await answer(client.request('turn/interrupt', { threadId, turnId }, anything));
    await eventually(() => expect(ended()).toBe(index + 1));
    expect(requests[index]?.signal?.aborted).toBe(true);
    client.respond(requests[index]!.id, { decision: 'accept' });
  }
});

describe('a request', () => {
  it('that is refused, not understood or not allowed fails alone', async () => {
    const { client, codex } = await startClient({ requests: { 'model/list': { error: 'No models.' } } });
    const cannotRead = () => {
      throw new Error('Invalid answer.');
    };
    const stopIt = () => {
      throw new Error('The delivery was cancelled.');
    };
    const outcomes = [
      client.request('model/list', {}, anything),
      client.request('config/read', {}, cannotRead),
      client.request('account/read', {}, anything, { assertDispatch: stopIt }),
      client.request('account/read', {}, anything, { assertDispatch: stopIt, interruptDispatch: { assertAllowed: () => {} } }),
    ].map((request) => answer(Effect.match(request, { onSuccess: () => 'done', onFailure: ({ message }) => message })));
    expect(await Promise.all(outcomes)).toEqual(['No models.', 'Invalid answer.', 'The delivery was cancelled.', 'done']);
    expect(await codex.received('account/read')).toHaveLength(1);
  });

  it('fails with the program, whatever ends it', async () => {
    const { client, codex, exits } = await startClient({ requests: { 'model/list': { stall: true } } });
    const wait = () => answer(Effect.flip(client.request('model/list', {}, anything))).then(({ message }) => message);
    const waiting = wait();
    await answer(client.stop());
    expect(await waiting).toBe('Codex was stopped.');
    expect(await wait()).toBe('Codex is not running.');
    expect(exits).toEqual([]);

    client.start();
    const later = wait();
    await codex.play({ requests: { 'model/list': { stall: true }, 'config/read': { die: 7 } } });
    const last = answer(Effect.flip(client.request('config/read', {}, anything)));
    expect([await later, (await last).message]).toEqual(Array(2).fill('Codex App Server exited with code 7.'));
    expect(exits).toEqual(['Codex App Server exited with code 7.']);
    expect(client.running).toBe(false);
  });
});

it('ends a program that does not keep to the protocol', async () => {
  const { exits, startTurn } = await startClient({
    turns: [{ steps: [{ say: 'a', everyMs: 50 }, { send: ['no message'] }, { stall: true }] }],
  });
  await startTurn('a');
  await eventually(() => expect(exits).toEqual([expect.stringMatching(/^Codex protocol error: Invalid JSON-RPC message/)]));
});

describe('the history of a thread', () => {
  const page = (data: unknown[], nextCursor: string | null = null) => ({ data, nextCursor });
  const item = (id: string, turnId = 'turn') => ({ turnId, item: { type: 'agentMessage', id } });
  const read = (pages: Record<string, unknown[]>, items: 'full' | 'none' = 'full', answerOf = (_: HistoryFragment) => true) => {
    const fragments: string[] = [];
    const request: AgentProviderClient['request'] = (method, _params, decode) =>
      Effect.try({
        try: () => decode(pages[method]?.shift()),
        catch: (cause) => new ProviderClientOperationError({ cause: cause as Error }),
      });
    const consume = (fragment: HistoryFragment) =>
      Effect.sync(() => {
        fragments.push(`${fragment.turnId} ${fragment.itemOffset ?? '-'}+${fragment.items.length} ${fragment.complete}`);
        return answerOf(fragment);
      });
    const reading = readCodexHistory({ request }, { threadId: 'thread', items }, consume);
    return answer(Effect.match(reading, { onSuccess: () => fragments, onFailure: ({ message }) => message }));
  };
  const turns = () => [page([{ id: 'turn' }], 'b'), page([{ id: 'older', status: 'inProgress' }])];

  it('comes in pages, until the reader has enough', async () => {
    const items = () => [page([item('a'), item('b')], 'c'), page([item('d')]), page([])];
    expect(await read({ 'thread/turns/list': turns(), 'thread/items/list': items() })).toEqual([
      'turn 0+2 false',
      'turn 2+1 true',
      'older 0+0 false',
    ]);
    expect(await read({ 'thread/turns/list': turns() }, 'none')).toEqual(['turn -+0 true', 'older -+0 false']);
    expect(await read({ 'thread/turns/list': turns() }, 'none', () => false)).toEqual(['turn -+0 true']);
  });
  it.each([
    ['turns go in a circle', [page([], 'a'), page([], 'b'), page([], 'a')], [], 'Codex returned a repeated turn history cursor.'],
    ['items do', [page([{ id: 'turn' }])], [page([], 'a'), page([], 'a')], 'Codex returned a repeated item history cursor.'],
    [
      'an item is of another turn',
      [page([{ id: 'turn' }])],
      [page([item('a', 'x')])],
      'Codex returned an item for the wrong turn.',
    ],
    ['a turn has no id', [page([{}])], [], 'Invalid Codex history turn.'],
  ])('cannot be read when %s', async (_name, turnPages, itemPages, message) => {
    expect(await read({ 'thread/turns/list': turnPages, 'thread/items/list': itemPages })).toBe(message);
  });
});
