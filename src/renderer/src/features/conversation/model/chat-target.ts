/** Which chat something belongs to. Drafts, messages on their way, failures, history and sidebar all know a chat by this. */
import { identifier, prepared, type Rule, variants } from '@tevu/contracts/decoder-kit';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { type ConversationRights, conversationRights } from '@tevu/ui/features/conversation/conversation-rights.ts';

/** A chat of the shown server that the sidebar lists and the window can open. A person is a member of the server's team. */
export interface ChatEntry {
  readonly kind: 'agent' | 'channel' | 'person';
  readonly id: string;
}

/** The chat that an agent has as its own: only it has a queue of messages that can be changed. */
export interface AgentChatTarget {
  readonly serverId: string;
  readonly kind: 'agent';
  readonly id: string;
}
interface OtherChatTarget {
  readonly serverId: string;
  readonly kind: 'channel' | 'person';
  readonly id: string;
}
interface SideThreadTarget {
  readonly serverId: string;
  readonly kind: 'thread';
  readonly agentId: string;
  /** Of the thread's task; "draft" for one that begins with its first message. */
  readonly id: string;
}
/** A chat on whichever server. */
export type ChatTarget = AgentChatTarget | OtherChatTarget | SideThreadTarget;

const place = { serverId: identifier, id: identifier };
const target: Rule<ChatTarget> = variants('kind', {
  agent: place,
  channel: place,
  person: place,
  thread: { ...place, agentId: identifier },
});
/** Before there were other chats, only the agent was written down. */
export const chatTargetRule: Rule<ChatTarget> = prepared(target, (value) =>
  isDynamicRecord(value) && value.kind === undefined ? { ...value, kind: 'agent', id: value.agentId } : value,
);

export const agentChat = (serverId: string, agentId: string): AgentChatTarget => ({ serverId, kind: 'agent', id: agentId });

export const isSameChat = (one: ChatEntry | null | undefined, other: ChatEntry | null | undefined): boolean =>
  one?.kind === other?.kind && one?.id === other?.id;

/** For maps and for the disk. An agent's chat keeps the key that older builds gave it. */
export const chatKey = (chat: ChatTarget): string => {
  if (chat.kind === 'agent') return `${chat.serverId}:${chat.id}`;
  return JSON.stringify([chat.serverId, chat.kind, ...(chat.kind === 'thread' ? [chat.agentId] : []), chat.id]);
};

const CONVERSATION_KINDS = { agent: 'agent', thread: 'agent', channel: 'channel', person: 'member' } as const;
/** What can be done in the chat. */
export const rightsIn = ({ kind }: ChatTarget): ConversationRights => conversationRights(CONVERSATION_KINDS[kind]);
