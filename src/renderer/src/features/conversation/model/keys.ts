/** Keys of maps that hold something for each chat. Ids may hold colons themselves, but never one agent's for another's. */

/** A chat on a server: drafts, failures and unsent messages outlive the server that the window shows. */
export const agentConversationKey = (serverId: string, agentId: string): string => `${serverId}:${agentId}`;
export const composerDraftKey = agentConversationKey;

/** One of an agent's threads: its own chat, or a side task. */
export const threadKey = (agentId: string, threadId: string | null): string => `${agentId}:${threadId ?? ''}`;

/** Agents also work in side tasks and channels. An agent has no thread of its own before somebody wrote to it. */
export const isOwnThread = (agent: { readonly threadId: string | null } | undefined, threadId: string | null): boolean =>
  !agent?.threadId || agent.threadId === threadId;
