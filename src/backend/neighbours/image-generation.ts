import type { ThreadItem } from '../providers/clients/contract.ts';

/** Pictures that a program makes in a turn. */
export interface ImageGeneration {
  /** Answers whether the item is a picture, which is then taken care of. */
  handleItem(agentId: string, externalThreadId: string, turnId: string, item: ThreadItem, completed: boolean): boolean;
  /** Ends when every picture of the turn is stored; null when there is none. */
  waitForOperations(externalThreadId: string, turnId: string): Promise<void> | null;
}

/** Pictures of programs are not taken over yet. */
export const noImages: ImageGeneration = { handleItem: () => false, waitForOperations: () => null };
