/*
 * Turns a media cost into the flat view that the cost card draws, with a readable provider and one
 * string per option, such as "size: large". It counts as a video if the reason is 'video' or the
 * utility contains that word in upper or lower case, and as an image otherwise.
 */
import type { MediaCost, MediaProviderId } from '@tevu/contracts/ipc-approvals';

const MEDIA_PROVIDER_LABELS: Readonly<Record<MediaProviderId, string>> = {
  higgsfield: 'Higgsfield',
  google: 'Google',
  openai: 'OpenAI',
};

/** What a person needs to know before a picture or film is paid for. */
export const mediaCostView = (cost: MediaCost) => ({
  provider: MEDIA_PROVIDER_LABELS[cost.provider],
  model: cost.model,
  kind: cost.reason === 'video' || /video/i.test(cost.utility) ? ('video' as const) : ('image' as const),
  params: cost.options.map(({ name, value }) => `${name}: ${value}`),
  estimateUsd: cost.estimateUsd,
  priceCheckedAt: cost.priceCheckedAt,
  spentTodayUsd: cost.agentTodayUsd,
  dailyCapUsd: cost.dailyCapUsd,
  askAboveUsd: cost.askAboveUsd,
  reason: cost.reason,
});
export type MediaCostView = ReturnType<typeof mediaCostView>;
