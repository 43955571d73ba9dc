/** Keeps new turns from a computer that runs out of memory. */
export interface MemoryHold {
  /** Turns that may run at once on this computer; null for any number. */
  turnLimit(): number | null;
  mayDrain(agentId: string): boolean;
}

/** Nothing is held. */
export const noMemoryHold: MemoryHold = { turnLimit: () => null, mayDrain: () => true };
