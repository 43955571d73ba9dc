/** What every client answers about the account in use and its limits, as Codex writes it. */
import { isProviderId } from '@tevu/contracts/agents';
import { type Decoder, decodeRecord, requiredString } from '@tevu/contracts/decoder-kit';
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import type { AccountReadResult, ProviderRateLimits, RateLimit, RateLimitGroup, RateLimitWindow } from './contract.ts';

/** The named fields that hold such a value; programs write null for what they don't know. */
const present = <Key extends string, T>(
  record: DynamicRecord,
  is: (value: unknown) => value is T,
  keys: readonly Key[],
): Partial<Record<Key, T>> => {
  // Collects only the keys whose value passes the check. A field of the wrong type is dropped just
  // like a missing one: `{ limitId: 'a', limitName: null }` gives `{ limitId: 'a' }`.
  const found: Partial<Record<Key, T>> = {};
  for (const key of keys) {
    const value = record[key];
    if (is(value)) found[key] = value;
  }
  return found;
};

/** Absent and null stay as they are. */
const maybe =
  <T>(decode: Decoder<T>) =>
  (value: unknown): T | null | undefined =>
    value === undefined || value === null ? value : decode(value);

/**
 * A missing account and a null one both become null. `requiresOpenaiAuth` is true for the literal
 * `true` alone, so a missing field or the text "true" gives false.
 */
export const decodeAccountReadResult: Decoder<AccountReadResult> = (value) => {
  const result = decodeRecord(value, 'account response');
  const account = maybe((part) => {
    const record = decodeRecord(part, 'account');
    // The type goes through `requiredString`, whereas the other two fields are merely left out
    // when they hold no text.
    return { type: requiredString(record, 'type'), ...present(record, isString, ['email', 'planType']) };
  })(result.account);
  return { account: account ?? null, requiresOpenaiAuth: result.requiresOpenaiAuth === true };
};

/**
 * A window that is null stays null, and one without a single number becomes an empty object, so
 * readers must expect each number to be absent.
 */
const decodeWindow = maybe(
  (value): RateLimitWindow =>
    present(decodeRecord(value, 'rate limit window'), isNumber, ['usedPercent', 'windowDurationMins', 'resetsAt']),
);

const windows = (record: DynamicRecord): Pick<RateLimit, 'primary' | 'secondary'> => {
  const primary = decodeWindow(record.primary);
  const secondary = decodeWindow(record.secondary);
  // Spreading `false` adds nothing, so an absent window leaves no key, while null is kept as a
  // value of its own.
  return { ...(primary !== undefined && { primary }), ...(secondary !== undefined && { secondary }) };
};

const decodeLimit = (value: unknown): RateLimit => {
  const record = decodeRecord(value, 'rate limit');
  return { ...present(record, isString, ['limitId', 'limitName', 'normalModelSlug']), ...windows(record) };
};

/**
 * Stricter than the single limits: a value that is no list, or one model that is not text, rejects
 * the whole answer. An empty list of models passes.
 */
const decodeGroups = (value: unknown): RateLimitGroup[] => {
  if (!Array.isArray(value)) throw new Error('Invalid rate limit groups.');
  return value.map((entry) => {
    const record = decodeRecord(entry, 'rate limit group');
    const { models } = record;
    if (!Array.isArray(models) || !models.every(isString)) throw new Error('Invalid rate limit group models.');
    // The nulls come first so that both windows are present in a group. With only `primary` given,
    // that window replaces its null and `secondary` stays null.
    return { name: requiredString(record, 'name'), models, primary: null, secondary: null, ...windows(record) };
  });
};

const decodeLimitsById = (value: unknown): Record<string, RateLimit> => {
  const entries = Object.entries(decodeRecord(value, 'rate limits by ID'));
  // An entry that is no record is left out instead of failing the rest: `{ a: {}, b: null }` gives
  // `{ a: {} }`.
  return Object.fromEntries(entries.flatMap(([id, limit]) => (isDynamicRecord(limit) ? [[id, decodeLimit(limit)]] : [])));
};

const decodeSharedQuota = (value: unknown) => {
  if (!isProviderId(value)) throw new Error('Invalid rate limit shared quota provider.');
  return value;
};

/**
 * Absent fields leave no key. Null is kept for the two limit fields, but is refused for `groups`,
 * which must be a list once it is there. `rateLimitResetCredits` is passed on without decoding.
 */
export const decodeAccountRateLimitsReadResult: Decoder<ProviderRateLimits> = (value) => {
  const result = decodeRecord(value, 'rate limits response');
  const rateLimits = maybe(decodeLimit)(result.rateLimits);
  const rateLimitsByLimitId = maybe(decodeLimitsById)(result.rateLimitsByLimitId);
  const { groups, sharedQuotaWith, rateLimitResetCredits } = result;
  return {
    ...(rateLimits !== undefined && { rateLimits }),
    ...(rateLimitsByLimitId !== undefined && { rateLimitsByLimitId }),
    ...(groups !== undefined && { groups: decodeGroups(groups) }),
    ...(sharedQuotaWith !== undefined && { sharedQuotaWith: decodeSharedQuota(sharedQuotaWith) }),
    ...(rateLimitResetCredits !== undefined && { rateLimitResetCredits }),
  };
};

/** The parameters of the notification `account/rateLimits/updated`. */
export const decodeAccountRateLimitsUpdated: Decoder<RateLimit> = (value) =>
  decodeLimit(decodeRecord(value, 'rate limits update').rateLimits);
