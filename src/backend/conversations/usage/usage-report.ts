import type { AnalyticsTotals, HostAnalytics, HostAnalyticsInput } from '@tevu/contracts/analytics';
import type { Connection, DatabaseRow } from '../../database/connection.ts';
import { optionalNumberColumn, optionalStringColumn, requiredNumberColumn, requiredStringColumn } from '../../database/rows.ts';
import { addTokens, NO_TOKENS } from './token-counts.ts';

interface Day {
  readonly date: string;
  readonly start: string;
  readonly end: string;
}

/** Days have 23 to 25 hours, as the clocks of the time zone say. */
const daysOf = ({ startDate, endDate, timeZone }: HostAnalyticsInput): Day[] => {
  const startOf = (date: Temporal.PlainDate) => new Date(date.toZonedDateTime(timeZone).epochMilliseconds).toISOString();
  const days: Day[] = [];
  const last = Temporal.PlainDate.from(endDate);
  for (let date = Temporal.PlainDate.from(startDate); Temporal.PlainDate.compare(date, last) <= 0; date = date.add({ days: 1 })) {
    days.push({ date: date.toString(), start: startOf(date), end: startOf(date.add({ days: 1 })) });
  }
  return days;
};

const DAYS = `WITH day (date, start, end) AS
  (SELECT value ->> 'date', value ->> 'start', value ->> 'end' FROM json_each(:days))`;
const IN_RANGE = `JOIN day ON row.occurred_at >= day.start AND row.occurred_at < day.end
  WHERE row.occurred_at >= :start AND row.occurred_at < :end AND (:agentId IS NULL OR row.agent_id = :agentId)`;

const whole = (key: string): string =>
  `iif(count(tokens_json ->> '$.${key}') = count(*), sum(tokens_json ->> '$.${key}'), NULL) AS ${key}`;
const RECORDS = `${DAYS}
  SELECT day.date, agent_id, provider, model, count(*) AS records, max(occurred_at) AS newest,
    ${whole('uncachedInput')}, ${whole('cachedInput')}, ${whole('cacheCreation')}, ${whole('output')},
    total(tokens_json ->> '$.uncachedInput') + total(tokens_json ->> '$.cachedInput')
      + total(tokens_json ->> '$.cacheCreation') + total(tokens_json ->> '$.output') AS processed,
    iif(count(estimated_cost_usd) = count(*), sum(estimated_cost_usd), NULL) AS cost,
    count(*) - count(estimated_cost_usd) AS unpriced,
    count(*) - count((tokens_json ->> '$.uncachedInput') + (tokens_json ->> '$.cachedInput')
      + (tokens_json ->> '$.cacheCreation') + (tokens_json ->> '$.output')) AS incomplete
  FROM agent_usage_records AS row ${IN_RANGE} GROUP BY day.date, agent_id, provider, model`;

const ACTIVITY = `${DAYS}
  SELECT day.date, agent_id, provider, model, session_id, count(*) FILTER (WHERE kind = 'user') AS asked,
    count(*) FILTER (WHERE kind = 'assistant') AS answered, count(*) FILTER (WHERE kind = 'turn') AS turns, max(occurred_at) AS newest,
    count(*) FILTER (WHERE kind = 'turn' AND (agent_id, turn_id) NOT IN
      (SELECT agent_id, turn_id FROM agent_usage_records WHERE occurred_at >= :start)) AS missing
  FROM agent_usage_activity AS row ${IN_RANGE} GROUP BY day.date, agent_id, provider, model, session_id`;

/** Adds up rows of both queries. */
class Totals {
  readonly #sessions = new Set<string>();
  #totals: AnalyticsTotals = {
    ...NO_TOKENS,
    processedTokens: 0,
    estimatedCostUsd: 0,
    sessions: 0,
    userMessages: 0,
    assistantMessages: 0,
    turns: 0,
    missingUsageTurns: 0,
    unpricedRecords: 0,
    incompleteRecords: 0,
  };

  get totals(): AnalyticsTotals {
    return { ...this.#totals, sessions: this.#sessions.size };
  }

  addRecords(row: DatabaseRow): void {
    const totals = this.#totals;
    const cost = optionalNumberColumn(row, 'cost');
    const tokens = {
      uncachedInput: optionalNumberColumn(row, 'uncachedInput'),
      cachedInput: optionalNumberColumn(row, 'cachedInput'),
      cacheCreation: optionalNumberColumn(row, 'cacheCreation'),
      output: optionalNumberColumn(row, 'output'),
    };
    this.#totals = {
      ...totals,
      ...addTokens(totals, tokens),
      processedTokens: totals.processedTokens + requiredNumberColumn(row, 'processed'),
      estimatedCostUsd: totals.estimatedCostUsd === null || cost === null ? null : totals.estimatedCostUsd + cost,
      unpricedRecords: totals.unpricedRecords + requiredNumberColumn(row, 'unpriced'),
      incompleteRecords: totals.incompleteRecords + requiredNumberColumn(row, 'incomplete'),
    };
  }

  addActivity(row: DatabaseRow): void {
    const totals = this.#totals;
    const sessionId = requiredStringColumn(row, 'session_id');
    if (sessionId !== '') this.#sessions.add(sessionId);
    this.#totals = {
      ...totals,
      userMessages: totals.userMessages + requiredNumberColumn(row, 'asked'),
      assistantMessages: totals.assistantMessages + requiredNumberColumn(row, 'answered'),
      turns: totals.turns + requiredNumberColumn(row, 'turns'),
      missingUsageTurns: totals.missingUsageTurns + requiredNumberColumn(row, 'missing'),
    };
  }
}

/** What the agents of this computer used over a range of days: in all, by day, model and agent. */
export const usageReport = (connection: Connection, request: HostAnalyticsInput, collectionStartedAt: string): HostAnalytics => {
  const days = daysOf(request);
  const values = {
    days: JSON.stringify(days),
    start: days.at(0)?.start ?? '',
    end: days.at(-1)?.end ?? '',
    agentId: request.agentId ?? null,
  };
  const records = connection.rows(RECORDS, values);
  const activity = connection.rows(ACTIVITY, values);

  const totalsBy = (...columns: readonly string[]): Map<string, Totals> => {
    const groups = new Map<string, Totals>();
    const groupOf = (row: DatabaseRow): Totals => {
      const key = JSON.stringify(columns.map((column) => row[column]));
      const group = groups.get(key) ?? new Totals();
      groups.set(key, group);
      return group;
    };
    for (const row of records) groupOf(row).addRecords(row);
    for (const row of activity) groupOf(row).addActivity(row);
    return groups;
  };
  const rowsBy = (...columns: readonly string[]) =>
    Array.from(totalsBy(...columns), ([key, group]) => ({ key: JSON.parse(key) as string[], totals: group.totals })).sort(
      (one, other) => other.totals.processedTokens - one.totals.processedTokens,
    );

  const totals = totalsBy().get('[]')?.totals ?? new Totals().totals;
  const shareOf = (part: AnalyticsTotals): number =>
    totals.processedTokens === 0 ? 0 : Math.min(1, part.processedTokens / totals.processedTokens);
  const byDay = totalsBy('date');
  const newest = [...records, ...activity].map((row) => optionalStringColumn(row, 'newest') ?? '').sort();
  return {
    ...request,
    collectionStartedAt,
    updatedAt: newest.at(-1) ?? null,
    totals,
    daily: days.map(({ date }) => ({ ...(byDay.get(JSON.stringify([date])) ?? new Totals()).totals, date })),
    models: rowsBy('provider', 'model').map(({ key: [provider = '', model = ''], totals: part }) => ({
      ...part,
      provider,
      model,
      share: shareOf(part),
    })),
    agents: rowsBy('agent_id').map(({ key: [agentId = ''], totals: part }) => ({ ...part, agentId, share: shareOf(part) })),
    providerDaily: rowsBy('date', 'provider').map(({ key: [date = '', provider = ''], totals: part }) => ({
      date,
      provider,
      processedTokens: part.processedTokens,
      cachedInput: part.cachedInput,
      estimatedCostUsd: part.estimatedCostUsd,
    })),
  };
};
