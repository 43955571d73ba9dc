/*
 * Follows a usage report from the requested range of days, through decoding, to the reduced
 * snapshot that can be shared, and then checks how machine readings become ratios. The cases sit
 * on the edges: the longest range, a clock near midnight, a name cut at an emoji, a divisor of
 * zero. Expected values are written out, so a changed limit or error sentence shows up here.
 */
import { describe, expect, it } from 'vitest';
import { type AnalyticsTotals, analyticsDate, analyticsRange, decodeHostAnalytics, parseAnalyticsRange } from './analytics.ts';
import { decodeMachineMetrics, machineAlertEvent, machineMetricRatio } from './machine-resources.ts';
import { buildStatsSnapshot, decodeStatsSnapshot, hideSeed } from './stats-snapshot.ts';
import { parseGetStorageUsageInput } from './storage-usage.ts';

/**
 * Builds a complete row, since rows are typed with every total; a test names only the figures it
 * cares about.
 */
const totals = (tokens: number, more: Partial<AnalyticsTotals> = {}): AnalyticsTotals => ({
  uncachedInput: null,
  cachedInput: null,
  cacheCreation: null,
  output: null,
  processedTokens: tokens,
  estimatedCostUsd: null,
  sessions: 0,
  userMessages: 0,
  assistantMessages: 0,
  turns: 0,
  missingUsageTurns: 0,
  unpricedRecords: 0,
  incompleteRecords: 0,
  ...more,
});
const range = { startDate: '2025-01-01', endDate: '2025-12-31', timeZone: 'Europe/Berlin' };

describe('a report of use', () => {
  // From 1 January 2025 to 3 January 2026 is 368 days with both ends counted, one over the limit.
  it.each([
    ['a day too many', { ...range, endDate: '2026-01-03' }, 'Choose an analytics range of at most 367 days.'],
    ['an end before its start', { ...range, endDate: '2024-12-31' }, 'Choose an analytics range of at most 367 days.'],
    ['a zone that is none', { ...range, timeZone: 'Mars/Olympus' }, 'Invalid analytics time zone.'],
    ['a day that is none', { ...range, endDate: '2025-02-30' }, 'Invalid analytics request.'],
  ])('is not made for %s', (_name, value, sentence) => expect(() => parseAnalyticsRange(value)).toThrow(sentence));

  it('covers whole days of this computer', () => {
    // The longest range that passes: a step of 366 days, which covers 367 dates.
    expect(parseAnalyticsRange({ ...range, endDate: '2026-01-02' }).endDate).toBe('2026-01-02');
    // Tokyo is nine hours ahead, so 23:30 UTC is already 08:30 on the next day there.
    expect(analyticsDate(new Date('2026-03-31T23:30:00Z'), 'Asia/Tokyo')).toBe('2026-04-01');
    // Months count from zero, so this is 31 March; 30 days with today included begin 29 days
    // earlier, on 2 March.
    const month = analyticsRange('a', 30, new Date(2026, 2, 31, 12));
    expect([month.startDate, month.endDate]).toEqual(['2026-03-02', '2026-03-31']);
  });

  it('becomes a snapshot that tells little', () => {
    const days = Array.from({ length: 400 }, (_, place) => new Date(Date.UTC(2025, 0, 1 + place)).toISOString().slice(0, 10));
    const report = decodeHostAnalytics({
      ...range,
      collectionStartedAt: '2025-01-01',
      updatedAt: null,
      totals: totals(100, { estimatedCostUsd: 3 }),
      daily: [...days.map((date) => ({ ...totals(1), date })), { ...totals(0), date: '2020-01-01' }, { date: 'never' }],
      models: [
        { ...totals(20), provider: 'codex', model: 'm', share: 0.2 },
        { ...totals(20), provider: 'claude', model: 'n', share: 0.2 },
      ],
      agents: ['agent-1', 'gone'].map((agentId) => ({ ...totals(50), agentId, share: 0.5 })),
      providerDaily: [],
    });
    // The emoji takes two code units, so the name has 61. The expected 59 letters show that the
    // pair is dropped whole, not split.
    const snapshot = buildStatsSnapshot(report, [{ id: 'agent-1', name: `${'A'.repeat(59)}😀`, avatarSeed: 'agent-1' }]);
    // The undated row falls out in decoding; of the 401 others the latest 367 stay.
    expect(snapshot.days).toHaveLength(367);
    expect(snapshot.days.at(-1)).toEqual({ d: days.at(-1), t: 1, m: 0 });
    expect(snapshot.providers).toEqual([
      { provider: 'codex', share: 0.2 },
      { provider: 'claude', share: 0.2 },
    ]);
    expect(snapshot.teammates).toEqual([{ name: 'A'.repeat(59), tokens: 50, avatarSeed: hideSeed('agent-1') }]);
    expect(JSON.stringify(snapshot)).not.toContain('agent-1');
    expect(decodeStatsSnapshot(snapshot)).toEqual(snapshot);
    const { cost: _cost, ...free } = snapshot;
    // Nine providers at 1.5 come back as five at 1, and the missing cost as null.
    const generous = { ...free, providers: Array.from({ length: 9 }, () => ({ provider: 'p', share: 1.5 })) };
    expect(decodeStatsSnapshot(generous)).toMatchObject({ cost: null, providers: Array(5).fill({ provider: 'p', share: 1 }) });
    expect(() => decodeStatsSnapshot({ ...snapshot, v: 2 })).toThrow('Invalid v.');
    expect(() => decodeStatsSnapshot({ ...snapshot, days: [...snapshot.days, snapshot.days[0]] })).toThrow('Invalid days.');
    expect(hideSeed('abc')).toBe('s7a91f9f91ac18c8d8e8ff0af160');
  });
});

it('measures a machine by what people can use of it', () => {
  const reading = decodeMachineMetrics({
    diskUsedBytes: 30,
    diskFreeBytes: 70,
    diskTotalBytes: 1000,
    memoryAvailableBytes: 20,
    memoryTotalBytes: 16,
    cpuPercent: null,
    cpuMillicores: 4000,
    checkedAt: '',
  });
  // Disk is 30 of 30 + 70, not of the stated 1000. More memory available than the total gives 0,
  // not a negative share.
  expect((['disk', 'memory', 'cpu'] as const).map((metric) => machineMetricRatio(reading, metric))).toEqual([0.3, 0, null]);
  expect(machineMetricRatio({ ...reading, diskUsedBytes: 0, diskFreeBytes: 0 }, 'disk')).toBeNull();
  // Another type of event yields null; an alert with an empty id throws.
  expect(machineAlertEvent({ type: 'status' })).toBeNull();
  expect(() => machineAlertEvent({ type: 'machine-alert', alertId: '' })).toThrow('Invalid machine alert event.');
  expect(() => parseGetStorageUsageInput({ scope: 'agent' })).toThrow('Invalid storage request.');
});
