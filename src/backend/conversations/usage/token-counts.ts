import { count, decoder, nullable, record, type TypeOf } from '@tevu/contracts/decoder-kit';
import type { DatabaseRow } from '../../database/connection.ts';
import { requiredStringColumn } from '../../database/rows.ts';

const tokens = record({
  uncachedInput: nullable(count),
  cachedInput: nullable(count),
  cacheCreation: nullable(count),
  output: nullable(count),
});
/** Null: the program did not report it. */
export interface TokenCounts extends TypeOf<typeof tokens> {}
const decodeTokenCounts = decoder<TokenCounts>(tokens, 'Invalid token counts.');

export const TOKEN_KEYS = ['uncachedInput', 'cachedInput', 'cacheCreation', 'output'] as const;
export const NO_TOKENS: TokenCounts = { uncachedInput: 0, cachedInput: 0, cacheCreation: 0, output: 0 };

export const tokenCountsOf = (row: DatabaseRow): TokenCounts =>
  decodeTokenCounts(JSON.parse(requiredStringColumn(row, 'tokens_json')));

/** A count that one side lacks is null for good, so that a part never reads as the whole. */
export const addTokens = (one: TokenCounts, other: TokenCounts): TokenCounts => {
  const add = (key: (typeof TOKEN_KEYS)[number]) => {
    const [first, second] = [one[key], other[key]];
    return first === null || second === null ? null : first + second;
  };
  return {
    uncachedInput: add('uncachedInput'),
    cachedInput: add('cachedInput'),
    cacheCreation: add('cacheCreation'),
    output: add('output'),
  };
};

export const processedTokens = (counts: TokenCounts): number => TOKEN_KEYS.reduce((sum, key) => sum + (counts[key] ?? 0), 0);
