import type { DelegationTree } from '@tevu/contracts/delegation-tree';
import type { DelegationReference, TurnReference } from '@tevu/contracts/message-requests';
import { Effect } from 'effect';
import { approvalDeliveryId } from '../../mailbox/delegation/trees.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { type AgentOperationFailed, rewrap, sync } from './failures.ts';

export interface Interruption {
  /** Ends a turn and all work that it handed on. */
  interrupt(turn: TurnReference): Effect.Effect<void, AgentOperationFailed>;
  /** The same for several turns; answers when the last of them has ended. */
  endTurns(turns: readonly TurnReference[]): Effect.Effect<void, AgentOperationFailed>;
  /** Ends a delivery and everything below it. A handoff that still waits for a person ends with the whole tree. */
  stopDelegation(
    stopped: { readonly deliveryId: string },
    /** Throws when the work of this agent is not the caller's to stop. */
    assertAgent?: (agentId: string) => void,
  ): Effect.Effect<void, AgentOperationFailed>;
  getDelegationTree(of: DelegationReference): DelegationTree | null;
}

export const interruption = ({ agents: { store }, events, mailbox, turns }: AgentCollaborators): Interruption => {
  const stopDeliveries = (deliveryIds: readonly string[]) =>
    [...new Set(deliveryIds)].map((deliveryId) => rewrap(turns.controls.stopDelivery(deliveryId)));

  /** Every one is tried, whatever becomes of the others; then the first failure is told. */
  const all = (steps: readonly Effect.Effect<void, AgentOperationFailed>[]) =>
    Effect.flatMap(
      Effect.forEach(steps, (step) => Effect.exit(step), { concurrency: 'unbounded' }),
      (exits) => Effect.all(exits, { discard: true }),
    );

  const subtreeOf = (deliveryId: string): string[] => mailbox.delegationSubtree(deliveryId).map(({ id }) => id);

  const interrupt = Effect.fn('AgentService.interrupt')(function* ({ agentId, turnId }: TurnReference) {
    const handedOn = yield* sync(() =>
      mailbox.findDeliveriesByTurn(agentId, turnId).flatMap(({ delivery }) => subtreeOf(delivery.id).slice(1)),
    );
    yield* all([
      // First, so that nothing more is handed on meanwhile.
      rewrap(mailbox.cancelDelegationBudget({ agentId, turnId })),
      turns.lifecycle.interruptTurn(agentId, turnId),
      ...stopDeliveries(handedOn),
    ]);
  });

  const ended = (turnIds: ReadonlySet<string>): Effect.Effect<void> =>
    Effect.callback((resume) => {
      const isOver = () => [...turnIds].every((turnId) => turns.lifecycle.turns.get(turnId) === null);
      if (isOver()) return resume(Effect.void);
      // The turn leaves the list right after its end was told.
      const unsubscribe = events.subscribe(({ type }) => {
        if (type === 'turn-completed' || type === 'agent-tasks-changed') queueMicrotask(() => isOver() && resume(Effect.void));
      });
      return Effect.sync(unsubscribe);
    });

  return {
    interrupt,
    endTurns: (running) =>
      Effect.andThen(all(running.map((turn) => interrupt(turn))), ended(new Set(running.map(({ turnId }) => turnId)))),

    stopDelegation: Effect.fn('AgentService.stopDelegation')(function* ({ deliveryId }, assertAgent) {
      const asked = mailbox
        .delegationBudgetRequests()
        .find(({ requestId, approval }) =>
          approval.recipients.some((_recipient, index) => approvalDeliveryId(requestId, index) === deliveryId),
        );
      const agentId = asked?.agentId ?? mailbox.getDelivery(deliveryId)?.delivery.recipientAgentId;
      if (agentId !== undefined) yield* sync(() => assertAgent?.(agentId));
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
