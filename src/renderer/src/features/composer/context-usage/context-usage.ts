import type { AgentContextState } from '@tevu/contracts/runtime-snapshot';

type Usage = NonNullable<AgentContextState['usage']>;
/** How full the memory of an agent's chat is. */
export interface ContextUsage extends Usage {
  readonly isCompacting: boolean;
  readonly lastCompaction?: { readonly beforeTokens: number; readonly afterTokens: number };
}

export const contextUsageOf = (state: AgentContextState | undefined): ContextUsage | null => {
  const { usage, compaction } = state ?? {};
  if (!usage) return null;
  const { status, beforeTokens, afterTokens } = compaction ?? {};
  const isKnown = status === 'completed' && beforeTokens !== undefined && afterTokens !== undefined;
  return { ...usage, isCompacting: status === 'running', ...(isKnown && { lastCompaction: { beforeTokens, afterTokens } }) };
};

/** From 0 to 1, also when a program reports more than fits. */
export const usedShare = ({ usedTokens, windowTokens }: Pick<Usage, 'usedTokens' | 'windowTokens'>): number =>
  Math.min(1, usedTokens / windowTokens);

/** Where the chat shortens itself it may be fuller than where it would stop. */
export const usageTone = (usage: ContextUsage): 'accent' | 'warning' | 'danger' => {
  const share = usedShare(usage);
  const isShortened = usage.nativeManaged || usage.autoCompactAt !== null;
  if (share >= 0.95) return isShortened ? 'warning' : 'danger';
  return share >= 0.8 && !isShortened ? 'warning' : 'accent';
};
