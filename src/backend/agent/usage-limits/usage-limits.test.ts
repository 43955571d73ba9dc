import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import type { AccountUsage, UsageWindow } from '@tevu/contracts/provider-status';
import { Effect } from 'effect';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { agentRecord } from '../turns/testing/scripted-turns.ts';
import { shownToollessFailure, toollessLimitMessage } from './limit-texts.ts';
import { limitKey, spentWindowReset, UsageLimits } from './usage-limit-gate.ts';

const NOW = Date.parse('2026-01-01T12:00:00Z');
const HOUR = 3600;
const window = (usedPercent: number, afterSeconds: number): UsageWindow => ({
  usedPercent,
  windowDurationMins: 300,
  resetsAt: NOW / 1000 + afterSeconds,
});
const reading = (primary: UsageWindow | null, secondary: UsageWindow | null = null): AccountUsage => ({
  limits: [{ id: 'codex', primary, secondary }],
});

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  onTestFinished(() => void vi.useRealTimers());
});

const startLimits = (usage: AccountUsage = reading(null)) => {
  const state = { usage, changes: 0 };
  const events: AgentEvent[] = [];
  const agents: AgentSummary[] = ['ann', 'ben', 'cleo'].map((id) => agentRecord(id, { provider: 'codex', model: 'big' }));
  Object.assign(agents[2]!, { model: 'small' });
  const limits = new UsageLimits({
    agents: { list: () => agents },
    usage: () => state.usage,
    readUsage: Effect.sync(() => state.usage),
    emit: (event) => events.push(event),
    changed: () => {
      state.changes += 1;
    },
  });
  onTestFinished(() => limits.dispose());
  return { agents, events, limits, state };
};
const refused = { agentId: 'ann', model: 'big', message: 'You’ve hit your usage limit. Try again at 2:05 PM.' };

test('a spent limit holds every agent on the model until it ends, and is told once', async () => {
  const { events, limits, state } = startLimits(reading(window(100, HOUR)));
  expect(limits.takesRefusedTurn({ ...refused, message: 'The server is busy.' })).toBe(false);
  expect([limits.takesRefusedTurn(refused), limits.takesRefusedTurn({ ...refused, agentId: 'ben' })]).toEqual([true, true]);
  const resetsAt = NOW / 1000 + HOUR;
  expect(events).toEqual([{ type: 'usage-limit-reached', agentId: 'ann', provider: 'codex', agentCount: 2, resetsAt }]);
  expect(['ann', 'ben', 'cleo'].map((id) => limits.mayDrain(id))).toEqual([false, false, true]);
  expect(limits.limitedAgents()).toEqual(['ann', 'ben'].map((agentId) => ({ agentId, resetsAt })));
  expect(limits.limitedModels()).toEqual([{ provider: 'codex', model: 'big', resetsAt }]);

  // The window was spent anew in the meantime.
  state.usage = reading(window(100, 3 * HOUR));
  await vi.advanceTimersByTimeAsync(HOUR * 1000 + 10_000);
  expect(limits.mayDrain('ann')).toBe(false);
  state.usage = reading(window(3, 8 * HOUR));
  await vi.advanceTimersByTimeAsync(2 * HOUR * 1000);
  expect(limits.mayDrain('ann')).toBe(true);
});

test('a limit that names no end is looked at again, and goes with a new sign-in', async () => {
  const { limits } = startLimits();
  limits.takesRefusedTurn(refused);
  expect(limits.limitedAgents()[0]?.resetsAt).toBeNull();
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  expect(limits.mayDrain('ann')).toBe(true);
  limits.takesRefusedTurn(refused);
  limits.accountReset('claude', null);
  expect(limits.mayDrain('ann')).toBe(false);
  limits.accountReset('codex', null);
  expect(limits.mayDrain('ann')).toBe(true);
});

test('a model that failed a turn is passed over for a while, or until it works', async () => {
  const { agents, limits, state } = startLimits();
  const key = limitKey(agents[0]!);
  limits.turnEnded('ann', 'big', true);
  await vi.advanceTimersByTimeAsync(4 * 60_000);
  limits.turnEnded('ann', 'big', true);
  await vi.advanceTimersByTimeAsync(4 * 60_000);
  expect([limits.isFailed(key), limits.mayDrain('ann')]).toEqual([true, true]);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(limits.isFailed(key)).toBe(false);
  limits.turnEnded('ann', 'big', true);
  const { changes } = state;
  limits.turnEnded('ben', 'big', false);
  expect([limits.isFailed(key), state.changes]).toEqual([false, changes + 1]);
});

test.each([
  [reading(window(100, HOUR), window(100, 24 * HOUR)), 24 * HOUR],
  [reading(window(99, HOUR), window(99, HOUR)), null],
  [reading(window(100, -1)), null],
])('when a spent window ends', (usage, after) => {
  expect(spentWindowReset(usage)).toBe(after && NOW / 1000 + after);
});

test.each([
  [' ', null],
  ['Retrying in 3 s', null],
  ['429 provider.free-limit', 'OpenCode'],
  ['Claude usage limit reached', 'usage limit'],
  ['insufficient_quota', 'usage limit'],
])('what %j says of a limit', (text, part) => {
  const message = toollessLimitMessage(text);
  if (part === null) expect(message).toBeNull();
  else expect(message).toContain(part);
  const failure = new Error('It failed.', { cause: new Error(text) });
  expect(shownToollessFailure(failure)).toBe(message);
});
