import { execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { createReadStream, existsSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProviderId } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { describe, expect, it, onTestFinished } from 'vitest';
import { eventually } from '../../../../tests/support/eventually.ts';
import { type CodexScenario, installScriptedCodex } from '../../../../tests/support/scripted-codex-installation.ts';
import { PreferenceFileFailure } from '../../core/preference-file.ts';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import type { RunnableAgent } from '../clients/acp/custom-agents-client.ts';
import { CodexAppServerClient } from '../clients/codex/codex-client.ts';
import type { AgentProviderClient, ProgramRequest, ProviderNotification } from '../clients/contract.ts';
import { codexDriver } from '../clients/drivers/codex.ts';
import { customAgentsDriver } from '../clients/drivers/custom-agents.ts';
import type { ProviderDriver } from '../clients/drivers/driver.ts';
import type { ProgramProvider } from '../clients/program-detection.ts';
import { ProviderProcesses } from '../clients/provider-processes.ts';
import { bareContext } from '../clients/testing/bare-context.ts';
import type { AddedAccounts, ProviderRuntimeHooks } from './hooks.ts';
import { ProviderRuntime, type ProviderRuntimeOptions } from './provider-runtime.ts';

const answer = Effect.runPromise;
const anything = (value: unknown) => value;

/** Each provider of the test has a scripted program of its own. */
const driverFor = (id: ProviderId, folder: string): ProviderDriver => ({
  ...codexDriver,
  id,
  program: id as ProgramProvider,
  signInFile: () => join(folder, id),
  createClient: ({ executable }, requestTimeoutMs, { processes, accountEnvironment }) =>
    Object.defineProperty(
      new CodexAppServerClient({ executable, requestTimeoutMs, processes, environment: () => ({ ...accountEnvironment }) }),
      'provider',
      { value: id },
    ),
});

const startRuntime = async (
  scenarios: Partial<Record<ProviderId, CodexScenario>>,
  options: Partial<ProviderRuntimeOptions> = {},
) => {
  const folder = await temporaryFolder();
  const ids = Object.keys(scenarios) as ProviderId[];
  const programs = new Map(
    await Promise.all(ids.map(async (id) => [id, await installScriptedCodex(folder, scenarios[id])] as const)),
  );
  const news: string[] = [];
  const notifications: { client: AgentProviderClient; notification: ProviderNotification }[] = [];
  const busy = new Set<string>();
  const hooks: ProviderRuntimeHooks = {
    isProviderAssigned: () => false,
    isProviderBusy: (provider) => busy.has(provider),
    isAgentBusy: (agentId) => busy.has(agentId),
    sharedRoot: () => folder,
    bindClient: (client) => client.on('notification', (notification) => notifications.push({ client, notification })),
    onProviderReady: (provider) => news.push(`${provider} ready`),
    onProviderUnavailable: (provider) => news.push(`${provider} unavailable`),
    onProviderLost: (client) => news.push(`${client.provider} lost`),
    onClientStopped: (client) => news.push(`${client.provider} stopped`),
    onProviderResumed: (provider) => news.push(`${provider} resumed`),
    onAgentClientLost: (agentId) => news.push(`${agentId} lost`),
  };
  const off: ProviderId[] = [];
  const processes = new ProviderProcesses();
  const { timing, ...others } = options;
  const runtime = new ProviderRuntime({
    locate: (id) => Effect.succeed({ executable: programs.get(id)!.executable, version: '1.0.0', source: 'system' }),
    useSettings: { off: () => off, set: () => Effect.void },
    processes,
    hooks,
    clientContext: bareContext,
    accounts: null,
    signIns: null,
    emit: () => {},
    reportFailure: ({ code }) => news.push(code),
    drivers: ids.map((id) => driverFor(id, folder)),
    timing: { retryDelaysMs: [10, 20, 30], restartPollMs: 10, signInFilePollMs: 20, ...timing },
    ...others,
  });
  onTestFinished(() => answer(runtime.stop));
  await answer(runtime.start);
  const row = (id: ProviderId) => runtime.status().providers?.find((provider) => provider.id === id);
  return { runtime, folder, programs, news, notifications, busy, processes, row };
};

const startTurn = async (client: AgentProviderClient, text: string, cwd?: string) => {
  const { thread } = (await answer(client.request('thread/start', { cwd }, anything))) as { thread: { id: string } };
  const params = { threadId: thread.id, clientUserMessageId: 'delivery', input: [{ type: 'text', text }] };
  await answer(client.request('turn/start', params, anything));
};
const agent = (id: string, more = {}) => ({ id, provider: 'codex', workspacePath: '/', ...more });

it('restarts a program that was killed in the middle of a turn, while another one streams on', async () => {
  const steps = [{ say: 'one two three four five six seven eight', everyMs: 40 }];
  const { runtime, programs, news, notifications, row } = await startRuntime({
    codex: { turns: [{ steps: [{ say: 'Working' }, { stall: true }] }] },
    grok: { turns: [{ steps }] },
  });
  const [codex, grok] = [runtime.requireReadyClient('codex'), runtime.requireReadyClient('grok')];
  await startTurn(codex, 'a');
  await startTurn(grok, 'b');
  const waiting = answer(codex.request('thread/compact/start', { threadId: 'none' }, anything, { timeoutMs: 60_000 })).catch(
    String,
  );
  process.kill(await programs.get('codex')!.processId(), 'SIGKILL');

  await eventually(() => expect(news).toContain('codex lost'));
  expect(runtime.status().phase).toBe('ready');
  expect(runtime.requireReadyClient('grok')).toBe(grok);
  await eventually(() => expect(news.filter((item) => item === 'codex ready')).toHaveLength(2));
  expect(runtime.clientFor('codex')).not.toBe(codex);
  expect(row('codex')).toMatchObject({ state: 'available', modelLink: { phase: 'recovered' } });
  await waiting;
  await eventually(() =>
    expect(
      notifications.filter(({ client, notification }) => client === grok && notification.method === 'turn/completed'),
    ).toHaveLength(1),
  );
  expect(news.filter((item) => item.startsWith('grok'))).toEqual(['grok ready']);
});

it('replaces a program that reports on but takes no work any more', async () => {
  const { runtime, programs, news } = await startRuntime({ codex: {} }, { timing: { requestTimeoutMs: 800 } });
  const client = runtime.requireReadyClient('codex');
  await programs.get('codex')!.play({ requests: { 'thread/start': { stall: true }, 'config/read': { stall: true } } });
  await expect(startTurn(client, 'a')).rejects.toThrow('Codex did not answer thread/start in time.');
  await eventually(() => expect(news).toEqual(['codex ready', 'codex_exited', 'codex lost', 'codex ready']));
  expect(client.running).toBe(false);
});

it('starts no successor while a hung program still holds its sessions', async () => {
  const { programs, processes, news, runtime } = await startRuntime({ codex: {} }, { timing: { requestTimeoutMs: 800 } });
  const [codex, client] = [programs.get('codex')!, runtime.requireReadyClient('codex')];
  const hung = await codex.processId();
  process.kill(hung, 'SIGSTOP');
  await expect(startTurn(client, 'a')).rejects.toThrow();
  await eventually(() => expect(news).toContain('codex lost'));
  const isThere = (id: number) => existsSync(`/proc/${id}`) || processes.running.has(id);
  while (news.filter((item) => item === 'codex ready').length < 2) {
    if ((await codex.received('started')).length > 1) expect(isThere(hung)).toBe(false);
    await new Promise(setImmediate);
  }
  expect(await codex.processId()).not.toBe(hung);
});

describe('a provider whose program', () => {
  it.each([
    ['needs no sign-in', { account: null, requiresOpenaiAuth: false }, { kind: 'unknown' }],
    ['uses a key', {}, { kind: 'apiKey', email: null }],
  ])('%s is connected, also when it is checked again', async (_name, scenario, auth) => {
    const { runtime, processes } = await startRuntime({ codex: scenario });
    for (const status of [runtime.status(), await answer(runtime.administration.refreshProviders())])
      expect(status).toMatchObject({ phase: 'ready', auth, providers: [{ state: 'available' }] });
    expect(processes.running.size).toBe(1);
  });

  it('is signed out waits without a process until somebody signs in elsewhere', async () => {
    const { runtime, folder, programs, news, processes, row } = await startRuntime({ codex: {} });
    await programs.get('codex')!.play({ account: null });
    const status = await answer(runtime.administration.refreshProviders());
    expect(status).toMatchObject({ phase: 'blocked', message: 'Sign in to Codex.', providers: [{ state: 'sign-in-required' }] });
    expect(news).toEqual(['codex ready', 'codex lost', 'codex unavailable', 'codex unavailable']);
    expect(processes.running.size).toBe(0);
    await expect(answer(runtime.ensureClientForAgent(agent('ada')))).rejects.toThrow('Sign in to Codex.');
    await programs.get('codex')!.play({});
    await writeFile(join(folder, 'codex'), 'signed in');
    await eventually(() => expect(row('codex')?.state).toBe('available'));
  });

  it('runs without any program that a person added answers nobody', async () => {
    const added: RunnableAgent[] = [];
    const customAgents = { ...bareContext.customAgents, list: () => added };
    const { runtime } = await startRuntime(
      {},
      { drivers: [customAgentsDriver], clientContext: { ...bareContext, customAgents } },
    );
    expect(runtime.status()).toMatchObject({ phase: 'blocked', providers: [{ id: 'acp', state: 'available' }] });
    added.push({ id: 'own', name: 'Own', command: 'own', args: [], env: [] });
    expect(runtime.status().phase).toBe('ready');
  });

  it('cannot start is tried again a few times, and then when a person asks', async () => {
    const { runtime, programs, news, row } = await startRuntime({ codex: { requests: { initialize: { die: 3 } } } });
    expect(runtime.isRecovering('codex')).toBe(true);
    expect(runtime.status().phase).toBe('restarting');
    await eventually(() => expect(news).toEqual(['codex unavailable']));
    expect(await programs.get('codex')!.received('started')).toHaveLength(4);
    expect(row('codex')).toMatchObject({ state: 'error', modelLink: { phase: 'failed', actions: ['retry', 'change-model'] } });
    await programs.get('codex')!.play({});
    expect((await answer(runtime.administration.refreshProviders())).phase).toBe('ready');
  });
});

it('starts a program once for all who ask, lets it go when idle and starts it again', async () => {
  const { runtime, programs, news, busy, processes } = await startRuntime(
    { codex: {} },
    { timing: { idleCheckMs: 20, unassignedReleaseMs: 0 } },
  );
  const started = () => programs.get('codex')!.received('started');
  await eventually(() => expect(news).toEqual(['codex ready', 'codex stopped']));
  await eventually(() => expect(processes.running.size).toBe(0));
  expect(runtime.isReady()).toBe(true);
  busy.add('codex');
  const clients = await Promise.all(['ada', 'ben', 'cleo'].map((id) => answer(runtime.ensureClientForAgent(agent(id)))));
  expect(new Set(clients).size).toBe(1);
  expect(await started()).toHaveLength(2);
});

it('restarts a busy program only when its work is done, and refuses to connect it anew', async () => {
  const { runtime, news, busy, row } = await startRuntime({ codex: {} });
  const client = runtime.clientFor('codex');
  busy.add('codex');
  await expect(answer(runtime.administration.reconnectProvider('codex'))).rejects.toThrow(
    'Codex is busy. Connect again when it is done.',
  );
  await answer(runtime.administration.restartProvider('codex'));
  expect(row('codex')).toMatchObject({ state: 'available', restartPending: true });
  expect(runtime.clientFor('codex')).toBe(client);
  busy.clear();
  await eventually(() => expect(row('codex')?.restartPending).toBeUndefined());
  expect(runtime.clientFor('codex')).not.toBe(client);
  expect(client?.running).toBe(false);
  expect(news).toEqual(['codex ready', 'codex stopped', 'codex ready', 'codex resumed']);
});

it('pauses the automatic recovery of a provider, and goes on when asked', async () => {
  const { runtime, programs, row } = await startRuntime({ codex: {} }, { timing: { retryDelaysMs: [60_000] } });
  process.kill(await programs.get('codex')!.processId(), 'SIGKILL');
  await eventually(() =>
    expect(row('codex')).toMatchObject({ state: 'checking', modelLink: { phase: 'reconnecting', nextInSec: 60 } }),
  );
  expect(runtime.administration.controlModelRecovery('codex', 'stop')).toMatchObject({ outcome: 'applied', paused: true });
  await answer(runtime.administration.refreshProviders());
  expect(row('codex')).toMatchObject({ state: 'error', modelLink: { phase: 'failed' } });
  expect(runtime.administration.controlModelRecovery('codex', 'resume')).toMatchObject({ outcome: 'applied', paused: false });
  expect(runtime.administration.controlModelRecovery('codex', 'stop')).toMatchObject({ outcome: 'busy', paused: false });
  await eventually(() => expect(row('codex')).toMatchObject({ state: 'available', modelLink: { phase: 'recovered' } }));
});

it('turns a provider off unless somebody needs it, and leaves it on when that cannot be saved', async () => {
  let failure: PreferenceFileFailure | null = new PreferenceFileFailure({ cause: new Error('The disk is full.') });
  const set = () => (failure ? Effect.fail(failure) : Effect.void);
  const { runtime, busy, processes, row } = await startRuntime({ codex: {} }, { useSettings: { off: () => [], set } });
  busy.add('codex');
  await expect(answer(runtime.administration.setProviderOn('codex', false))).rejects.toThrow(/^An agent uses Codex/);
  busy.clear();
  await expect(answer(runtime.administration.setProviderOn('codex', false))).rejects.toThrow('The disk is full.');
  expect(runtime.isReady()).toBe(true);
  failure = null;
  expect(await answer(runtime.administration.setProviderOn('codex', false))).toMatchObject({ phase: 'blocked', message: null });
  expect(row('codex')).toMatchObject({ state: 'not-started', off: true, version: null });
  expect(processes.running.size).toBe(0);
  expect(await answer(runtime.administration.setProviderOn('codex', true))).toMatchObject({ phase: 'ready' });
});

describe('agents with a process of their own', () => {
  const accounts: AddedAccounts = {
    supports: () => true,
    has: (_provider, accountId) => accountId !== 'gone',
    isDefaultHidden: () => false,
    showDefault: () => {},
    environment: (_provider, accountId) => ({ ACCOUNT: accountId }),
    rows: () => undefined,
  };

  it('leave nothing behind when ten of them are busy and the application ends', async () => {
    const run = 'exec 3> ../alive; echo begun >&3; setsid sleep 1000 & wait';
    const { runtime, folder, processes } = await startRuntime({ codex: { turns: [{ steps: [{ run }] }] } }, { accounts });
    execFileSync('mkfifo', [join(folder, 'alive')]);
    // Closes with the last process that holds it.
    const alive = createReadStream(join(folder, 'alive'), 'utf8');
    let begun = '';
    alive.on('data', (text) => {
      begun += text;
    });
    const closed = once(alive, 'close');
    const agents = Array.from({ length: 10 }, (_, index) => agent(`agent-${index}`, { providerAccountId: `account-${index}` }));
    await Promise.all(
      agents.map(async (one) => {
        const client = await answer(runtime.ensureClientForAgent(one));
        await mkdir(join(folder, one.id));
        await startTurn(client, 'sleep', join(folder, one.id));
      }),
    );
    await eventually(() => expect(begun).toBe('begun\n'.repeat(10)));
    expect(processes.running.size).toBe(11);
    await answer(runtime.stop);
    await closed;
    expect(processes.running.size).toBe(0);
    expect(runtime.status().phase).toBe('stopped');
  });

  it('keep to their account, and answer each other’s questions never', async () => {
    const turns = [{ steps: [{ run: 'touch made', because: 'May I?' }] }];
    const { runtime, folder, notifications, news, programs, busy } = await startRuntime({ codex: { turns } }, { accounts });
    const asked: { client: AgentProviderClient; request: ProgramRequest }[] = [];
    const startAsking = async (id: string) => {
      const client = await answer(runtime.ensureClientForAgent(agent(id, { providerAccountId: `account-${id}` })));
      client.on('request', (request) => asked.push({ client, request }));
      await mkdir(join(folder, id));
      await startTurn(client, 'ask', join(folder, id));
      return client;
    };
    const [ada, ben] = [await startAsking('ada'), await startAsking('ben')];
    await eventually(() => expect(asked).toHaveLength(2));
    // Both programs count from 0, and an answer that goes to the wrong one changes nothing.
    const idOf = (client: AgentProviderClient) => asked.find((entry) => entry.client === client)!.request.id;
    ben.respond(idOf(ada), { decision: 'accept' });
    ada.respond(idOf(ada), { decision: 'accept' });
    ben.respond(idOf(ben), { decision: 'decline' });
    const ended = () => notifications.filter(({ notification }) => notification.method === 'turn/completed');
    await eventually(() => expect(ended()).toHaveLength(2));
    expect([existsSync(join(folder, 'ada/made')), existsSync(join(folder, 'ben/made'))]).toEqual([true, false]);

    // One that ends takes nobody with it, and a signed-out provider leaves the added accounts alone.
    busy.add('ada');
    process.kill(await programs.get('codex')!.processId(), 'SIGKILL');
    await eventually(() => expect(news).toContain('ben lost'));
    expect(runtime.runsOnOwnProcess('ben')).toBe(false);
    await programs.get('codex')!.play({ account: null });
    await answer(runtime.administration.refreshProviders());
    expect(runtime.clientForAgent(agent('ada'))).toBe(ada);
    expect(news.filter((item) => item.startsWith('ada'))).toEqual([]);
    // An account that is gone sends its agent back to the shared program.
    expect(runtime.agentClientCurrent(agent('ada', { providerAccountId: 'gone' }))).toBe(false);
  });
});
