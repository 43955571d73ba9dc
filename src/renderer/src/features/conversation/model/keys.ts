/** Keys of maps that hold something for each chat. Ids may hold colons themselves, but never one agent's for another's. */

/** A chat on a server: drafts, failures and unsent messages outlive the server that the window shows. */
export const agentConversationKey = (serverId: string, agentId: string): string => `${serverId}:${agentId}`;
export const composerDraftKey = agentConversationKey;

/** One of an agent's threads: its own chat, or a side task. */
export const threadKey = (agentId: string, threadId: string | null): string => `${agentId}:${threadId ?? ''}`;
