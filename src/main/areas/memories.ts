import type { AgentMemories } from '../../backend/neighbours/memories.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    /** Null while agents have no memories: they are then not told of any. */
    readonly memories: AgentMemories | null;
  }
}

export const builders = {
  // TODO(memories): what agents remember between their chats.
  memories: () => null,
} satisfies Builders;
