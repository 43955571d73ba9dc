import type { AgentApproval } from '@tevu/contracts/ipc-approvals';
import type { Effect } from 'effect';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { StoredStateFailure } from '../../core/stored-state-failure.ts';
import type { MailboxHooks } from '../hooks.ts';
import type { MailboxState } from '../mailbox-state.ts';
import type { DelegationBudget, DelegationBudgetRequest } from './budget-requests.ts';
import type { DelegationJournal } from './journal.ts';

const { sync } = causeHelpers(StoredStateFailure);

/** The newest decisions that a chat shows. */
const SHOWN_APPROVALS = 20;

/** Which work a person stopped: a whole tree, what one turn handed on, or a thread that goes. */
export type StoppedWork =
  { readonly rootMessageId: string } | { readonly agentId: string; readonly turnId: string } | { readonly threadId: string };

/** Handoffs beyond the automatic budget of their request, which a person decides about. */
export interface DelegationDecisions {
  delegationBudgetRequests(): DelegationBudgetRequest[];
  delegationBudgetRequest(requestId: string): DelegationBudgetRequest | null;
  delegationBudgetRequestForKey(idempotencyKey: string): DelegationBudgetRequest | null;
  /** As the chat of the asking agent shows them, answered ones too. */
  durableApprovals(agentId: string, threadId: string): AgentApproval[];
  /** Stores a request as it is now and tells whoever shows it, with the caller's transaction. */
  saveDelegationBudgetRequest(request: DelegationBudgetRequest): void;
  /** What waits is cancelled, and agents can hand on nothing more under the stopped work. */
  cancelDelegationBudget(stopped: StoppedWork): Effect.Effect<void, StoredStateFailure>;
}

interface Collaborators {
  readonly state: MailboxState;
  readonly hooks: MailboxHooks;
  readonly budget: DelegationBudget;
  readonly journal: DelegationJournal;
}

export const delegationDecisions = ({ state, hooks, budget, journal }: Collaborators): DelegationDecisions => {
  const { database } = state;

  const save = (request: DelegationBudgetRequest): void =>
    database.transaction(() => {
      budget.save(request);
      database.afterCommit(() => hooks.onDelegationBudgetChanged(request));
      journal.notify(request.rootMessageId);
    });

  const stop = (stopped: StoppedWork): void => {
    if ('rootMessageId' in stopped) budget.cancelRoot(stopped.rootMessageId);
    if (!('turnId' in stopped)) return;
    for (const { message } of state.mailOfTurn(stopped.agentId, stopped.turnId)) budget.cancelRoot(`message:${message.id}`);
    const autonomous = budget.knownAutonomousRoot(stopped.agentId, stopped.turnId);
    if (autonomous !== null) budget.cancelRoot(autonomous);
  };

  return {
    delegationBudgetRequests: () => budget.list(),
    delegationBudgetRequest: (requestId) => budget.get(requestId),
    delegationBudgetRequestForKey: (idempotencyKey) => budget.forKey(idempotencyKey),

    durableApprovals: (agentId, threadId) =>
      budget
        .list({ agentId, threadId })
        .slice(-SHOWN_APPROVALS)
        .map(({ requestId, turnId, approval }) => ({
          requestId,
          agentId,
          threadId,
          turnId,
          kind: 'delegation-budget',
          command: null,
          cwd: null,
          reason: null,
          grantRoot: null,
          permissions: null,
          delegation: approval,
        })),

    saveDelegationBudgetRequest: save,

    cancelDelegationBudget: (stopped) =>
      sync(() =>
        database.transaction(() => {
          stop(stopped);
          const updatedAt = new Date().toISOString();
          for (const request of budget.list(stopped)) {
            if (request.status !== 'pending') continue;
            const approval = { ...request.approval, status: 'cancelled' as const, updatedAt };
            save({ ...request, status: 'cancelled', approval, updatedAt });
          }
        }),
      ),
  };
};
