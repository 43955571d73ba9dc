import { randomUUID } from 'node:crypto';
import type { ProviderId } from '@tevu/contracts/agents';
import type { AgentUsage } from '../../conversations/usage/agent-usage.ts';
import { processedTokens, type TokenCounts } from '../../conversations/usage/token-counts.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { ProviderNotification, ProviderNotificationParams } from '../../providers/clients/contract.ts';
import { acpTokens, codexTokens, lessTokens } from './usage-counts.ts';

const logger = createTevuLogger('usage');

/** On whose account tokens go, and in which session of a program they were used. */
export interface UsageAccount {
  readonly agentId: string;
  readonly sessionId: string;
  readonly turnId: string;
  readonly provider: ProviderId;
  readonly model: string;
}

const REMEMBERED_SESSIONS = 1024;

/** Records what agent programs report about tokens, each request once. */
export class UsageCollector {
  readonly #usage: AgentUsage;
  /** What a session had used when it last reported. */
  readonly #totals = new Map<string, TokenCounts>();

  constructor(usage: AgentUsage) {
    this.#usage = usage;
  }

  observe({ method, params }: ProviderNotification, account: UsageAccount): void {
    if (method === 'tevu/usage') this.#record(account, acpTokens(params.usage), null);
    else if (method === 'thread/tokenUsage/updated') this.#observeTotals(account, params.tokenUsage);
  }

  #observeTotals(
    account: UsageAccount,
    { last, total }: ProviderNotificationParams['thread/tokenUsage/updated']['tokenUsage'],
  ): void {
    const request = codexTokens(last);
    const now = codexTokens(total);
    if (request === null || now === null) return;
    const before = this.#totals.get(account.sessionId) ?? lessTokens(now, request);
    this.#totals.delete(account.sessionId);
    this.#totals.set(account.sessionId, now);
    const [oldest] = this.#totals.keys();
    if (this.#totals.size > REMEMBERED_SESSIONS && oldest !== undefined) this.#totals.delete(oldest);
    // The same reading can come again, and one that was missed is part of the next.
    const used = before === null ? request : (lessTokens(now, before) ?? request);
    if (processedTokens(used) > 0) this.#record(account, used, last.inputTokens ?? null);
  }

  #record(account: UsageAccount, tokens: TokenCounts, lastRequestInputTokens: number | null): void {
    this.#usage.recordUsage({ ...account, tokens, lastRequestInputTokens });
  }
}

const CALLS = {
  workflow: 'a workflow step',
  'memory-review': 'a memory review',
  'next-step': 'a next-step suggestion',
} as const;

/** Listens to a model call outside of any turn, which counts as a session of its own. */
export const usageObserver = (
  usage: AgentUsage,
  call: keyof typeof CALLS,
  account: Pick<UsageAccount, 'agentId' | 'provider' | 'model'>,
): ((notification: ProviderNotification) => void) => {
  const sessionId = `${call}:${randomUUID()}`;
  const collector = new UsageCollector(usage);
  return (notification) => {
    try {
      collector.observe(notification, { ...account, sessionId, turnId: '' });
    } catch (failure) {
      logger.warn(`Could not save the usage of ${CALLS[call]}.`, { provider: account.provider }, failure);
    }
  };
};
