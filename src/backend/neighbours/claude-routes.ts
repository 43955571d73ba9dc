import type { AgentModelChoice, ProviderAccountId } from '@tevu/contracts/agents';
import type { ClaudeProxyAdmission } from '@tevu/contracts/claude-proxy';
import { sourceText } from '@tevu/i18n/source-text';

/** The ways on which turns reach the accounts of Claude. */
export interface ClaudeRoutes {
  /** Grows whenever the account's direct route is set up anew. */
  directRevision(accountId: ProviderAccountId): number;
  /** Throws when the admission no longer holds. */
  assertSendAdmission(admission: ClaudeProxyAdmission): void;
  /** Throws, with words for the person, when the account takes admitted sends only. */
  assertPlainDelivery(choice: Pick<AgentModelChoice, 'providerAccountId'>): void;
  /** Whether the admission of the delivery was taken back. */
  isRevoked(deliveryId: string): boolean;
}

/** Every account is reached directly, so nothing can be admitted to a protected route. */
export const directClaudeRoutes: ClaudeRoutes = {
  directRevision: () => 0,
  assertSendAdmission: () => {
    throw new Error(sourceText('error.host.teamAccessUnavailable'));
  },
  assertPlainDelivery: () => {},
  isRevoked: () => true,
};
