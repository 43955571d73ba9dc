/** What pages ask about the threads in which agents work beside their chats. */
import {
  type AgentTask,
  type AgentTasksSnapshot,
  agentTask,
  agentTasksSnapshot,
  type ConversationReadState,
  type ConversationSnapshot,
  conversationReadState,
  conversationSnapshot,
} from './conversation-snapshot.ts';
import {
  anyText,
  type Decoder,
  decoder,
  identifier,
  list,
  mapOf,
  optional,
  record,
  type TypeOf,
  text,
  uuid,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

const reference = { agentId: identifier, taskId: identifier };
const task = record(reference);
export interface AgentTaskReference extends TypeOf<typeof task> {}
export const parseAgentTask: Decoder<AgentTaskReference> = decoder<AgentTaskReference>(task, 'Invalid thread request.');

const start = record({
  agentId: identifier,
  text: text(INPUT_LIMITS.messageText),
  attachmentDraftIds: optional(list(identifier, INPUT_LIMITS.attachments)),
  clientMessageId: optional(uuid),
});
export interface StartAgentTask extends TypeOf<typeof start> {}
export const parseStartAgentTask: Decoder<StartAgentTask> = decoder<StartAgentTask>(start, 'Invalid thread start.');

/** A title that cannot be one is refused with words for the person. */
const renaming = record({ ...reference, title: anyText });
export interface RenameAgentTask extends TypeOf<typeof renaming> {}
export const parseRenameAgentTask: Decoder<RenameAgentTask> = decoder<RenameAgentTask>(renaming, 'Invalid thread title request.');

const readMark = record({ ...reference, throughMessageId: identifier });
export interface TaskReadMark extends TypeOf<typeof readMark> {}
export const parseMarkTaskRead: Decoder<TaskReadMark> = decoder<TaskReadMark>(readMark, 'Invalid thread read request.');

const taskReads = record({ reads: mapOf(conversationReadState) });
/** By task. */
export interface TaskReads {
  readonly reads: Record<string, ConversationReadState>;
}
export const decodeTaskReads: Decoder<TaskReads> = decoder<TaskReads>(taskReads, 'Invalid thread read states.');

export const decodeAgentTask: Decoder<AgentTask> = decoder(agentTask, 'Invalid thread.');
export const decodeAgentTasks: Decoder<AgentTasksSnapshot> = decoder(agentTasksSnapshot, 'Invalid threads.');
export const decodeTaskConversation: Decoder<ConversationSnapshot> = decoder(conversationSnapshot, 'Invalid conversation.');
