import type { AgentModelChoice, ProviderAccountId } from '@tevu/contracts/agents';
import type { ClaudeProxyAdmission } from '@tevu/contracts/claude-proxy';

/** The ways on which turns reach the accounts of Claude. */
export interface ClaudeRoutes {
  /** Grows whenever the account's direct route is set up anew. */
  directRevision(accountId: ProviderAccountId): number;
  /** Throws when the admission no longer holds. */
  assertSendAdmission(admission: ClaudeProxyAdmission): void;
  /** Throws, with words for the person, when the account takes admitted sends only. */
  assertPlainDelivery(choice: Pick<AgentModelChoice, 'providerAccountId'>): void;
}
