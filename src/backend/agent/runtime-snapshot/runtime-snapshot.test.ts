import { type AgentRuntimeSnapshot, isAgentRuntimeSnapshot, RUNTIME_SNAPSHOT_BYTES } from '@tevu/contracts/runtime-snapshot';
import { expect, test } from 'vitest';
import { claudeBackgroundWork } from '../../providers/clients/claude/claude-background.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import { agentRecord } from '../turns/testing/scripted-turns.ts';
import { BackgroundWork } from './background-work.ts';
import { buildRuntimeSnapshot, type RuntimeSnapshotSources } from './runtime-snapshot.ts';

const TIME = '2026-01-01T00:00:00.000Z';
const long = '雨'.repeat(240);
const place = { agentId: 'agent-0', threadId: 'thread-0', turnId: 'turn' };

const busy = (count: number, tasks: number): RuntimeSnapshotSources => {
  const agents = Array.from({ length: count }, (_, index) =>
    agentRecord(`agent-${index}`, { name: '雨'.repeat(80), threadId: `thread-${index}`, preview: long }),
  );
  const message = { id: 'answer', author: 'assistant', text: long, createdAt: TIME, status: 'completed' } as const;
  const usage = { usedTokens: 1, windowTokens: 2, nativeManaged: false, autoCompactAt: null };
  const states = agents.map(({ id }) => ({ agentId: id, threadId: id, usage, compaction: null }));
  return {
    agents,
    conversations: {
      runtime: { loadedSnapshot: () => null },
      queries: {
        readConversationRuntime: (_agentId, threadId) => ({ activeTurnId: `turn of ${threadId}`, latestMessage: message }),
      },
    },
    mailbox: { listRuntimeWork: () => [], delegationBudgetRequests: () => [] },
    failedTurns: new Map(agents.map(({ id }) => [id, 'failed'])),
    attention: {
      attentionComplete: true,
      pendingPrompts: [],
      pendingBrowserTakeovers: [],
      pendingApprovals: [
        {
          ...place,
          requestId: 'approval',
          kind: 'command',
          command: long,
          cwd: null,
          reason: null,
          grantRoot: null,
          truncated: false,
          permissions: null,
        },
      ],
    },
    backgroundWork: agents.map(({ id }) => ({
      agentId: id,
      threadId: id,
      items: Array.from({ length: tasks }, (_, index) => ({ id: String(index), kind: 'shell', title: long, startedAt: TIME })),
    })),
    contextStates: states,
    threadContextStates: Array.from({ length: tasks }, () => states).flat(),
  };
};
const bytes = (snapshot: AgentRuntimeSnapshot): number => Buffer.byteLength(JSON.stringify(snapshot));

test('keeps its bound with 100 busy agents, and what waits for the person', () => {
  const snapshot = buildRuntimeSnapshot(busy(100, 50));
  expect(bytes(snapshot)).toBeLessThanOrEqual(RUNTIME_SNAPSHOT_BYTES);
  expect(isAgentRuntimeSnapshot(snapshot)).toBe(true);
  expect(snapshot.activeTurns).toHaveLength(100);
  expect(snapshot).toMatchObject({ attentionComplete: true, pendingApprovals: [{ requestId: 'approval' }] });
});

test('loses nothing as long as it fits, and first what a page misses least', () => {
  const whole = buildRuntimeSnapshot(busy(3, 2));
  expect(whole).toMatchObject({ agents: [{ preview: long }, {}, {}], threadContextStates: { length: 6 } });
  const { contextStates, threadContextStates, backgroundWork } = buildRuntimeSnapshot(busy(50, 10));
  expect([contextStates, threadContextStates, backgroundWork?.[0]?.items.length]).toEqual([[], [], 3]);
});

test('shows the latest answer, not what an agent thinks or plans', () => {
  const sources = busy(1, 0);
  const message = (id: string, itemType?: string) =>
    ({ id, author: 'assistant', text: id, createdAt: TIME, status: 'completed', ...(itemType && { itemType }) }) as const;
  const loaded = { agentId: 'agent-0', threadId: 'thread-0', activeTurnId: null, revision: 1 };
  const latestOf = (...messages: ReturnType<typeof message>[]) => {
    const runtime = { loadedSnapshot: () => ({ ...loaded, messages }) };
    return buildRuntimeSnapshot({ ...sources, conversations: { ...sources.conversations, runtime } });
  };
  expect(latestOf(message('said'), message('thought', 'commentary'), message('plan', 'plan'))).toMatchObject({
    latestMessages: [{ id: 'said' }],
    activeTurns: [],
  });
  expect(latestOf(message('page', 'visual-reply:300'))).toMatchObject({ latestMessages: [{ id: 'answer' }], activeTurns: [] });
});

test('background work belongs to the program that told of it', () => {
  const emitted: unknown[] = [];
  const work = new BackgroundWork({ emit: (event) => emitted.push(event) });
  const [one, other] = [{}, {}] as AgentProviderClient[] as [AgentProviderClient, AgentProviderClient];
  const started = new Map<string, string>();
  const task = (id: string, more = {}) => ({ task_id: id, task_type: 'shell', description: ` build ${id} `, ...more });
  const tasks = [task('a'), task('idle', { ambient: true }), task('odd', { task_type: 'dream' }), null];
  const items = claudeBackgroundWork(tasks, started, TIME);
  expect(items).toEqual([{ id: 'a', kind: 'shell', title: 'build a', startedAt: TIME }]);
  expect(claudeBackgroundWork(tasks, started, 'later')).toEqual(items);

  work.replace(one, 'ann', 'chat', []);
  work.replace(one, 'ann', 'chat', items);
  work.replace(other, 'ann', 'chat', []);
  expect(work.snapshot()).toEqual([{ agentId: 'ann', threadId: 'chat', items }]);
  work.clientEnded(one);
  expect(work.snapshot()).toEqual([]);
  expect(emitted).toMatchObject([{ items: [{ id: 'a' }] }, { type: 'background-work-changed', agentId: 'ann', items: [] }]);
});
