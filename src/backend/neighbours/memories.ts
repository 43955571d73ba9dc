import type { MemoryEntry } from '@tevu/contracts/memories';

/** What agents keep in mind between their chats. */
export interface AgentMemories {
  /** What the agent is told in every session. */
  essentialFor(agentId: string): readonly Pick<MemoryEntry, 'id' | 'text' | 'origin'>[];
  storedCount(agentId: string): number;
  limit(): number;
}
