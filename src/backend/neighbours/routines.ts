import type { QueueDelivery } from '@tevu/contracts/queue';

/** What the rest of the agent runtime asks of routines. */
export interface RoutineScheduler {
  /** Brings the run that sent the delivery up to it; answers whether the run changed. */
  reconcileDelivery(delivery: QueueDelivery): boolean;
  /** Tells the pages that the agent's routines changed. */
  stateChanged(agentId: string): void;
  mayDrain(agentId: string): boolean;
  /** Whether the run may end without telling the person anything. */
  mayEndQuietly(deliveryId: string): boolean;
  /** The run's turn gave this answer. */
  answered(agentId: string, deliveryId: string, answer: string): void;
  /** The run of this turn waits for a person, or goes on. */
  markNeedsAttention(turnId: string): void;
  markRunningForTurn(turnId: string): void;
}

/** There are no routines yet. */
export const noRoutines: RoutineScheduler = {
  reconcileDelivery: () => false,
  stateChanged: () => {},
  mayDrain: () => true,
  mayEndQuietly: () => false,
  answered: () => {},
  markNeedsAttention: () => {},
  markRunningForTurn: () => {},
};
