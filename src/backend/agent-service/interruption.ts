import type { DelegationTree } from '@tevu/contracts/delegation-tree';
import type { DelegationReference, TurnReference } from '@tevu/contracts/message-requests';
import { Effect } from 'effect';
import { approvalDeliveryId } from '../mailbox/delegation/trees.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { type AgentOperationFailed, rewrap, sync } from './failures.ts';

export interface Interruption {
  /** Ends a turn and all work that it handed on. */
  interrupt(turn: TurnReference): Effect.Effect<void, AgentOperationFailed>;
  /** Ends a delivery and everything below it. A handoff that still waits for a person ends with the whole tree. */
  stopDelegation(stopped: { readonly deliveryId: string }): Effect.Effect<void, AgentOperationFailed>;
  getDelegationTree(of: DelegationReference): DelegationTree | null;
}

export const interruption = ({ agents: { store }, mailbox, turns }: AgentCollaborators): Interruption => {
  const stopDeliveries = (deliveryIds: readonly string[]) =>
    [...new Set(deliveryIds)].map((deliveryId) => rewrap(turns.controls.stopDelivery(deliveryId)));

  /** Every one is tried, whatever becomes of the others; then the first failure is told. */
  const all = (steps: readonly Effect.Effect<void, AgentOperationFailed>[]) =>
    Effect.flatMap(
      Effect.forEach(steps, (step) => Effect.exit(step), { concurrency: 'unbounded' }),
      (exits) => Effect.all(exits, { discard: true }),
    );

  const subtreeOf = (deliveryId: string): string[] => mailbox.delegationSubtree(deliveryId).map(({ id }) => id);

  return {
    interrupt: Effect.fn('AgentService.interrupt')(function* ({ agentId, turnId }) {
      const handedOn = yield* sync(() =>
        mailbox.findDeliveriesByTurn(agentId, turnId).flatMap(({ delivery }) => subtreeOf(delivery.id).slice(1)),
      );
      yield* all([
        // First, so that nothing more is handed on meanwhile.
        rewrap(mailbox.cancelDelegationBudget({ agentId, turnId })),
        turns.lifecycle.interruptTurn(agentId, turnId),
        ...stopDeliveries(handedOn),
      ]);
    }),

    stopDelegation: Effect.fn('AgentService.stopDelegation')(function* ({ deliveryId }) {
      const asked = mailbox
        .delegationBudgetRequests()
        .find(({ requestId, approval }) =>
          approval.recipients.some((_recipient, index) => approvalDeliveryId(requestId, index) === deliveryId),
        );
      if (asked === undefined) return yield* all(stopDeliveries(yield* sync(() => subtreeOf(deliveryId))));
      const { rootMessageId } = asked;
      const nodes = mailbox.delegationTree(rootMessageId)?.nodes ?? [];
      yield* all([
        rewrap(mailbox.cancelDelegationBudget({ rootMessageId })),
        ...stopDeliveries(nodes.map(({ delivery }) => delivery.id)),
      ]);
    }),

    // Channels, and with them their tasks, do not exist yet.
    getDelegationTree: (of) =>
      'channelTaskId' in of ? null : mailbox.shownDelegationTree(of, (agentId) => store.get(agentId)?.name ?? agentId),
  };
};
