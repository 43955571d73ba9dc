/** Turns what programs report about tokens into the four counts that all usage is kept in. */
import { count } from '@tevu/contracts/decoder-kit';
import { TOKEN_KEYS, type TokenCounts } from '../../conversations/usage/token-counts.ts';
import type { ProviderNotificationParams, TokenCounts as ReportedCounts } from '../../providers/clients/contract.ts';

const known = (value: unknown): number | null => (count.is(value) ? value : null);

/** The input includes what was read from and written to the cache. */
const splitInput = (input: number | null, read: number | null, written: number | null): number | null =>
  input === null || read === null || written === null || read + written > input ? null : input - read - written;

export const acpTokens = (usage: ProviderNotificationParams['tevu/usage']['usage']): TokenCounts => {
  const [cachedInput, cacheCreation] = [known(usage.cachedReadTokens), known(usage.cachedWriteTokens)];
  return {
    uncachedInput: splitInput(known(usage.inputTokens), cachedInput, cacheCreation),
    cachedInput,
    cacheCreation,
    output: known(usage.outputTokens),
  };
};

export const codexTokens = (usage: Partial<ReportedCounts> | undefined): TokenCounts | null => {
  if (usage === undefined) return null;
  const [cachedInput, cacheCreation] = [known(usage.cachedInputTokens), known(usage.cacheWriteInputTokens) ?? 0];
  return {
    uncachedInput: splitInput(known(usage.inputTokens), cachedInput, cacheCreation),
    cachedInput,
    cacheCreation,
    output: known(usage.outputTokens),
  };
};

/** What is left of the one when the other is taken away; null when a count is not known, or grew backwards. */
export const lessTokens = (total: TokenCounts, part: TokenCounts): TokenCounts | null => {
  const left = { uncachedInput: 0, cachedInput: 0, cacheCreation: 0, output: 0 };
  for (const key of TOKEN_KEYS) {
    const [whole, less] = [total[key], part[key]];
    if (whole === null || less === null || whole < less) return null;
    left[key] = whole - less;
  }
  return left;
};
