/** A year of activity that a person shares with friends. It holds shares and names, and no ids, texts or files. */
import { type AnalyticsTotals, analyticsTokens, type HostAnalytics } from './analytics.ts';
import { isCalendarDate } from './calendar-date.ts';
import { cutText } from './clip-text.ts';
import {
  cutList,
  type Decoder,
  fieldDecoder,
  finite,
  list,
  literal,
  nullable,
  prepared,
  type Rule,
  record,
  type TypeOf,
  text,
  when,
  where,
} from './decoder-kit.ts';
import { isDynamicRecord } from './runtime-values.ts';

/** The days of one full range, and how many of each ranking travel. */
export const STATS_LIMITS = { days: 367, providers: 5, models: 5, teammates: 5, provider: 60, model: 120, name: 60 } as const;

/**
 * The cap runs before the check, so a share that rounding pushed to 1.0000001 is read as 1 and not
 * refused. Values that are not numbers pass through unchanged for the rule to judge.
 */
const share: Rule<number> = prepared(
  where(finite, (value) => value <= 1),
  (value) => (typeof value === 'number' ? Math.min(value, 1) : value),
);
const provider = record({ provider: text(STATS_LIMITS.provider), share });
const model = record({ provider: text(STATS_LIMITS.provider), model: text(STATS_LIMITS.model), share });
const teammate = record({ name: text(STATS_LIMITS.name), tokens: finite, avatarSeed: text(120) });
/** Date, tokens and messages of a day with activity. */
const day = record({ d: when(isCalendarDate), t: finite, m: finite });
const snapshot = record({
  v: literal(1),
  endDate: when(isCalendarDate),
  timeZone: text(100),
  days: list(day, STATS_LIMITS.days),
  /** In US dollars, for the whole window only. */
  cost: nullable(finite),
  providers: cutList(list(provider), STATS_LIMITS.providers),
  models: cutList(list(model), STATS_LIMITS.models),
  teammates: cutList(list(teammate), STATS_LIMITS.teammates),
});
export interface StatsSnapshot extends TypeOf<typeof snapshot> {}
const readSnapshot = fieldDecoder<StatsSnapshot>(snapshot, 'Invalid stats.');
/**
 * A snapshot without a cost is read as one whose cost is null, so the missing key alone does not
 * fail it.
 */
export const decodeStatsSnapshot: Decoder<StatsSnapshot> = (value) =>
  readSnapshot(isDynamicRecord(value) ? { ...value, cost: value.cost ?? null } : value);

/**
 * Mixes every UTF-16 unit of the seed into two 32-bit halves; the key changes both starting
 * values, so hideSeed gets two different results from one seed. Changing any constant or step
 * gives every seed another face.
 */
const hash = (seed: string, key: number): string => {
  let high = 0xdeadbeef ^ key;
  let low = 0x41c6ce57 ^ key;
  for (let place = 0; place < seed.length; place += 1) {
    const unit = seed.charCodeAt(place);
    high = Math.imul(high ^ unit, 2_654_435_761);
    low = Math.imul(low ^ unit, 1_597_334_677);
  }
  high = Math.imul(high ^ (high >>> 16), 2_246_822_507) ^ Math.imul(low ^ (low >>> 13), 3_266_489_909);
  // Uses the high half as the line above has just left it, so the two lines cannot trade places.
  low = Math.imul(low ^ (low >>> 16), 2_246_822_507) ^ Math.imul(high ^ (high >>> 13), 3_266_489_909);
  // The shift makes each half unsigned, and the padding keeps leading zeros, so the result always
  // has 16 hex digits.
  return [low, high].map((half) => (half >>> 0).toString(16).padStart(8, '0')).join('');
};
/** The same face for the same seed, without telling the seed, which is often an agent's id. */
export const hideSeed = (seed: string): string => `s${hash(seed, 0)}${hash(seed, 1)}`.slice(0, 28);

/**
 * Sorts in place, so pass only arrays built here, never rows of the report.
 */
const byTokens = <T extends { tokens: number }>(rows: T[]): T[] => rows.sort((one, other) => other.tokens - one.tokens);

export const buildStatsSnapshot = (
  report: HostAnalytics,
  agents: readonly { id: string; name: string; avatarSeed: string }[],
): StatsSnapshot => {
  const total = analyticsTokens(report.totals);
  // With a total of 1000, 250 tokens give 0.25. A total of zero gives 0 where the division would
  // give NaN.
  const shareOf = (tokens: number): number => (total > 0 ? Math.min(1, Math.max(0, tokens / total)) : 0);
  const messages = (row: AnalyticsTotals): number => row.userMessages + row.assistantMessages;
  const models = report.models.map((row) => ({ ...row, tokens: analyticsTokens(row) }));
  // Sums over all models before any list is cut, so a provider counts in full even if none of its
  // models reaches the top five.
  const providers = [...Map.groupBy(models, (row) => row.provider)].map(([name, rows]) => ({
    name,
    tokens: rows.reduce((sum, row) => sum + row.tokens, 0),
  }));
  const agentsById = new Map(agents.map((agent) => [agent.id, agent]));
  // Rows whose agent is not in the list, or that used no tokens, yield an empty array and vanish.
  const teammates = report.agents.flatMap((row) => {
    const agent = agentsById.get(row.agentId);
    const tokens = analyticsTokens(row);
    return agent && tokens > 0
      ? [{ name: cutText(agent.name, STATS_LIMITS.name), tokens, avatarSeed: hideSeed(agent.avatarSeed) }]
      : [];
  });
  // Each list is sorted before it is cut: days ascending, so the negative slice keeps the latest,
  // and rankings descending. Shares are measured against the report's total, so those of a cut
  // list may add up to less than 1. An unknown cost stays null and does not become zero.
  return {
    v: 1,
    endDate: report.endDate,
    timeZone: report.timeZone,
    days: report.daily
      .map((row) => ({ d: row.date, t: analyticsTokens(row), m: messages(row) }))
      .filter(({ t, m }) => t > 0 || m > 0)
      .sort((one, other) => (one.d < other.d ? -1 : 1))
      .slice(-STATS_LIMITS.days),
    cost: report.totals.estimatedCostUsd === null ? null : Math.max(0, report.totals.estimatedCostUsd),
    providers: byTokens(providers)
      .slice(0, STATS_LIMITS.providers)
      .map(({ name, tokens }) => ({ provider: cutText(name, STATS_LIMITS.provider), share: shareOf(tokens) })),
    models: byTokens(models)
      .slice(0, STATS_LIMITS.models)
      .map((row) => ({
        provider: cutText(row.provider, STATS_LIMITS.provider),
        model: cutText(row.model, STATS_LIMITS.model),
        share: shareOf(row.tokens),
      })),
    teammates: byTokens(teammates).slice(0, STATS_LIMITS.teammates),
  };
};
