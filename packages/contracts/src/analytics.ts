/** What the agents of a host used over a range of days: tokens, estimated cost, messages and turns. */
import { isCalendarDate } from './calendar-date.ts';
import {
  count,
  type Decoder,
  decoder,
  filled,
  finite,
  listing,
  nullable,
  optional,
  REFUSED,
  type Rule,
  record,
  type TypeOf,
  text,
  time,
  when,
  where,
} from './decoder-kit.ts';

/** A request that cannot be answered; its sentence may be shown. */
export class AnalyticsInputError extends Error {
  override readonly name = 'AnalyticsInputError';
}

const DAY_MS = 86_400_000;
const LONGEST_STEP_MS = 366 * DAY_MS;
const date = when(isCalendarDate);

const range = record({ startDate: date, endDate: date, timeZone: text(100) });
export interface AnalyticsRange extends TypeOf<typeof range> {}

const isTimeZone = (timeZone: string): boolean => {
  try {
    new Intl.DateTimeFormat('en', { timeZone });
    return true;
  } catch {
    return false;
  }
};

export const parseAnalyticsRange: Decoder<AnalyticsRange> = (value) => {
  const read = range.read(value);
  if (read === REFUSED) throw new AnalyticsInputError('Invalid analytics request.');
  const step = Date.parse(read.endDate) - Date.parse(read.startDate);
  if (step < 0 || step > LONGEST_STEP_MS) {
    throw new AnalyticsInputError('Choose an analytics range of at most 367 days.');
  }
  if (!isTimeZone(read.timeZone)) throw new AnalyticsInputError('Invalid analytics time zone.');
  return read;
};

/** The calendar date of an instant in a time zone. */
export const analyticsDate = (instant: Date, timeZone: string): string => {
  const parts = new Intl.DateTimeFormat('en-u-ca-gregory-nu-latn', {
    timeZone,
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
  });
  const found = Object.fromEntries(parts.formatToParts(instant).map(({ type, value }) => [type, value]));
  return `${found.year?.padStart(4, '0')}-${found.month}-${found.day}`;
};

/** The last days up to today, as this computer counts them. */
export const analyticsRange = (agentId: string, days = 30, now: Date = new Date()): AnalyticsRange & { agentId: string } => {
  const { timeZone } = new Intl.DateTimeFormat().resolvedOptions();
  const endDate = analyticsDate(now, timeZone);
  // Noon keeps the step clear of every change of the clock.
  const start = new Date(Date.parse(`${endDate}T12:00:00Z`) - (days - 1) * DAY_MS);
  return { agentId, startDate: start.toISOString().slice(0, 10), endDate, timeZone };
};

const amount = where(finite, (value) => value >= 0);
const tokens = nullable(count);
const totalsFields = {
  /** A count that some record lacked is null: a part never reads as the whole. */
  uncachedInput: tokens,
  cachedInput: tokens,
  cacheCreation: tokens,
  output: tokens,
  /** All tokens that were counted, of every kind. */
  processedTokens: amount,
  /** In US dollars; null when some record has no price. */
  estimatedCostUsd: nullable(amount),
  sessions: amount,
  userMessages: amount,
  assistantMessages: amount,
  turns: amount,
  missingUsageTurns: amount,
  unpricedRecords: amount,
  incompleteRecords: amount,
};
const totals = record(totalsFields);
export interface AnalyticsTotals extends TypeOf<typeof totals> {}
export const analyticsTotals: Rule<AnalyticsTotals> = totals;
/** The tokens by which reports rank and share. */
export const analyticsTokens = (row: Pick<AnalyticsTotals, 'processedTokens'>): number => row.processedTokens;

const provider = text(100);
const share = where(finite, (value) => value <= 1);
const day = record({ ...totalsFields, date });
export interface AnalyticsDay extends TypeOf<typeof day> {}
const model = record({ ...totalsFields, provider, model: text(256), share });
export interface AnalyticsModel extends TypeOf<typeof model> {}
const reportFields = {
  /** When this host began to record usage. */
  collectionStartedAt: time,
  updatedAt: nullable(time),
  totals: analyticsTotals,
  daily: listing<AnalyticsDay>(day, 'day of analytics'),
  models: listing<AnalyticsModel>(model, 'model of analytics'),
};
const report = record(reportFields);
export interface AnalyticsReport extends AnalyticsRange, TypeOf<typeof report> {}
const readReport = decoder(report, 'Invalid agent analytics.');
export const decodeAnalyticsReport: Decoder<AnalyticsReport> = (value) => ({
  ...parseAnalyticsRange(value),
  ...readReport(value),
});

const agent = record({ ...totalsFields, agentId: filled(256), share });
export interface AnalyticsAgent extends TypeOf<typeof agent> {}
export const decodeAnalyticsAgents: Decoder<AnalyticsAgent[]> = decoder(
  listing<AnalyticsAgent>(agent, 'agent of analytics'),
  'Invalid agent analytics rows.',
);
const providerDay = record({
  date,
  provider,
  processedTokens: amount,
  cachedInput: optional(tokens),
  estimatedCostUsd: nullable(amount),
});
export interface AnalyticsProviderDay extends TypeOf<typeof providerDay> {}
export const decodeAnalyticsProviderDays: Decoder<AnalyticsProviderDay[]> = decoder(
  listing<AnalyticsProviderDay>(providerDay, 'provider day of analytics'),
  'Invalid provider analytics rows.',
);

const filter = record({ agentId: optional(filled(256)) });
/** The range, and the one agent to which a report may be narrowed. */
export interface HostAnalyticsInput extends AnalyticsRange, TypeOf<typeof filter> {}
export const parseHostAnalyticsInput: Decoder<HostAnalyticsInput> = (value) => {
  const input = parseAnalyticsRange(value);
  const read = filter.read(value);
  if (read === REFUSED) throw new AnalyticsInputError('Invalid analytics agent filter.');
  return { ...input, ...read };
};

export interface HostAnalytics extends AnalyticsReport, HostAnalyticsInput {
  agents: AnalyticsAgent[];
  providerDaily: AnalyticsProviderDay[];
}
export const decodeHostAnalytics: Decoder<HostAnalytics> = (value) => ({
  ...parseHostAnalyticsInput(value),
  ...readReport(value),
  ...hostRows(value),
});
const hostRows: Decoder<Pick<HostAnalytics, 'agents' | 'providerDaily'>> = decoder(
  record({
    agents: listing<AnalyticsAgent>(agent, 'agent of analytics'),
    providerDaily: listing<AnalyticsProviderDay>(providerDay, 'provider day of analytics'),
  }),
  'Invalid host analytics.',
);
