/** What turns ask of channels, in which several agents work for several people. */
export interface ChannelTurns {
  mayDrain(agentId: string): boolean;
  /** Turns that the agent runs for channels right now. */
  agentTurns(agentId: string): number;
  /** The thread in which the agent works on a delivery of a channel or a chat platform; null for its own chat. */
  threadOf(deliveryId: string): string | null;
}

/** There are no channels yet. */
export const noChannels: ChannelTurns = { mayDrain: () => true, agentTurns: () => 0, threadOf: () => null };
