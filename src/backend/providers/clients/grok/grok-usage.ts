/** How much of the credits of a period Grok says are used. Its service leaves out fields whose value is zero. */
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import type { ProviderRateLimits } from '../contract.ts';

const MINUTE_MS = 60_000;
const WEEK_MINUTES = 10_080;
const NO_LIMITS: ProviderRateLimits = { rateLimits: null, rateLimitsByLimitId: null };

/** An empty record is zero; null cannot be read. */
const centsOf = (value: unknown): number | null | undefined => {
  if (value === undefined || value === null) return undefined;
  const amount = isDynamicRecord(value)
    ? (value.val ?? value.value ?? value.cents ?? (Object.keys(value).length === 0 ? 0 : null))
    : value;
  const cents = isString(amount) && amount.trim() !== '' ? Number(amount) : amount;
  return isNumber(cents) && Number.isFinite(cents) ? cents : null;
};
const clamped = (percent: number): number => Math.min(100, Math.max(0, percent));

export const grokCreditUsagePercent = ({ creditUsagePercent, monthlyLimit, used }: DynamicRecord): number | null => {
  if (creditUsagePercent !== undefined) {
    return isNumber(creditUsagePercent) && Number.isFinite(creditUsagePercent) ? clamped(creditUsagePercent) : null;
  }
  const limit = centsOf(monthlyLimit);
  if (limit === undefined || limit === 0) return 0;
  const spent = centsOf(used);
  return limit === null || limit < 0 || spent === null ? null : clamped(((spent ?? 0) / limit) * 100);
};

const timeOf = (value: unknown): number | null => {
  const time = isString(value) ? Date.parse(value) : Number.NaN;
  return Number.isNaN(time) ? null : time;
};

export const grokRateLimits = (billing: unknown): ProviderRateLimits => {
  const config = isDynamicRecord(billing) && isDynamicRecord(billing.config) ? billing.config : {};
  const period = config.currentPeriod;
  const usedPercent = grokCreditUsagePercent(config);
  if (!isDynamicRecord(period) || usedPercent === null) return NO_LIMITS;
  const [start, end] = [timeOf(period.start), timeOf(period.end)];
  const isWeekly = /weekly/i.test(String(period.type ?? period.periodType ?? ''));
  const minutes = start !== null && end !== null ? (end - start) / MINUTE_MS : isWeekly ? WEEK_MINUTES : null;
  const secondary = {
    usedPercent,
    ...(minutes !== null && { windowDurationMins: minutes }),
    ...(end !== null && { resetsAt: end / 1000 }),
  };
  return { rateLimits: { limitId: 'grok', primary: null, secondary }, rateLimitsByLimitId: null };
};
