/** How much of a plan Claude says is used: when asked, and by itself while it works. */
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import type { ProviderRateLimits, RateLimitWindow } from '../contract.ts';

const FIVE_HOURS = 300;
const WEEK = 10_080;
const NONE: ProviderRateLimits = { rateLimits: null, rateLimitsByLimitId: null };
export const GENERAL_WEEK = 'seven_day';

const seconds = (value: unknown): number | null => {
  if (isNumber(value)) return value > 100_000_000_000 ? value / 1000 : value;
  const time = isString(value) ? Date.parse(value) : Number.NaN;
  return Number.isNaN(time) ? null : time / 1000;
};

/** Some plans have a week of its own for a family of models; the one that binds the model counts. */
export const weeklyLimitKey = (limits: DynamicRecord, model: string | null): string => {
  const family = /claude-([a-z]+)/.exec(model ?? '')?.[1];
  const own = `${GENERAL_WEEK}_${family}`;
  return family !== undefined && isDynamicRecord(limits[own]) ? own : GENERAL_WEEK;
};

/** Past the cap it is more than 100. */
export const claudeUsageWindow = (window: unknown, windowDurationMins: number): RateLimitWindow | null => {
  if (!isDynamicRecord(window)) return null;
  const usedPercent = isNumber(window.utilization) ? window.utilization : window.percent;
  if (!isNumber(usedPercent)) return null;
  const resetsAt = seconds(window.resets_at ?? window.resetsAt);
  return { usedPercent, windowDurationMins, ...(resetsAt !== null && { resetsAt }) };
};

export const claudeRateLimits = (answer: unknown, model: string | null): ProviderRateLimits => {
  if (!isDynamicRecord(answer) || answer.rate_limits_available !== true || !isDynamicRecord(answer.rate_limits)) return NONE;
  const limits = answer.rate_limits;
  const primary = claudeUsageWindow(limits.five_hour, FIVE_HOURS);
  const secondary = claudeUsageWindow(limits[weeklyLimitKey(limits, model)], WEEK);
  if (primary === null && secondary === null) return NONE;
  return { rateLimits: { limitId: 'claude', primary, secondary }, rateLimitsByLimitId: null };
};

/** Here the use is a part of one. */
export const claudePushedWindow = (window: unknown, windowDurationMins: number): RateLimitWindow | null => {
  if (!isDynamicRecord(window) || !isNumber(window.utilization) || window.utilization < 0) return null;
  const resetsAt = seconds(window.resetsAt);
  return { usedPercent: window.utilization * 100, windowDurationMins, ...(resetsAt !== null && { resetsAt }) };
};

export interface PushedWindows {
  readonly primary?: RateLimitWindow;
  readonly secondary?: RateLimitWindow;
}
/** A window that is left out keeps its last value. */
export const claudePushedWindows = (payload: unknown, weeklyKey: string): PushedWindows | null => {
  if (!isDynamicRecord(payload)) return null;
  const { rateLimitType: only, unifiedWindows } = payload;
  const windows = isDynamicRecord(unifiedWindows) ? unifiedWindows : isString(only) ? { [only]: payload } : {};
  const primary = claudePushedWindow(windows.five_hour, FIVE_HOURS);
  const secondary = claudePushedWindow(windows[weeklyKey], WEEK);
  return primary || secondary ? { ...(primary && { primary }), ...(secondary && { secondary }) } : null;
};
