import type { QueueDelivery } from '@tevu/contracts/queue';

/** What the rest of the agent runtime asks of routines. */
export interface RoutineScheduler {
  /** Brings the run that sent the delivery up to it; answers whether the run changed. */
  reconcileDelivery(delivery: QueueDelivery): boolean;
  /** Tells the pages that the agent's routines changed. */
  stateChanged(agentId: string): void;
}

/** There are no routines yet. */
export const noRoutines: RoutineScheduler = {
  reconcileDelivery: () => false,
  stateChanged: () => {},
};
