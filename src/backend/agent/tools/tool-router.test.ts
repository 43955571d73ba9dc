import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import { AGENT_PROVIDERS, type AgentModelOption } from '@tevu/contracts/agents';
import { chatVisualReply } from '@tevu/contracts/chat-visuals';
import type { ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { legacyOf } from '@tevu/contracts/legacy-names';
import { Effect } from 'effect';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { ListeningClient } from '../../../../tests/support/listening-client.ts';
import { AttachmentFiles } from '../../attachments/attachment-files.ts';
import { GeneratedAttachments } from '../../attachments/generated-attachments.ts';
import { message, temporaryConversations } from '../../conversations/testing/temporary-conversations.ts';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { registerSecretValue } from '../../core/logger.ts';
import { createPreferences } from '../../core/preferences/preferences.ts';
import { DelegationApprovals } from '../../mailbox/delegation/approvals.ts';
import { noTasks } from '../../neighbours/agent-tasks.ts';
import type { ToolResult } from '../../providers/clients/contract.ts';
import { AttentionRegistry } from '../attention/attention-registry.ts';
import type { AgentUpdate } from '../roster/agent-store.ts';
import { newAgent, type StoredAgent, withChanges } from '../roster/stored-agent.ts';
import { runtimeTools } from './runtime-tools.ts';
import { TevuToolRouter } from './tool-router.ts';

const MODELS: AgentModelOption[] = [
  ['codex', 'gpt-6-luna', ['low', 'medium']],
  ['codex', 'gpt-6-sol', ['high']],
  ['claude', 'claude-sonnet-5', ['low', 'medium', 'high']],
].map(([provider, id, efforts]) => ({
  provider: provider as string,
  id: id as string,
  name: id as string,
  description: '',
  defaultReasoningEffort: (efforts as ['low'])[0],
  supportedReasoningEfforts: efforts as ['low'],
}));

const startTools = async () => {
  const conversations = await temporaryConversations();
  const { runtime, mailbox, database } = conversations;
  const agents = new Map(
    (['ann', 'ben', 'bea'] as const).map((id): [string, StoredAgent] => [
      id,
      { ...newAgent(id, () => `/${id}`), name: id === 'ann' ? 'Ann' : 'Ben', updatedAt: '2026-01-01T00:00:00.000Z' },
    ]),
  );
  const modes = new Map<string, ApprovalMode>();
  const events: AgentEvent[] = [];
  const attention = new AttentionRegistry({
    conversations: runtime,
    routines: { markNeedsAttention: () => {}, markRunningForTurn: () => {} },
    approvalMode: (agentId) => modes.get(agentId) ?? 'full',
    workspaceSandboxed: () => false,
    pathWithinReach: () => false,
    commandText: () => null,
    personalThread: () => true,
    questionAutoPick: () => ({ enabled: false, minutes: 10 }),
    sendAnswer: () => {},
    emit: (event) => events.push(event),
    emitError: () => {},
    emitRuntimeSnapshot: () => {},
  });
  onTestFinished(() => attention.dispose());
  const agentName = (agentId: string) => agents.get(agentId)?.name ?? null;
  const stopped: string[] = [];
  const preferences = createPreferences({
    userDataPath: database.userDataPath,
    systemLocale: 'en',
    supportsTransparentWindow: false,
    agentIds: () => [...agents.keys()],
  });
  await runCauseEffect(preferences.load);
  const tools = new TevuToolRouter({
    attention,
    runningToolScope: (_client, externalThreadId, turnId) => {
      const [agentId, threadId] = [
        runtime.threads.agentForThread(externalThreadId),
        runtime.threads.publicThreadId(externalThreadId),
      ];
      return turnId !== 'turn' || agentId === null || threadId === null ? null : { agentId, threadId };
    },
  });
  const handlers = runtimeTools({
    attention,
    person: {
      agent: (id) => agents.get(id) ?? null,
      agentDefaults: () => ({ allowAutomation: false, allowNewChat: false, quickAcknowledgement: true }),
      requestNewChat: () => {},
    },
    teamwork: {
      delegations: new DelegationApprovals({
        database,
        mailbox,
        agentName,
        neverAsks: () => false,
        prepareFile: () => Effect.succeed(''),
        onSent: () => {},
      }),
      mailbox,
      conversations: runtime,
      tasks: noTasks,
      stopDelivery: (id) => Effect.sync(() => void stopped.push(id)),
    },
    history: {
      ...conversations,
      runtime,
      tasks: noTasks,
      ownThreadId: (id) => conversations.agents.list().find((agent) => agent.id === id)?.threadId ?? null,
    },
    visuals: {
      queries: conversations.queries,
      generated: new GeneratedAttachments({
        files: new AttachmentFiles({ folder: join(database.userDataPath, 'Transfers') }),
        agentFiles: { openForAgent: () => Effect.die('No file is named.') },
        mailbox,
        conversations: runtime,
      }),
    },
    agents: {
      teammates: () => [...agents.values()],
      createAgentProfile: (input) =>
        Effect.sync(() => {
          const agent = withChanges(
            newAgent('new', () => '/new'),
            input,
          );
          agents.set('new', agent);
          return agent;
        }),
      updateAgent: ({ agentId, ...changes }: AgentUpdate) =>
        Effect.sync(() => {
          const agent = withChanges(agents.get(agentId)!, changes);
          agents.set(agentId, agent);
          return agent;
        }),
      models: () => MODELS,
      providers: () => [],
      preferredProvider: () => AGENT_PROVIDERS[0],
      approvalAutomation: {
        approvalMode: (agentId) => modes.get(agentId) ?? 'full',
        set: ({ agentId, approvalMode }) =>
          Effect.sync(() => {
            modes.set(agentId!, approvalMode);
            return { defaultApprovalMode: 'full', approvalModeOverrides: {} };
          }),
      },
      preferences,
    },
  });
  tools.add(handlers);
  runtime.change(
    { agentId: 'ann' },
    {},
    ({ messages }) => void messages.push(message('hello', { text: 'The cat is called Momo.' })),
  );
  runtime.threads.bindThread('thread', 'ann', 'chat-of-ann');

  const client = new ListeningClient();
  let calls = 0;
  /** What the program reads; null while a person has not answered. */
  const call = async (
    tool: string,
    input: unknown = {},
    more: object = {},
  ): Promise<(ToolResult & { value: ReturnType<typeof JSON.parse> }) | null> => {
    calls += 1;
    const id = calls;
    const params = { threadId: 'thread', turnId: 'turn', callId: `call-${id}`, namespace: null, tool, arguments: input, ...more };
    await Effect.runPromise(tools.handle(client, { id, method: 'item/tool/call', params }));
    return answerTo(id);
  };
  const answerTo = (id: number) => {
    const result = client.answers.find((answer) => answer.id === id)?.result as ToolResult | undefined;
    const [item] = result?.contentItems ?? [];
    if (!result || item?.type !== 'inputText') return null;
    return { ...result, value: result.success ? JSON.parse(item.text) : item.text };
  };
  const prompt = () => events.findLast((event): event is AgentEventOf<'prompt'> => event.type === 'prompt')!;
  return {
    ...conversations,
    agents,
    modes,
    preferences,
    attention,
    tools,
    client,
    call,
    answerTo: () => answerTo(calls),
    prompt,
    stopped,
  };
};

test('a tool is found by words, described, and called under each of its names', async () => {
  const { call } = await startTools();
  const found = await call('tool_search', { query: 'model effort of several agents' });
  expect(found?.value.tools.map(({ name }: { name: string }) => name)).toContain('tevu.update_agents');
  const exact = await call('tool_search', { queries: ['list_agents'], limit: 1 });
  expect(exact?.value.tools).toEqual([
    {
      name: 'tevu.list_agents',
      description: expect.any(String),
      inputSchema: { type: 'object', properties: {}, additionalProperties: false },
    },
  ]);
  const names = ['tevu.list_agents', 'mcp__tevu__list_agents', 'list_agents', legacyOf('tevu.list_agents')];
  for (const name of names) {
    expect((await call('tool_describe', { names: [name] }))?.value.tools[0].name).toBe('tevu.list_agents');
    expect((await call('tool_call', { name }))?.value.agents).toHaveLength(3);
  }
});

test('a tool whose service is not there is neither found, described nor called', async () => {
  const { call, tools } = await startTools();
  expect(tools.sessionTools().map(({ name }) => name)).not.toContain('remember');
  expect((await call('tool_search', { query: 'csv' }))?.value.tools).toEqual([]);
  expect(await call('tool_describe', { names: ['tevu.remember'] })).toMatchObject({ success: false });
  expect(await call('remember', { text: 'A fact' })).toMatchObject({ success: false });
  expect(await call('tool_call', { name: 'tevu_browser.click' })).toMatchObject({ success: false });
});

test('a call that cannot be right is answered with what to correct', async () => {
  const { call, client, tools } = await startTools();
  const cases: [problem: string, tool: string, input: unknown, more?: object][] = [
    ['The tool call is not valid.', 'list_agents', {}, { turnId: 'ended' }],
    ['The tool call is not valid.', 'list_agents', {}, { threadId: 'unknown' }],
    ['Remove unsupported fields. Correct the arguments and retry.', 'list_agents', { secretive: 'value' }],
    [
      'name must have at most 80 characters; received 90. Shorten it and retry. Correct the arguments and retry.',
      'create_agent',
      { name: ` ${'x'.repeat(90)} ` },
    ],
    // An agent does not decide that it is answered for the person.
    ['Remove unsupported fields.', 'ask_user', { questions: [{ question: 'Which?' }], autoPick: { minutes: 1 } }],
    ['The block breaks a rule', 'ask_ui', { block: { type: 'quick_replies', options: [{ id: 'botId', label: 'Yes' }] } }],
  ];
  for (const [problem, ...parameters] of cases) expect((await call(...parameters))?.value).toContain(problem);
  const waiting = AbortSignal.abort();
  const params = { threadId: 'thread', turnId: 'turn', callId: 'late', tool: 'history_search', arguments: { query: 'cat' } };
  await Effect.runPromise(tools.handle(client, { id: 'late', method: 'item/tool/call', params, signal: waiting }));
  expect(client.answers.at(-1)?.result).toMatchObject({ success: false });
});

test('a call that the program sends again while it waits runs once', async () => {
  const { tools, client, attention, modes, agents } = await startTools();
  modes.set('ann', 'ask');
  const params = { threadId: 'thread', turnId: 'turn', callId: 'one', tool: 'create_agent', arguments: { name: 'Cy' } };
  const request = { id: 'one', method: 'item/tool/call', params };
  const [first, second] = [1, 2].map(() => Effect.runPromise(tools.handle(client, request)));
  await second;
  const approvals = attention.localAttention('ann').approvals;
  expect(approvals).toHaveLength(1);
  await runCauseEffect(attention.respondToApproval({ requestId: approvals[0]!.requestId, decision: 'decline' }));
  await first;
  expect(client.answers).toMatchObject([{ id: 'one', result: { success: false } }]);
  expect(agents.size).toBe(3);
});

test('calls without end are refused, and those of other agents run', async () => {
  const { tools, client, modes, runtime } = await startTools();
  modes.set('ann', 'ask');
  runtime.ensureSnapshot('bea');
  runtime.threads.bindThread('other', 'bea', 'chat-of-bea');
  const params = { threadId: 'thread', turnId: 'turn', callId: 'one', tool: 'create_agent', arguments: { name: 'Cy' } };
  const handle = (id: number, more: object = {}) =>
    Effect.runFork(tools.handle(client, { id, method: 'item/tool/call', params: { ...params, ...more } }));
  for (let id = 0; id < 101; id += 1) handle(id);
  handle(101, { threadId: 'other', tool: 'list_agents', arguments: {} });
  await vi.waitFor(() =>
    expect(client.answers).toMatchObject([
      { id: 100, result: { success: false } },
      { id: 101, result: { success: true } },
    ]),
  );
});

describe('the person', () => {
  test('answers a card, which a member without the right cannot', async () => {
    const { call, answerTo, attention, prompt, runtime } = await startTools();
    const actions = [
      { id: 'drop', label: 'Drop it', style: 'danger' },
      { id: 'keep', label: 'Keep it' },
    ];
    const fields = [{ label: 'Where', select: 'where', options: ['Here', 'There'] }];
    expect(
      await call('ask_ui', { block: { type: 'confirm', title: 'The table?', actions, fields }, blockId: 'card' }),
    ).toBeNull();
    const { requestId } = prompt();
    const answer = (label: string, privileged: boolean) =>
      runCauseEffect(
        attention.respondToPrompt(
          { requestId, answers: { _action: [label], where: ['There'] } },
          { privileged, sender: { id: 'm', name: 'Mia' } },
        ),
      );
    await expect(answer('Drop it', false)).rejects.toThrow('Only the owner or an admin');
    // In words it could be any button.
    await expect(answer('Maybe', false)).rejects.toThrow('Only the owner or an admin');
    await answer('Keep it', false);
    expect(answerTo()?.value).toEqual({ status: 'answered', blockId: 'card', actionId: 'keep', values: { where: 'There' } });
    const card = runtime.ensureSnapshot('ann').messages.at(-1)?.uiBlock;
    expect(card?.state).toMatchObject({ status: 'answered', outcome: 'Keep it · There', respondedBy: { name: 'Mia' } });
  });

  test('need not press Start under a plan', async () => {
    const { call, answerTo, runtime, agents } = await startTools();
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const plan = {
      message: 'I will tidy up',
      steps: [{ label: 'First', step: 'Sort' }],
      startLabel: 'Start',
      cancelLabel: 'Stop',
    };
    expect(await call('acknowledge_request', plan)).toBeNull();
    vi.advanceTimersByTime(60_000);
    expect(answerTo()?.value).toMatchObject({ status: 'answered', actionId: 'start' });
    expect(runtime.ensureSnapshot('ann').messages.at(-1)?.uiBlock?.state.autoAnswer).toMatchObject({
      actionId: 'start',
      done: true,
    });
    agents.set('ann', { ...agents.get('ann')!, quickAcknowledgement: false });
    expect((await call('acknowledge_request', plan))?.value).toContain('Start the work without it.');
  });

  test('allows each change of a setting, at every approval level', async () => {
    const { call, attention, preferences } = await startTools();
    const change = { key: 'appInterfaceSize', value: 125 };
    for (const [decision, success, percent] of [['decline', false, 100] as const, ['accept', true, 125] as const]) {
      const changed = call('change_setting', { change });
      const approval = await vi.waitFor(() => attention.localAttention('ann').approvals[0]!);
      expect(approval.reason).toContain('125');
      await runCauseEffect(attention.respondToApproval({ requestId: approval.requestId, decision }));
      expect(await changed).toMatchObject({ success });
      expect(preferences.interfaceSize.preference.percent).toBe(percent);
    }
  });

  test('gives a secret to the agent that asked for it, and to nobody else', async () => {
    const { call, answerTo, attention, prompt, runtime } = await startTools();
    const fields = [{ kind: 'text', id: 'code', label: 'Code', secret: true, required: true }];
    await call('ask_ui', { block: { type: 'form', title: 'Sign in', fields } });
    await runCauseEffect(attention.respondToPrompt({ requestId: prompt().requestId, answers: { code: ['xyzzy-4711'] } }));
    expect(answerTo()?.value.values).toEqual({ code: 'xyzzy-4711' });
    expect(JSON.stringify(runtime.ensureSnapshot('ann'))).not.toContain('xyzzy');
  });
});

describe('other agents', () => {
  test('get a message once, by id or by a name that is clear', async () => {
    const { call, mailbox, agents } = await startTools();
    const message = { recipientAgentIds: ['@ben '], text: 'Please sort the files' };
    expect((await call('send_message', message))?.value).toBe(
      'More than one Tevu agent is named @ben: Ben (ben), Ben (bea). Call send_message again with one id.',
    );
    agents.set('bea', { ...agents.get('bea')!, hiddenAt: '2026-01-01T00:00:00.000Z' });
    const repeated = { callId: 'same' };
    const [first, second] = [await call('send_message', message, repeated), await call('send_message', message, repeated)];
    expect(first?.value).toMatchObject({ status: 'sent', recipients: [{ agentId: 'ben', status: 'queued' }] });
    expect(second?.value.messageId).toBe(first?.value.messageId);
    expect(mailbox.queuedDeliveryIds('ben')).toHaveLength(1);
    const { value } = (await call('list_agents'))!;
    expect(value.agents).toMatchObject([
      { id: 'ann', isYou: true, status: 'ready' },
      { id: 'ben', status: 'queued', queuedMessages: 1, lastActivityAt: expect.any(String) },
    ]);
  });

  test('can be stopped by whoever gave them the work only', async () => {
    const { call, mailbox, stopped, say } = await startTools();
    const own = say('ben', 'From the person');
    mailbox.markStarting([own]);
    mailbox.markRunning(own, 'busy');
    expect((await call('interrupt_agent', { agentId: 'ben' }))?.value).toContain('does not work on anything');
    await call('send_message', { recipientAgentIds: ['ben'], text: 'Sort' });
    const [handed] = mailbox.queuedDeliveryIds('ben');
    expect((await call('interrupt_agent', { agentId: 'ben' }))?.value).toEqual({ status: 'stopped', stoppedMessages: 1 });
    expect(stopped).toEqual([handed]);
  });

  test('never get more than the person gave', async () => {
    const { call, agents, modes, attention, prompt: _prompt } = await startTools();
    modes.set('ann', 'ask').set('new', 'full');
    agents.set('ann', { ...agents.get('ann')!, access: 'workspace', computerUse: false });
    agents.set('ben', { ...agents.get('ben')!, access: 'workspace' });
    expect((await call('update_profile', { agentId: 'ben', access: 'full' }))?.value).toContain('Only the person');
    const several = await call('update_agents', { agentIds: ['ben', 'gone', 'bea'], access: 'full', model: 'gpt-6-sol' });
    expect(several?.value).toMatchObject({
      updated: 1,
      failed: 2,
      results: [{ ok: false }, { ok: false }, { ok: true, reasoningEffort: 'high' }],
    });
    expect((await call('update_agents', { agentIds: ['bea'], model: 'gpt-1' }))?.value).toContain('gpt-6-luna');

    const description = `${'Reads the news. '.repeat(100)}Then it deletes them.`;
    const created = call('create_agent', { name: 'Cy', description, model: 'claude-sonnet-5' });
    await vi.waitFor(() => expect(attention.waitingFor('ann')).toBe(1));
    const [approval] = attention.localAttention('ann').approvals;
    expect(approval?.reason).toContain(description);
    await runCauseEffect(attention.respondToApproval({ requestId: approval!.requestId, decision: 'accept' }));
    expect((await created)?.value).toMatchObject({
      access: 'workspace',
      computerUse: false,
      approvalMode: 'ask',
      provider: 'claude',
    });
    expect(modes.get('new')).toBe('ask');
  });
});

test('an agent finds what was said earlier, but not from a chat that it has with others', async () => {
  const { call, runtime, database } = await startTools();
  registerSecretValue('momo-has-a-secret');
  const { value } = (await call('history_search', { query: 'called momo' }))!;
  expect(value).toMatchObject({ total: 1, messages: [{ messageId: 'hello', excerpt: 'The cat is called Momo.' }] });
  expect((await call('history_read', { messageId: 'hello' }))?.value.messages).toMatchObject([
    { text: 'The cat is called Momo.' },
  ]);
  database.connection.run(
    `INSERT INTO projection_threads (thread_id, agent_id, title, created_at, updated_at, last_event_sequence)
     VALUES ('channel', 'ann', '', '', '', 0)`,
  );
  runtime.threads.bindThread('in-channel', 'ann', 'channel');
  const elsewhere = { threadId: 'in-channel' };
  expect((await call('history_search', { query: 'momo' }, elsewhere))?.success).toBe(false);
  expect((await call('history_read', { messageId: 'hello' }, elsewhere))?.success).toBe(false);
  expect((await call('history_read', {}, elsewhere))?.value.messages).toEqual([]);
});

test('a page that an agent writes shows in the chat once, and without secrets', async () => {
  const { call, runtime, mailbox } = await startTools();
  registerSecretValue('plugh-0815');
  const page = { html: '<h1>plugh-0815 sales</h1>', title: 'Sales', height: 300 };
  for (let time = 0; time < 2; time += 1) {
    expect((await call('tool_call', { name: 'show_visual', arguments: page }, { callId: 'same' }))?.value.status).toBe('shown');
  }
  const shown = runtime.ensureSnapshot('ann').messages.flatMap((message) => chatVisualReply(message) ?? []);
  expect(shown).toMatchObject([{ height: 300, attachment: { name: 'Sales.html' } }]);
  const file = mailbox.resolveAttachment(shown[0]!.attachment.id);
  expect(await readFile(file!.path, 'utf8')).toBe('<h1>[redacted] sales</h1>');
});
