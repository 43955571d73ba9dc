/** The limits of an account, in the one form that pages and backup models read. */
import type { AccountUsage, UsageGroup, UsageLimit, UsageWindow } from '@tevu/contracts/provider-status';
import type { ProviderRateLimits, RateLimit, RateLimitGroup, RateLimitWindow } from '../clients/contract.ts';

/**
 * Picks which of a provider's reported limits apply, to one model or to the whole account, and
 * normalizes their windows. normalizeAccountUsage pairs each limit with its id, lets
 * selectModelRateLimits choose when a model is given, and passes the chosen limits through
 * normalizeUsageWindow, so readers get finite numbers or null.
 */
type Entry = readonly [id: string, limit: RateLimit];

const finiteOrNull = (value: number | undefined): number | null => (Number.isFinite(value) ? (value as number) : null);

export const normalizeUsageWindow = (window: RateLimitWindow | null | undefined): UsageWindow | null => {
  const usedPercent = finiteOrNull(window?.usedPercent);
  // Without a finite percentage the whole window is dropped, while a bad duration or reset time
  // only turns null itself. A percentage of 130 becomes 100, and -5 becomes 0.
  if (!window || usedPercent === null) return null;
  return {
    usedPercent: Math.min(100, Math.max(0, usedPercent)),
    windowDurationMins: finiteOrNull(window.windowDurationMins),
    resetsAt: finiteOrNull(window.resetsAt),
  };
};
const windowsOf = ({ primary, secondary }: Pick<RateLimit, 'primary' | 'secondary'>) => ({
  primary: normalizeUsageWindow(primary),
  secondary: normalizeUsageWindow(secondary),
});

const GROUPS = 16;
const usageGroup = (group: RateLimitGroup): UsageGroup => ({
  name: group.name,
  models: group.models.slice(0, GROUPS),
  ...windowsOf(group),
});

const plain = (text: string | undefined): string | undefined => text?.trim().toLowerCase();
/** The limits that hold for a model; those of the whole account when none names it. */
export const selectModelRateLimits = (entries: readonly Entry[], model: string, fallback: Entry | null): readonly Entry[] => {
  const wanted = plain(model);
  const named = entries.filter(([, limit]) => [limit.limitName, limit.normalModelSlug].some((name) => plain(name) === wanted));
  if (named.length > 0) return named;
  // With neither a match nor a fallback, only entries filed under codex remain, so the result can
  // be empty.
  return fallback ? [fallback] : entries.filter(([id, { limitId }]) => id === 'codex' || limitId === 'codex');
};

export const normalizeAccountUsage = (
  { rateLimits, rateLimitsByLimitId, groups, sharedQuotaWith }: ProviderRateLimits,
  model?: string | null,
): AccountUsage => {
  const entries = Object.entries(rateLimitsByLimitId ?? {});
  const fallback: Entry | null = rateLimits ? [rateLimits.limitId ?? 'codex', rateLimits] : null;
  // When rateLimits is present it stands alone for the account; the limits by id are used only in
  // its absence.
  const whole = fallback ? [fallback] : entries;
  const chosen = model ? selectModelRateLimits(entries, model, fallback) : whole;
  const limits = chosen.map(([id, limit]): UsageLimit => ({ id, ...windowsOf(limit) }));
  const [only] = limits;
  // With no limit or several, groups and sharedQuotaWith are left out of the result.
  if (!only || limits.length > 1) return { limits };
  // Only then is it clear what they belong to.
  const more = {
    ...(groups && { groups: groups.slice(0, GROUPS).map(usageGroup) }),
    ...(sharedQuotaWith && { sharedQuotaWith }),
  };
  return { limits: [{ ...only, ...more }] };
};
