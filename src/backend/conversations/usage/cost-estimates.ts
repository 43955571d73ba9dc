import { isKeyOnlyProvider } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import { PRICES_FROM, priceOf, type Rates } from './prices.ts';
import type { TokenCounts } from './token-counts.ts';

export interface CostEstimate {
  /** US dollars; null when the usage cannot be priced. */
  readonly cost: number | null;
  /** The rates that were used, as JSON. */
  readonly basis: string | null;
}
const UNPRICED: CostEstimate = { cost: null, basis: null };

export interface PricedUsage {
  readonly provider: string;
  readonly model: string;
  readonly tokens: TokenCounts;
  /** The input of the newest and of the smallest request that the report covers, where the program tells them. */
  readonly lastRequestInputTokens: number | null;
  readonly smallestRequestInputTokens?: number | null;
  /** ISO-8601; now when absent. */
  readonly occurredAt?: string;
}

export const estimateUsageCost = (usage: PricedUsage): CostEstimate => {
  const { provider, model, tokens, lastRequestInputTokens, smallestRequestInputTokens = null } = usage;
  const { occurredAt = new Date().toISOString() } = usage;
  const price = priceOf(provider, model);
  const { uncachedInput, cachedInput, cacheCreation, output } = tokens;
  if (price === undefined || uncachedInput === null || cachedInput === null || cacheCreation === null || output === null) {
    return UNPRICED;
  }
  const input = uncachedInput + cachedInput + cacheCreation;
  const { short, long, change } = price;
  const changed = change !== undefined && occurredAt >= change.on ? change : undefined;
  let context: 'short' | 'long';
  let rates: Rates;
  if (long === undefined || input < long.from) {
    context = 'short';
    rates = changed?.short ?? short;
  } else if (input === lastRequestInputTokens || (smallestRequestInputTokens ?? 0) >= long.from) {
    context = 'long';
    rates = long;
  } else {
    // The report may cover short and long requests.
    return UNPRICED;
  }
  if (cacheCreation > 0 && rates.cacheWrite === undefined) return UNPRICED;
  const { cacheWrite } = rates;
  return {
    cost:
      (uncachedInput * rates.input + cachedInput * rates.cached + cacheCreation * (cacheWrite ?? 0) + output * rates.output) /
      1_000_000,
    basis: JSON.stringify({
      effectiveDate: changed?.on ?? PRICES_FROM,
      model,
      context,
      input: rates.input,
      cached: rates.cached,
      cacheWrite,
      output: rates.output,
      source: price.source,
    }),
  };
};

/** What a program adds to every turn, and the longest answer that is planned for. */
const TURN_OVERHEAD_TOKENS = 12_000;
const ANSWER_BUDGET_TOKENS = 8000;
const CHARACTERS_PER_TOKEN = 4;
/** The provider account that a saved Claude key gets. */
const CLAUDE_KEY_ACCOUNT = 'a0000000000000001';

export interface PlannedAnswer {
  readonly provider: ProviderId;
  readonly model: string;
  /** Length of the question. */
  readonly characters: number;
  readonly at: string;
  readonly providerAccountId?: string | null;
}
export interface AnswerEstimate {
  readonly minUsd: number;
  readonly maxUsd: number;
  readonly basis: 'api' | 'subscription' | 'unknown';
}

/** The price of one answer, short or long, before it is asked for. */
export const estimateAnswerTurn = ({ provider, model, characters, at, providerAccountId }: PlannedAnswer): AnswerEstimate => {
  const input = Math.ceil(characters / CHARACTERS_PER_TOKEN) + TURN_OVERHEAD_TOKENS;
  const [minUsd = null, maxUsd = null] = [Math.ceil(ANSWER_BUDGET_TOKENS / 4), ANSWER_BUDGET_TOKENS].map((output) => {
    const tokens = { uncachedInput: input, cachedInput: 0, cacheCreation: 0, output };
    const inputs = { lastRequestInputTokens: input, smallestRequestInputTokens: input };
    const { cost } = estimateUsageCost({ provider, model, tokens, ...inputs, occurredAt: at });
    return cost === null ? null : Number(cost.toFixed(4));
  });
  if (minUsd === null || maxUsd === null) return { minUsd: 0, maxUsd: 0, basis: 'unknown' };
  const isPaidPerToken = isKeyOnlyProvider(provider) || providerAccountId === CLAUDE_KEY_ACCOUNT || model.includes('/');
  return { minUsd, maxUsd, basis: isPaidPerToken ? 'api' : 'subscription' };
};

/** US dollars for a million tokens of input, or null. */
export const inputPrice = (provider: string, model: string): number | null => priceOf(provider, model)?.short.input ?? null;
