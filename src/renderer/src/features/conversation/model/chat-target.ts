/** Which chat something belongs to. Drafts, messages on their way, failures, history and sidebar all know a chat by this. */
import { identifier, oneOf, prepared, type Rule, record, type TypeOf, variants } from '@tevu/contracts/decoder-kit';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { type ConversationRights, conversationRights } from '@tevu/ui/features/conversation/conversation-rights.ts';

const entry = record({ kind: oneOf(['agent', 'channel', 'person']), id: identifier });
/** A chat of the shown server that the sidebar lists and the window can open. A person is a member of the server's team. */
export interface ChatEntry extends Readonly<TypeOf<typeof entry>> {}

const place = { serverId: identifier, id: identifier };
const target = variants('kind', {
  agent: place,
  channel: place,
  person: place,
  /** A side thread of an agent; one that has not begun yet is "draft". */
  thread: { ...place, agentId: identifier },
});
/** A chat on whichever server. */
export type ChatTarget = Readonly<TypeOf<typeof target>>;
/** The chat that an agent has as its own: only it has a queue of messages that can be changed. */
export type AgentChatTarget = Extract<ChatTarget, { kind: 'agent' }>;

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
