import type { DelegationBudgetRequest } from './delegation/budget-requests.ts';
import type { ClaudeRoute } from './records.ts';

/** What the mailbox asks and tells the services above it. */
export interface MailboxHooks {
  /** The recipient's Claude route right now; nothing for agents of other providers, null when it cannot be read. */
  readonly captureClaudeRoute: (agentId: string) => ClaudeRoute | null | undefined;
  /** A tree of handoffs changed. */
  readonly onDelegationChanged: (rootMessageId: string) => void;
  readonly onDelegationBudgetChanged: (request: DelegationBudgetRequest) => void;
  /** An editor has gone: its message may start. */
  readonly onEditLapsed: (agentId: string) => void;
}
