import { existsSync } from 'node:fs';
import { readdir, readFile, symlink } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, join } from 'node:path';
import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import type { ApprovalMode } from '@tevu/contracts/ipc-approvals';
import type { QuestionAutoPickPreference } from '@tevu/contracts/preferences';
import { Effect } from 'effect';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { eventually } from '../../../../tests/support/eventually.ts';
import { ListeningClient } from '../../../../tests/support/listening-client.ts';
import type { CodexStep } from '../../../../tests/support/scripted-codex.ts';
import { installScriptedCodex } from '../../../../tests/support/scripted-codex-installation.ts';
import { message, temporaryConversations } from '../../conversations/testing/temporary-conversations.ts';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { addLineTee, registerSecretValue } from '../../core/logger.ts';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import { CodexAppServerClient } from '../../providers/clients/codex/codex-client.ts';
import { ProviderProcesses } from '../../providers/clients/provider-processes.ts';
import { commandText } from '../turn-steps/command-text.ts';
import { AttentionRegistry } from './attention-registry.ts';

const startAttention = async (
  settings: {
    mode?: ApprovalMode;
    isSandboxed?: boolean;
    autoPick?: QuestionAutoPickPreference;
    clock?: { now: number; wall: number };
  } = {},
) => {
  const conversations = await temporaryConversations();
  const state = {
    mode: settings.mode ?? ('ask' as ApprovalMode),
    autoPick: settings.autoPick ?? { enabled: false, minutes: 10 as const },
  };
  const events: AgentEvent[] = [];
  const errors: string[] = [];
  const { clock } = settings;
  const attention = new AttentionRegistry({
    conversations: conversations.runtime,
    routines: { markNeedsAttention: () => {}, markRunningForTurn: () => {} },
    approvalMode: () => state.mode,
    workspaceSandboxed: () => settings.isSandboxed ?? false,
    pathWithinReach: (_agentId, path) => path.startsWith('/workspace/'),
    commandText,
    personalThread: () => true,
    questionAutoPick: () => state.autoPick,
    ...(clock && { clock: { now: () => clock.now, wallNow: () => clock.wall } }),
    sendAnswer: () => {},
    emit: (event) => events.push(event),
    emitError: (code) => errors.push(code),
    emitRuntimeSnapshot: () => {},
  });
  onTestFinished(() => attention.dispose());
  const chatOf = (agentId: string) => {
    conversations.runtime.change({ agentId }, {}, ({ messages }) => void messages.push(message(`hello ${agentId}`)));
    return conversations.agents.list().find(({ id }) => id === agentId)!.threadId!;
  };
  /** A thread of a program that serves the agent's chat. */
  const bind = (externalThreadId: string, agentId: string) =>
    conversations.runtime.threads.bindThread(externalThreadId, agentId, chatOf(agentId));
  const emitted = <Type extends AgentEvent['type']>(type: Type) =>
    events.filter((event): event is AgentEventOf<Type> => event.type === type);
  const promptMessages = () =>
    conversations.runtime.ensureSnapshot('ann').messages.filter(({ itemType }) => itemType === 'question_prompt');
  return { ...conversations, attention, state, events, errors, bind, emitted, promptMessages };
};

const question = (more: object = {}) => ({
  id: 'colour',
  header: 'Colour',
  question: 'Which colour?',
  options: [
    { label: 'Blue (Recommended)', description: 'Calm' },
    { label: 'Red', description: 'Loud' },
  ],
  ...more,
});
const asks = (params: object, id: string | number = 0) => ({
  id,
  method: 'item/tool/requestUserInput',
  params: { threadId: 'thread', turnId: 'turn', questions: [question()], ...params },
});

/** A scripted Codex that works for the agent. */
const runProgram = async (
  { attention, bind }: Awaited<ReturnType<typeof startAttention>>,
  agentId: string,
  steps: CodexStep[],
) => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, { turns: [{ steps }] });
  const client = new CodexAppServerClient({
    executable: codex.executable,
    requestTimeoutMs: 20_000,
    processes: new ProviderProcesses(),
  });
  onTestFinished(() => Effect.runPromise(client.stop()));
  client.on('request', (request) => attention.surface(client, request));
  let hasEnded = false;
  client.on('notification', ({ method }) => {
    hasEnded ||= method === 'turn/completed';
  });
  client.start();
  const { thread } = await Effect.runPromise(
    client.request('thread/start', { cwd: folder }, (value) => value as { thread: { id: string } }),
  );
  bind(thread.id, agentId);
  const input = [{ type: 'text', text: 'Go' }];
  await Effect.runPromise(client.request('turn/start', { threadId: thread.id, input }, () => null));
  return { codex, folder, ended: () => hasEnded, made: (file: string) => existsSync(join(folder, file)) };
};

test('two programs that number their requests alike: each decision reaches the agent that asked', async () => {
  const context = await startAttention();
  const { attention, emitted } = context;
  const run = (agentId: string) =>
    runProgram(context, agentId, [{ run: `touch by-${agentId}`, because: 'May I?' }, { say: 'Done.' }]);
  const [ann, ben] = await Promise.all([run('ann'), run('ben')]);
  await eventually(() => expect(emitted('approval')).toHaveLength(2));
  for (const { approval } of emitted('approval')) {
    expect(approval.command).toBe(`touch by-${approval.agentId}`);
    const decision = approval.agentId === 'ann' ? 'accept' : 'decline';
    await runCauseEffect(attention.respondToApproval({ requestId: approval.requestId, decision }));
    const again = attention.respondToApproval({ requestId: approval.requestId, decision: 'accept' });
    await expect(runCauseEffect(again)).rejects.toThrow('This question is no longer open.');
  }
  await eventually(() => expect([ann.ended(), ben.ended()]).toEqual([true, true]));
  expect([ann.made('by-ann'), ben.made('by-ben')]).toEqual([true, false]);
  expect(await ann.codex.received()).toContainEqual(expect.objectContaining({ id: 0, result: { decision: 'accept' } }));
  expect(await ben.codex.received()).toContainEqual(expect.objectContaining({ id: 0, result: { decision: 'decline' } }));
});

test('a change of files is shown before it is allowed, and one that runs by itself later is asked about', async () => {
  const context = await startAttention({ mode: 'auto-edits' });
  const write = (file: string) => ({ write: file, text: 'x', because: 'Needed.' });
  const program = await runProgram(context, 'ann', [write('notes/today.txt'), write('.git/hooks/post-commit')]);
  await eventually(() => expect(context.emitted('approval')).toHaveLength(1));
  expect(program.made('notes/today.txt')).toBe(true);
  expect(context.emitted('approval')[0]?.approval).toMatchObject({
    kind: 'file-change',
    reason: 'Needed.',
    changes: [{ kind: 'add', path: join(program.folder, '.git/hooks/post-commit'), hunks: '@@ -0,0 +1,1 @@\n+x' }],
  });
});

test('what an approval level answers by itself', async () => {
  const ask = async (mode: ApprovalMode, method: string, params: object = {}, sandbox?: 'codex' | 'claude') => {
    const { attention, bind } = await startAttention({ mode, isSandboxed: sandbox !== undefined });
    bind('thread', 'ann');
    const client = new ListeningClient(sandbox);
    attention.surface(client, { id: 1, method, params: { threadId: 'thread', turnId: 'turn', ...params } });
    return client.answers[0]?.result ?? 'asked';
  };
  const [command, fileChange, permissions] = ['commandExecution', 'fileChange', 'permissions'].map(
    (kind) => `item/${kind}/requestApproval`,
  ) as [string, string, string];
  const accepted = { decision: 'accept' };
  const older = { threadId: undefined, conversationId: 'thread' };
  const folder = await temporaryFolder();
  const link = join(folder, 'notes.txt');
  await symlink(join(folder, '.git/hooks/post-commit'), link);
  const searched = await temporaryFolder();
  vi.stubEnv('PATH', `${process.env.PATH}${delimiter}${searched}`);
  onTestFinished(() => void vi.unstubAllEnvs());
  const cases: [answer: unknown, ...Parameters<typeof ask>][] = [
    ['asked', 'ask', fileChange],
    ['asked', 'auto-edits', command],
    [accepted, 'auto-edits', fileChange, { path: '/home/ann/notes.txt' }],
    ['asked', 'auto-edits', fileChange, { reason: 'Nobody knows of what.' }],
    // Writing what runs by itself is as good as running it.
    ['asked', 'auto-edits', fileChange, { path: join(homedir(), '.ssh/authorized_keys') }],
    ['asked', 'auto-edits', fileChange, { path: link }],
    ['asked', 'auto-edits', fileChange, { path: '/etc/cron.d/daily' }],
    ['asked', 'auto-edits', fileChange, { path: join(homedir(), 'bin/ls') }],
    ['asked', 'auto-edits', fileChange, { path: join(searched, 'ls') }],
    ['asked', 'auto-edits', 'applyPatchApproval', { ...older, fileChanges: { '/project/a': { move_path: '/project/.envrc' } } }],
    ['asked', 'approve-for-me', fileChange, { paths: ['/project/.git/hooks/pre-commit'] }],
    ['asked', 'auto-edits', fileChange, { locations: [{ path: 'C:\\project\\.GIT\\config' }] }],
    [accepted, 'full', command],
    [
      { permissions: { network: { enabled: true } }, scope: 'turn' },
      'full',
      permissions,
      // Leave that no card could show is not given.
      { permissions: { network: { enabled: true }, screen: { record: true } } },
    ],
    [{ decision: 'approved' }, 'full', 'execCommandApproval', older],
    // Kept to its workspace: only a client that checks each tool can tell where a request reaches.
    ['asked', 'full', command, { withinReach: true }, 'codex'],
    [accepted, 'full', command, { withinReach: true }, 'claude'],
    ['asked', 'full', command, {}, 'claude'],
    ['asked', 'auto-edits', fileChange, { withinReach: false, grantRoot: '/workspace/a' }, 'claude'],
    [accepted, 'auto-edits', fileChange, { grantRoot: '/workspace/a' }, 'claude'],
    ['asked', 'auto-edits', fileChange, { grantRoot: '/elsewhere' }, 'claude'],
    // Nobody can allow what belongs to no chat.
    [{ decision: 'decline' }, 'full', command, { threadId: 'unknown' }],
  ];
  for (const [answer, ...parameters] of cases) expect(await ask(...parameters), JSON.stringify(parameters)).toEqual(answer);
});

test('a higher level answers what waits, but no question and nothing that is for the owner', async () => {
  const { attention, bind, state, emitted } = await startAttention();
  bind('thread', 'ann');
  const client = new ListeningClient();
  const place = { threadId: 'thread', turnId: 'turn' };
  attention.surface(client, { id: 1, method: 'item/commandExecution/requestApproval', params: { ...place, command: 'ls' } });
  attention.surface(client, asks({}, 2));
  const toolCall = { id: 3, method: 'item/tool/call', params: place };
  const { approval } = emitted('approval')[0]!;
  const decided = Effect.runPromise(attention.awaitToolApproval(client, toolCall, approval, { ownerOnly: true }));
  state.mode = 'full';
  attention.answerGrantedRequests();
  expect(client.answers).toEqual([{ id: 1, result: { decision: 'accept' } }]);
  expect(attention.waitingFor('ann')).toBe(2);

  const { requestId } = attention.runtimeAttention().pendingApprovals[0]!;
  const answer = { requestId, decision: 'accept' } as const;
  await expect(runCauseEffect(attention.respondToApproval(answer, { privileged: false }))).rejects.toThrow('Only the owner');
  await runCauseEffect(attention.respondToApproval(answer, { privileged: true }));
  expect(await decided).toBe('accept');
});

test('an agent that asks without end is refused, and the others are heard', async () => {
  const { attention, bind } = await startAttention();
  bind('thread', 'ann');
  bind('other', 'ben');
  const client = new ListeningClient();
  const method = 'item/commandExecution/requestApproval';
  for (let id = 0; id < 300; id += 1) {
    attention.surface(
      client,
      id % 2 ? asks({}, id) : { id, method, params: { threadId: 'thread', turnId: 'turn', command: 'ls' } },
    );
  }
  attention.surface(client, asks({ threadId: 'other' }, 300));
  expect(['ann', 'ben'].map((agentId) => attention.waitingFor(agentId))).toEqual([100, 1]);
  expect(client.answers).toHaveLength(200);
});

describe('questions', () => {
  test('answered in two windows: the first answer counts, for the program and in the chat', async () => {
    const { attention, bind, emitted, promptMessages, restarted } = await startAttention();
    bind('thread', 'ann');
    const client = new ListeningClient();
    attention.surface(client, asks({}));
    attention.surface(client, asks({}));
    expect(emitted('prompt')).toHaveLength(1);
    const { requestId } = emitted('prompt')[0]!;
    const answer = (colour: string) => runCauseEffect(attention.respondToPrompt({ requestId, answers: { colour: [colour] } }));
    const outcomes = await Promise.allSettled([answer('Red'), answer('Blue (Recommended)')]);
    expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
    expect(client.answers).toEqual([{ id: 0, result: { answers: { colour: { answers: ['Red'] } } } }]);
    attention.clearForTurn('thread', 'turn');
    expect(emitted('agent-input-resolved')).toEqual([
      { type: 'agent-input-resolved', kind: 'prompt', requestId, agentId: 'ann' },
    ]);
    const stored = restarted().runtime.ensureSnapshot('ann').messages.at(-1);
    expect(stored).toEqual(promptMessages()[0]);
    expect(stored?.text).toBe('Question: Which colour?\nAnswer: Red');
  });

  test.each([
    ['turn ended', 'expired', (attention: AttentionRegistry) => attention.clearForTurn('thread', 'turn')],
    ['program lost', 'expired', (attention: AttentionRegistry) => attention.clear()],
    ['program moved on', 'expired', (_: AttentionRegistry, waiting: AbortController) => waiting.abort()],
  ])('%s: the question expires and cannot be answered any more', async (_case, status, end) => {
    const { attention, bind, emitted, promptMessages } = await startAttention();
    bind('thread', 'ann');
    const client = new ListeningClient();
    const waiting = new AbortController();
    attention.surface(client, { ...asks({}), signal: waiting.signal });
    end(attention, waiting);
    expect(client.answers).toEqual([{ id: 0, result: { answers: {} } }]);
    expect(promptMessages()[0]?.questionPrompt?.resolution).toEqual({ status });
    const { requestId } = emitted('prompt')[0]!;
    await expect(runCauseEffect(attention.respondToPrompt({ requestId, answers: {} }))).rejects.toThrow('no longer open');
  });

  test('one that no person could read is refused and not shown', async () => {
    const { attention, bind, events } = await startAttention();
    bind('thread', 'ann');
    const client = new ListeningClient();
    const bad = [
      { threadId: 'unknown' },
      { questions: [] },
      { questions: [question(), question()] },
      { questions: [question({ question: 'x'.repeat(2001) })] },
      { questions: [question({ options: Array.from({ length: 6 }, (_, index) => ({ label: `${index}` })) })] },
    ];
    for (const params of bad) attention.surface(client, asks(params));
    expect(client.answers.map(({ result }) => result)).toEqual(bad.map(() => ({ answers: {} })));
    expect(events).toEqual([]);
  });

  test('a secret shows in no question, event, chat or log, and the program still gets its own words back', async () => {
    const { attention, bind, events, database, promptMessages } = await startAttention();
    const lines: string[] = [];
    onTestFinished(addLineTee((_prefix, line) => lines.push(line)));
    bind('thread', 'ann');
    registerSecretValue('hunter2-hunter2');
    const client = new ListeningClient();
    const labelled = question({ id: 'label', options: [{ label: 'Keep hunter2-hunter2' }, { label: 'Make another' }] });
    const secret = question({ id: 'pin', question: 'Your pin?', isSecret: true, options: null });
    attention.surface(client, asks({ questions: [labelled, secret] }));
    const command = 'curl -H "X-Key: hunter2-hunter2" example.org';
    const params = { threadId: 'thread', turnId: 'turn', command };
    attention.surface(client, { id: 2, method: 'item/commandExecution/requestApproval', params });

    const [prompt] = promptMessages();
    const shownLabel = prompt?.questionPrompt?.questions[0]?.options?.[0]?.label ?? '';
    const answers = { label: [shownLabel], pin: ['open-sesame'] };
    await runCauseEffect(attention.respondToPrompt({ requestId: prompt!.questionPrompt!.requestId, answers }));
    expect(client.answers[0]?.result).toEqual({
      answers: { label: { answers: ['Keep hunter2-hunter2'] }, pin: { answers: ['open-sesame'] } },
    });
    // The program echoes what it was told.
    attention.surface(client, asks({ turnId: 'next', questions: [question({ question: 'Is open-sesame right?' })] }));
    attention.surface(client, { id: 9, method: 'unknown', params: {} });
    expect(lines).not.toEqual([]);
    const folder = database.userDataPath;
    const files = (await readdir(folder, { withFileTypes: true })).filter((entry) => entry.isFile());
    const stored = await Promise.all(files.map(({ name }) => readFile(join(folder, name), 'latin1')));
    expect(stored.join()).toContain('Make another');
    for (const place of [JSON.stringify(events), stored.join(), lines.join()]) {
      expect(place).not.toContain('hunter2');
      expect(place).not.toContain('sesame');
    }
  });
});

describe('questions that nobody answers', () => {
  const counting = async (params: object = {}, autoPick: QuestionAutoPickPreference = { enabled: true, minutes: 5 }) => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const clock = { now: 50_000, wall: Date.UTC(2026, 0, 1) };
    const attention = await startAttention({ autoPick, clock });
    attention.bind('thread', 'ann');
    const client = new ListeningClient();
    attention.attention.surface(client, asks(params));
    /** Time passes; while the computer sleeps, no timer runs. */
    const pass = (minutes: number, isAsleep = false) => {
      clock.now += minutes * 60_000;
      clock.wall += minutes * 60_000;
      vi.advanceTimersByTime(isAsleep ? 10_000 : minutes * 60_000);
    };
    return { ...attention, client, clock, pass };
  };

  test('the recommended answer is given in time, also when the computer slept meanwhile', async () => {
    const { client, pass, clock, emitted, promptMessages, attention } = await counting();
    expect(emitted('prompt')[0]?.autoPick).toMatchObject({ state: 'counting', at: '2026-01-01T00:05:00.000Z' });
    pass(4);
    attention.deferQuestionAutoPick(emitted('prompt')[0]!.requestId);
    expect(emitted('prompt').at(-1)?.autoPick?.at).toBe('2026-01-01T00:09:00.000Z');
    // The time of day is set back: people see the new moment, and nobody gets less time.
    clock.wall -= 3_600_000;
    pass(1);
    expect(emitted('prompt').at(-1)?.autoPick?.at).toBe('2025-12-31T23:09:00.000Z');
    expect(client.answers).toEqual([]);
    pass(60, true);
    expect(client.answers).toMatchObject([
      { result: { answers: { colour: { answers: ['Blue (Recommended)'] } }, _auto: expect.any(String) } },
    ]);
    expect(promptMessages()[0]?.questionPrompt).toMatchObject({
      resolution: { status: 'answered' },
      automaticChoice: { state: 'done', minutes: 5, choices: [{ questionId: 'colour', label: 'Blue (Recommended)' }] },
    });
    expect(() => attention.deferQuestionAutoPick(emitted('prompt')[0]!.requestId)).toThrow('no longer open');
  });

  test('one that is turned off in the settings stops, and the question stays', async () => {
    const { client, pass, state, emitted, promptMessages } = await counting();
    state.autoPick = { enabled: false, minutes: 5 };
    pass(6);
    expect(client.answers).toEqual([]);
    expect(emitted('prompt').at(-1)).not.toHaveProperty('autoPick');
    expect(promptMessages()[0]?.questionPrompt).not.toHaveProperty('automaticChoice');
  });

  test.each([
    ['is secret', { isSecret: true }],
    ['takes several answers', { multiSelect: true }],
    ['has no recommendation', { options: [{ label: 'A' }, { label: 'B' }] }],
    ['has two recommendations', { options: [{ label: 'A (recommended)' }, { label: 'B (recommended)' }] }],
    ['has one option', { options: [{ label: 'A (recommended)' }] }],
    ['tells of something risky', { question: 'DELETE the old files?' }],
    ['tells of it in another language', { header: 'Alte Dateien löschen' }],
  ])('never one that %s', async (_case, more) => {
    const { emitted } = await counting({ questions: [question({ id: 'first' }), question(more)] });
    expect(emitted('prompt')).toHaveLength(1);
    expect(emitted('prompt')[0]).not.toHaveProperty('autoPick');
  });
});
