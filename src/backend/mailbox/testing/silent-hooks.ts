import type { MailboxHooks } from '../hooks.ts';

/** No service above the mailbox listens. */
export const silentHooks: MailboxHooks = {
  captureClaudeRoute: () => undefined,
  onDelegationChanged: () => {},
  onDelegationBudgetChanged: () => {},
  onEditLapsed: () => {},
};
