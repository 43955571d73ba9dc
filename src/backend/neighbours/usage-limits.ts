/** A turn that a provider refused to finish, in its own words. */
export interface RefusedTurn {
  readonly agentId: string;
  readonly model: string;
  readonly message: string;
}

/** Keeps work from models whose limit is spent. */
export interface UsageLimitGate {
  /** False while a limit holds the agent's model. */
  mayDrain(agentId: string): boolean;
  /** Whether the messages of the turn go back to the queue, to wait for the limit or for another model. */
  takesRefusedTurn(turn: RefusedTurn): boolean;
  /** A turn on the model failed, or worked again. */
  turnEnded(agentId: string, model: string, failed: boolean): void;
}

/** No limit is known ahead of time yet: the provider's refusal is shown as it comes. */
export const noUsageLimits: UsageLimitGate = {
  mayDrain: () => true,
  takesRefusedTurn: () => false,
  turnEnded: () => {},
};
