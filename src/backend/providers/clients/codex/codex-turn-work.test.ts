import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { Effect } from 'effect';
import { expect, it, onTestFinished } from 'vitest';
import { type CodexScenario, installScriptedCodex } from '../../../../../tests/support/scripted-codex-installation.ts';
import { temporaryFolder } from '../../../core/testing/temporary-folder.ts';
import type { ProgramRequest, ProviderNotification } from '../contract.ts';
import { ProviderProcesses } from '../provider-processes.ts';
import { CodexAppServerClient } from './codex-client.ts';

const answer = Effect.runPromise;
const anything = (value: unknown) => value;

const startClient = async (scenario: CodexScenario) => {
  const folder = await temporaryFolder();
  const { executable } = await installScriptedCodex(folder, scenario);
  const client = new CodexAppServerClient({ executable, requestTimeoutMs: 20_000, processes: new ProviderProcesses() });
  onTestFinished(() => answer(client.stop()));
  const notifications: ProviderNotification[] = [];
  const requests: ProgramRequest[] = [];
  client.on('notification', (notification) => notifications.push(notification));
  client.on('request', (request) => requests.push(request));
  client.start();
  const { thread } = (await answer(client.request('thread/start', { cwd: folder }, anything))) as { thread: { id: string } };
  const startTurn = async (text: string) => {
    const params = { threadId: thread.id, input: [{ type: 'text', text }] };
    const { turn } = (await answer(client.request('turn/start', params, anything))) as { turn: { id: string } };
    return { threadId: thread.id, turnId: turn.id };
  };
  const params = <Method extends ProviderNotification['method']>(method: Method) =>
    notifications.flatMap((one) =>
      one.method === method ? [one.params as Extract<ProviderNotification, { method: Method }>['params']] : [],
    );
  const isOver = (turnId: string) => params('turn/completed').some(({ turn }) => turn.id === turnId);
  const written = (file: string) => readFile(join(folder, file), 'utf8').catch(() => '');
  const ticks = (file: string) => expect.poll(() => written(file)).not.toBe('');
  const isSilent = async (file: string) => {
    const before = await written(file);
    await delay(400);
    return before === (await written(file));
  };
  return { client, requests, startTurn, params, isOver, ticks, isSilent };
};

const loop = (file: string) => `while sleep 0.05; do echo tick >> ${file}; done`;
/** What leaves its command, as a server does that puts itself into the background. */
const detached = (file: string) => `setsid sh -c '${loop(file)}' >/dev/null 2>&1 &`;

it('ends with a turn the commands that it began, and leaves those of earlier turns', async () => {
  const { client, startTurn, params, isOver, ticks, isSilent } = await startClient({
    turns: [
      { when: 'serve', steps: [{ leave: loop('server') }, { say: 'It runs.' }] },
      { when: 'work', steps: [{ leave: loop('left') }, { run: detached('detached') }, { run: loop('command') }] },
    ],
  });
  const first = await startTurn('serve');
  await expect.poll(() => params('tevu/background-work').at(-1)?.items).toMatchObject([{ kind: 'shell', title: loop('server') }]);
  expect([isOver(first.turnId), client.canReleaseProcess]).toEqual([true, false]);

  const turn = await startTurn('work');
  for (const file of ['server', 'left', 'command', 'detached']) await ticks(file);
  await answer(client.request('turn/interrupt', turn, anything));
  for (const file of ['left', 'command', 'detached']) expect([file, await isSilent(file)]).toEqual([file, true]);
  expect(await isSilent('server')).toBe(false);
  expect(params('tevu/background-work').at(-1)?.items).toMatchObject([{ title: loop('server') }]);

  await answer(client.endThreads([turn.threadId, 'unknown']));
  expect(await isSilent('server')).toBe(true);
});

it('shows a helper as work of the chat, and ends it with the turn that started it', async () => {
  const { client, requests, startTurn, params, isOver, ticks, isSilent } = await startClient({
    turns: [
      { when: 'delegate', steps: [{ spawn: 'look around' }, { say: 'Somebody looks.' }] },
      { when: 'look', steps: [{ run: loop('helper'), because: 'May I?' }] },
    ],
  });
  const turn = await startTurn('delegate');
  await expect.poll(() => requests.length).toBe(1);
  await expect.poll(() => isOver(turn.turnId)).toBe(true);
  const [request] = requests;
  expect(request?.params).toMatchObject({ ...turn, helperThreadId: expect.any(String), command: loop('helper') });
  expect(request?.signal?.aborted).toBe(false);
  expect(params('tevu/subagents').at(-1)).toMatchObject({
    ...turn,
    subagents: [{ title: 'look around', status: 'running', background: true }],
  });
  client.respond(request!.id, { decision: 'accept' });
  await ticks('helper');

  await answer(client.request('turn/interrupt', turn, anything));
  expect(await isSilent('helper')).toBe(true);
  expect(params('tevu/subagents').at(-1)).toMatchObject({ ...turn, subagents: [{ status: 'stopped' }] });
});
