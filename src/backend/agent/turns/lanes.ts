/** What runs one turn at a time: an agent's own chat, together with its work for channels, or one of its side tasks. */
export interface Lane {
  readonly agentId: string;
  /** Null for the agent's own chat. */
  readonly taskId: string | null;
}

export const laneKey = ({ agentId, taskId }: Lane): string => JSON.stringify([agentId, taskId]);
export const isSameLane = (one: Lane, other: Lane): boolean => one.agentId === other.agentId && one.taskId === other.taskId;
