import { decodeHostAnalytics } from '@tevu/contracts/analytics';
import { expect, test } from 'vitest';
import { message, temporaryConversations } from '../testing/temporary-conversations.ts';
import { estimateAnswerTurn, estimateUsageCost, type PricedUsage } from './cost-estimates.ts';

const tokens = (uncachedInput: number | null, cachedInput = 0, cacheCreation = 0, output = 0) => ({
  uncachedInput,
  cachedInput,
  cacheCreation,
  output,
});
const MILLION = 1_000_000;

test.each<[string, Partial<PricedUsage> & Pick<PricedUsage, 'tokens'>, number | null]>([
  ['every kind of token has its price', { tokens: tokens(MILLION, MILLION, MILLION, MILLION) }, 2 + 0.2 + 2.5 + 10],
  ['a count that is missing', { tokens: tokens(null) }, null],
  ['a model without a price', { model: 'own-model', tokens: tokens(1) }, null],
  ['a dated release of a model', { model: 'claude-sonnet-5-20260901', tokens: tokens(MILLION) }, 2],
  ['a model named with its maker', { provider: 'opencode', model: 'anthropic/claude-sonnet-5', tokens: tokens(MILLION) }, 2],
  ['a short request', { model: 'claude-haiku-5-5', tokens: tokens(100_000) }, 0.01],
  ['a long request', { model: 'claude-haiku-5-5', tokens: tokens(200_000), lastRequestInputTokens: 200_000 }, 0.1],
  ['long requests', { model: 'claude-haiku-5-5', tokens: tokens(400_000), smallestRequestInputTokens: 200_000 }, 0.2],
  ['long and short requests together', { model: 'claude-haiku-5-5', tokens: tokens(200_000) }, null],
  ['cache writes without a price', { provider: 'codex', model: 'gpt-5.5', tokens: tokens(1, 0, 1) }, null],
  ['before a price changes', { provider: 'antigravity', model: 'gemini-3.8-flash', tokens: tokens(MILLION) }, 0.75],
  [
    'from the day on which it changes',
    { provider: 'antigravity', model: 'gemini-3.8-flash', tokens: tokens(MILLION), occurredAt: '2027-01-01T00:00:00.000Z' },
    1.5,
  ],
])('%s', (_name, usage, cost) => {
  const occurredAt = '2026-12-24T00:00:00.000Z';
  const estimate = estimateUsageCost({
    provider: 'claude',
    model: 'claude-sonnet-5',
    lastRequestInputTokens: null,
    occurredAt,
    ...usage,
  });
  if (cost === null) expect(estimate).toEqual({ cost: null, basis: null });
  else expect(estimate.cost).toBeCloseTo(cost, 9);
});

test('an answer has its price before it is asked for', () => {
  const planned = { provider: 'claude', model: 'claude-sonnet-5', characters: 4001, at: '2026-12-24' } as const;
  const estimate = estimateAnswerTurn(planned);
  expect(estimate.basis).toBe('subscription');
  expect(estimate.maxUsd).toBeGreaterThan(estimate.minUsd);
  expect(estimateAnswerTurn({ ...planned, providerAccountId: 'a0000000000000001' }).basis).toBe('api');
  expect(estimateAnswerTurn({ ...planned, model: 'own-model' })).toEqual({ minUsd: 0, maxUsd: 0, basis: 'unknown' });
});

test('adds up turns and days; a part never reads as the whole', async () => {
  const { usage, runtime, database } = await temporaryConversations();
  const turn = { agentId: 'ann', sessionId: 's', turnId: 't' };
  const model = { provider: 'claude', model: 'claude-sonnet-5' } as const;
  const report = (counts: PricedUsage['tokens'], more = {}) =>
    usage.recordUsage({ ...turn, ...model, tokens: counts, lastRequestInputTokens: null, ...more });
  usage.startTurn({ ...turn, ...model });
  usage.startTurn({ ...turn, ...model });
  usage.startTurn({ ...turn, ...model, turnId: 'silent' });
  report(tokens(100, 10));
  report(tokens(200, 20, 0, 30));
  expect(usage.readTurn('ann', 't', '')).toEqual([{ ...model, tokens: tokens(300, 30, 0, 30) }]);
  expect(usage.readTurnTotals('ann', 't', '')).toEqual({ tokens: 360, costUsd: expect.closeTo(0.000906, 9) });
  report(tokens(null, 1));
  expect(usage.readTurn('ann', 't', '')).toEqual([{ ...model, tokens: { ...tokens(300, 31, 0, 30), uncachedInput: null } }]);
  expect(usage.readTurnTotals('ann', 't', '')).toEqual({ tokens: 361, costUsd: null });
  expect([usage.readTurn('ann', 'other', ''), usage.readTurnTotals('ann', 'other', '')]).toEqual([[], null]);
  usage.reroute(turn, 'other-model');
  expect([usage.turnModel(turn), usage.turnModel({ ...turn, turnId: 'x' })]).toEqual(['other-model', null]);

  const later = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString();
  runtime.change({ agentId: 'ann' }, {}, (chat) => {
    chat.messages.push(
      message('asked', { author: 'user', createdAt: later(1) }),
      message('thought', { itemType: 'commentary', createdAt: later(2) }),
      message('answer', { itemType: 'final_answer', createdAt: later(3) }),
      message('before counting began', { createdAt: '2001-01-01T00:00:00.000Z' }),
    );
  });
  report(tokens(1), { agentId: 'ben', provider: 'codex', model: 'gpt-6-luna', occurredAt: '2026-03-29T21:59:00.000Z' });
  report(tokens(2), { agentId: 'ben', provider: 'codex', model: 'gpt-6-luna', occurredAt: '2026-03-29T22:01:00.000Z' });
  const range = { startDate: '2026-03-28', endDate: '2026-03-30', timeZone: 'Europe/Berlin' };
  const spring = decodeHostAnalytics(usage.readHost(range));
  expect(spring.daily.map(({ date, processedTokens }) => [date, processedTokens])).toEqual([
    ['2026-03-28', 0],
    ['2026-03-29', 1],
    ['2026-03-30', 2],
  ]);
  expect(spring).toMatchObject({ agents: [{ agentId: 'ben', share: 1 }], models: [{ model: 'gpt-6-luna', uncachedInput: 3 }] });

  const dayOf = (minutes: number) => later(minutes).slice(0, 10);
  const { totals, models } = usage.read({ agentId: 'ann', startDate: dayOf(-60), endDate: dayOf(60), timeZone: 'UTC' });
  expect(totals).toMatchObject({
    uncachedInput: null,
    cachedInput: 31,
    processedTokens: 361,
    estimatedCostUsd: null,
    sessions: 1,
    turns: 2,
    missingUsageTurns: 1,
    unpricedRecords: 1,
    incompleteRecords: 1,
  });
  expect(models.map((row) => row.model)).toEqual(['claude-sonnet-5', 'other-model']);
  expect(database.connection.rows(`SELECT activity_id FROM agent_usage_activity WHERE kind <> 'turn' ORDER BY 1`)).toMatchObject([
    { activity_id: 'message:answer' },
    { activity_id: 'message:asked' },
  ]);
});
