import type { RunningTurn } from './archive-checks.ts';

/** What spaces ask of the agents that work in them. */
export interface SpaceWork {
  /** Questions and approvals of the agent that wait for a person. */
  needsYou(agentId: string): number;
  /** Chats of these agents in which the person has something to read. */
  unread(principalId: string, agentIds: readonly string[]): number;
  /** Resolves when all of them have ended. */
  stopTurns(turns: readonly RunningTurn[]): Promise<void>;
  /** The space of these agents came back: what waits in their queues may start. */
  resume(agentIds: readonly string[]): void;
}

/** Nobody works in any space. */
export const noSpaceWork: SpaceWork = {
  needsYou: () => 0,
  unread: () => 0,
  stopTurns: async () => {},
  resume: () => {},
};
