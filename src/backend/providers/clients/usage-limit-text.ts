/** Recognises in a provider's own words that something is used up. A short throttle of requests is no such limit. */
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

const WINDOW = '(?:usage|session|hourly|daily|weekly|monthly|plan|opus|sonnet|(?:5|five)[- ]hour)';
const PLAN_LIMIT = new RegExp(`\\b(?:(?:hit|reached) your (?:${WINDOW} )*limit|${WINDOW} limit (?:has been )?reached)\\b`, 'iu');
/** A window of a subscription is spent: it opens again by itself. */
export const isPlanLimitDiagnostic = (text: string): boolean => PLAN_LIMIT.test(text);

const WHAT = '(?:quota|credits?|credit balance|usage balance|usage limits?)';
const SPENT = 'exhausted|depleted|exceeded|insufficient|reached';
const USAGE_LIMITS = [
  /\binsufficient[_ -]?(?:quota|credits?)\b/iu,
  new RegExp(`\\b${WHAT}\\b.{0,80}\\b(?:${SPENT}|too low)\\b`, 'iu'),
  new RegExp(`\\b(?:${SPENT})\\b.{0,80}\\b${WHAT}\\b`, 'iu'),
  /\bbilling hard limit (?:has been )?reached\b/iu,
];
/** The paid usage of an account is exhausted. */
export const isUsageLimitDiagnostic = (text: string): boolean =>
  USAGE_LIMITS.some((pattern) => pattern.test(text)) || isPlanLimitDiagnostic(text);

const FREE_LIMIT = 'provider.free-limit';
/** OpenCode's free models are used up for now: told by a line of the program, or by the data of a failure. */
export const isOpenCodeFreeLimit = (notice: unknown): boolean => {
  if (isString(notice)) return notice.includes(FREE_LIMIT) || /\bfree usage (?:limit )?(?:exceeded|reached)\b/iu.test(notice);
  return isDynamicRecord(notice) && (notice.errorName === FREE_LIMIT || isOpenCodeFreeLimit(notice.data));
};
