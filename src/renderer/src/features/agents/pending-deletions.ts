import { agentsPort } from '../../ports.ts';

interface PendingDeletion {
  readonly serverId: string;
  readonly agentId: string;
  /** Puts the agent back on the screen, if that server's agents are shown now. */
  restore: (() => void) | null;
}

/** They outlive the server scope in which they began: the window may show another server before their time is up. */
const pending = new Set<PendingDeletion>();

/** Agents of this server that are off the screen and still there. */
export const pendingDeletionsOf = (serverId: string): PendingDeletion[] =>
  [...pending].filter((deletion) => deletion.serverId === serverId);

export const beginDeletion = (serverId: string, agentId: string, restore: () => void) => {
  const deletion: PendingDeletion = { serverId, agentId, restore };
  pending.add(deletion);
  const takeBack = (): void => {
    pending.delete(deletion);
    deletion.restore?.();
  };
  return {
    takeBack,
    /** A server that refuses keeps the agent, so it shows again. */
    carryOut: async (): Promise<void> => {
      try {
        await agentsPort().agent.deleteAgent(agentId, serverId);
        pending.delete(deletion);
      } catch (failure) {
        takeBack();
        throw failure;
      }
    },
  };
};
