/** How often the listings of the marketplace were installed. */
import { integer } from './decoder-kit.ts';
import { isDynamicRecord } from './runtime-values.ts';

export const MARKETPLACE_USAGE_LIMITS = { items: 10_000, minimum: 10, maximum: 1_000_000_000 } as const;
export type InstallCounts = Record<string, number>;
export interface MarketplaceUsage {
  agents: InstallCounts;
  skills: InstallCounts;
}

/**
 * Only the lower bound is tested here, so a count of 9 is dropped and 10 is kept. The maximum caps
 * a count later instead of dropping it: 2,000,000,000 becomes 1,000,000,000.
 */
const shown = integer(MARKETPLACE_USAGE_LIMITS.minimum);
/** Counts of known listings only, none so small that it tells of single people. */
export const cleanItems = (value: unknown, known: ReadonlySet<string>): InstallCounts | null => {
  if (!isDynamicRecord(value)) return null;
  const entries = Object.entries(value);
  // Size is measured before unknown ids are filtered out, so 10,001 entries refuse the whole map
  // even if few of them are known.
  if (entries.length > MARKETPLACE_USAGE_LIMITS.items) return null;
  return Object.fromEntries(
    entries.flatMap(([id, installs]) =>
      known.has(id) && shown.is(installs) ? [[id, Math.min(installs, MARKETPLACE_USAGE_LIMITS.maximum)]] : [],
    ),
  );
};

export const parseMarketplaceUsage = (
  value: unknown,
  known: { agents: ReadonlySet<string>; skills: ReadonlySet<string> },
): MarketplaceUsage | null => {
  const agents = isDynamicRecord(value) ? cleanItems(value.agents, known.agents) : null;
  const skills = isDynamicRecord(value) ? cleanItems(value.skills, known.skills) : null;
  // One unreadable half refuses both. An empty map is truthy, so a half without a countable
  // listing still passes.
  return agents && skills && { agents, skills };
};
