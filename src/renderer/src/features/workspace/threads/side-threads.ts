import type { AgentTask } from '@tevu/contracts/conversation-snapshot';

/** What the tabs ask of whoever keeps the agents' side threads. The commands answer whether they succeeded, and say a failure themselves. */
export interface SideThreads {
  /** The server has side threads at all. */
  readonly available: () => boolean;
  readonly threadsOf: (agentId: string) => readonly AgentTask[];
  readonly loadTasks: (agentId: string) => Promise<boolean>;
  readonly startTask: (agentId: string, text: string, attachmentDraftIds?: readonly string[]) => Promise<AgentTask | null>;
  // These name their server: a deletion ends where it began, whichever server the window shows by then.
  readonly closeTask: (agentId: string, taskId: string, serverId: string) => Promise<boolean>;
  readonly reopenTask: (agentId: string, taskId: string, serverId: string) => Promise<boolean>;
  readonly deleteTask: (agentId: string, taskId: string, serverId: string) => Promise<boolean>;
}
