/** One of an agent's threads: its own chat, or a side task. */
export const threadKey = (agentId: string, threadId: string | null): string => `${agentId}:${threadId ?? ''}`;

/** Agents also work in side tasks and channels. An agent has no thread of its own before somebody wrote to it. */
export const isOwnThread = (agent: { readonly threadId: string | null } | undefined, threadId: string | null): boolean =>
  !agent?.threadId || agent.threadId === threadId;
