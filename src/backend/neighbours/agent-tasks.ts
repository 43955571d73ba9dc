/** What turns ask of side tasks, which an agent works on beside its chat, each in a thread of its own. */
export interface AgentTaskTurns {
  /** The tasks of the agent that can have work. */
  taskIds(agentId: string): readonly string[];
  /** Null once the task is closed. */
  threadId(taskId: string): string | null;
  taskForThread(threadId: string): string | null;
  /** The thread of the task that a delivery belongs to; null for the agent's own chat. */
  threadOfDelivery(deliveryId: string): string | null;
  /** Tasks that may run a turn at once. */
  limit(agentId: string): number;
  oneTurnAtATime(agentId: string): boolean;
  taskFailed(taskId: string, message: string): void;
  /** Its message came to no turn; the try has an id of its own. */
  startFailed(taskId: string, attemptId: string, message: string): void;
}

/** There are no side tasks yet. */
export const noTasks: AgentTaskTurns = {
  taskIds: () => [],
  threadId: () => null,
  taskForThread: () => null,
  threadOfDelivery: () => null,
  limit: () => 0,
  oneTurnAtATime: () => false,
  taskFailed: () => {},
  startFailed: () => {},
};
