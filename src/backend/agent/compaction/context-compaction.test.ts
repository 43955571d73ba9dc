import { join } from 'node:path';
import { Effect } from 'effect';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import { ClientEmitter } from '../../providers/clients/client-emitter.ts';
import {
  type AgentProviderClient,
  type ContextCompactionMode,
  ProviderClientOperationError,
} from '../../providers/clients/contract.ts';
import type { StoredAgent } from '../roster/stored-agent.ts';
import { ContextStates } from '../runtime-snapshot/context-states.ts';
import { agentRecord } from '../turns/testing/scripted-turns.ts';
import { Compaction } from './context-compaction.ts';

/** A program that accepts every request, or refuses it, and tells the rest by itself. */
class CompactingClient extends ClientEmitter implements AgentProviderClient {
  readonly provider = 'codex';
  readonly running = true;
  readonly contextCompaction: ContextCompactionMode;
  readonly requests: string[] = [];
  failure: Error | null = null;

  constructor(mode: ContextCompactionMode) {
    super();
    this.contextCompaction = mode;
  }
  start(): void {}
  respond(): void {}
  stop = () => Effect.void;
  endThreads = () => Effect.void;
  request<T>(method: string, _params: unknown, decode: (value: unknown) => T) {
    return Effect.suspend(() => {
      this.requests.push(method);
      const { failure } = this;
      return failure ? Effect.fail(new ProviderClientOperationError({ cause: failure })) : Effect.succeed(decode({}));
    });
  }
}

const startCompaction = async (mode: ContextCompactionMode = 'turn') => {
  const client = new CompactingClient(mode);
  const ann = { ...agentRecord('ann', { provider: 'codex' }), threadId: 'chat' } as StoredAgent;
  const session = { current: 'session' };
  const states = new ContextStates({
    file: join(await temporaryFolder(), 'states.json'),
    sessions: {
      activeProviderSession: () => ({ externalSessionId: session.current }) as never,
      listExternalSessionIds: () => [],
    },
    changed: () => {},
  });
  const errors: string[] = [];
  const drains: string[] = [];
  const compaction = new Compaction({
    agent: () => ann,
    clientForAgent: () => client,
    isReady: () => true,
    isLoaded: () => true,
    states,
    rotatesSession: () => true,
    rotateSession: () => Effect.sync(() => (session.current = 'new session')),
    emitError: (code) => errors.push(code),
    scheduleDrain: (agentId) => drains.push(agentId),
    timeoutMs: 100,
  });
  onTestFinished(async () => {
    compaction.dispose();
    await Effect.runPromise(states.stop);
  });
  const report = (totalTokens: number, thread = 'session') =>
    compaction.updateBudget(thread, { threadId: thread, tokenUsage: { last: { totalTokens }, modelContextWindow: 200_000 } });
  const run = async () => {
    const isReserved = compaction.reserve('ann', session.current);
    if (isReserved) await Effect.runPromise(compaction.request('ann', session.current));
    return isReserved;
  };
  const shown = () => states.of([ann])[0]?.compaction;
  return { client, compaction, drains, errors, report, run, session, shown };
};

test('a full conversation is compacted before its next turn, and again only once it has grown', async () => {
  const { client, compaction, drains, errors, report, run, shown } = await startCompaction();
  expect(await run()).toBe(false);
  report(160_000);
  expect(await run()).toBe(false);
  report(180_000);
  expect(await run()).toBe(true);
  expect([client.requests, compaction.heldThreads('ann')]).toEqual([['thread/compact/start'], ['session']]);
  expect([compaction.claimTurn('ben', 'session', 'x'), compaction.claimTurn('ann', 'session', 'turn')]).toEqual([false, true]);
  expect(shown()).toMatchObject({ status: 'running', beforeTokens: 180_000 });
  expect(drains).toEqual([]);
  compaction.finish('ann', 'session', 'completed');
  expect([drains, compaction.heldThreads('ann')]).toEqual([['ann'], []]);
  report(30_000);
  expect(shown()).toMatchObject({ status: 'completed', afterTokens: 30_000 });

  // One that fails is not tried again at once.
  report(180_000);
  client.failure = new Error('Not now.');
  expect(await run()).toBe(true);
  expect([errors, shown()?.status]).toEqual([['context_compaction_failed'], 'failed']);
  for (const tokens of [180_000, 189_000]) {
    report(tokens);
    expect(await run()).toBe(false);
  }
  report(191_000);
  expect(await run()).toBe(true);
});

test('what waits starts although a compaction hangs, before its turn begins or in the middle of it', async () => {
  const { client, compaction, drains, errors, report, run } = await startCompaction();
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  report(180_000);
  await run();
  await vi.advanceTimersByTimeAsync(100);
  expect([drains, errors]).toEqual([['ann'], ['context_compaction_timeout']]);
  report(195_000);
  await run();
  compaction.claimTurn('ann', 'session', 'turn');
  await vi.advanceTimersByTimeAsync(499);
  expect(drains).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(1);
  expect(client.requests.at(-1)).toBe('turn/interrupt');
  await vi.advanceTimersByTimeAsync(25);
  expect([drains.length, compaction.heldThreads('ann')]).toEqual([2, []]);
});

test('some programs compact within the request, others go on in a new session', async () => {
  const within = await startCompaction('request');
  within.report(180_000);
  expect([await within.run(), within.shown()?.status, within.drains]).toEqual([true, 'completed', ['ann']]);

  const rotated = await startCompaction('handoff');
  rotated.report(180_000);
  expect(await rotated.run()).toBe(true);
  rotated.report(2000, 'new session');
  expect(rotated.shown()).toMatchObject({ status: 'completed', beforeTokens: 180_000 });
  expect([rotated.client.requests, rotated.drains]).toEqual([[], ['ann']]);

  const never = await startCompaction('none');
  never.report(199_000);
  expect(await never.run()).toBe(false);
});
