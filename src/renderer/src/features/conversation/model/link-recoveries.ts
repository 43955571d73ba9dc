/*
 * Joins the recoveries already held with newly told ones into one bounded, ordered list for a
 * single thread, leaving both inputs unchanged.
 */
import type { LinkRecoveryEvent } from '@tevu/contracts/conversation-snapshot';
import { LINK_RECOVERIES } from '@tevu/contracts/conversation-snapshot';

/** The recoveries that touched a thread, oldest first. One that is told twice stands once. */
export const mergeLinkRecoveries = (
  known: readonly LinkRecoveryEvent[],
  told: readonly LinkRecoveryEvent[],
  place: { readonly agentId: string; readonly threadId: string | null },
): LinkRecoveryEvent[] => {
  const merged = new Map<string, LinkRecoveryEvent>();
  for (const recovery of [...known, ...told]) {
    // Ids are compared per source; as a JSON array, the two parts cannot run into each other.
    const key = JSON.stringify([recovery.sourceId, recovery.id]);
    const touches = recovery.targets.some(({ agentId, threadId }) => agentId === place.agentId && threadId === place.threadId);
    // Known ones come first, so the held copy wins over a repeated one.
    if (touches && !merged.has(key)) merged.set(key, recovery);
  }
  // Ties in time fall back to the ids, so arrival order does not matter. The negative slice drops
  // the oldest.
  return [...merged.values()]
    .sort(
      (one, other) =>
        one.recoveredAt - other.recoveredAt || one.sourceId.localeCompare(other.sourceId) || one.id.localeCompare(other.id),
    )
    .slice(-LINK_RECOVERIES);
};
