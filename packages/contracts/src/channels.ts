/** Group chats of agents: a request becomes a task, which the lead hands to a member. */
import { type ConversationMessage, conversationMessage, MESSAGE_STATUSES } from './conversation-message.ts';
import { historyExtentFields } from './conversation-snapshot.ts';
import {
  boolean,
  count,
  type Decoder,
  decoder,
  flag,
  identifier,
  list,
  listing,
  nullable,
  oneOf,
  optional,
  type Predicate,
  prepared,
  REFUSED,
  type Rule,
  record,
  type TypeOf,
  text,
  variants,
  visible,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { isDynamicRecord, isString } from './runtime-values.ts';

/**
 * Times go through the plain text rule with a bound of 80; nothing in this module parses them as
 * dates.
 */
const shortTime = text(80);
const manyIds = list(identifier, 100);

const member = record({ agentId: identifier });
/**
 * Kept as a plain object, not a finished rule, so that the draft, the channel and the summary can
 * spread the same fields. A field added here reaches all three. Spreading carries only the fields:
 * the check that the lead is a member has to be put on again for each record.
 */
const draftFields = {
  name: visible(INPUT_LIMITS.agentName),
  title: text(INPUT_LIMITS.agentTitle),
  instructions: text(INPUT_LIMITS.agentDescription),
  members: list(member, INPUT_LIMITS.agents, { distinct: ({ agentId }) => agentId }),
  leadAgentId: nullable(identifier),
};
const draft = record(draftFields);
export interface ChannelDraft extends TypeOf<typeof draft> {}
/**
 * Compares two fields, so it cannot stand in the rule of either one. A null lead passes even with
 * no members. With members "a" and "b", the lead "b" passes and "c" does not, so taking the lead
 * out of the members means changing `leadAgentId` in the same draft.
 */
const leadIsMember = ({ leadAgentId, members }: ChannelDraft): boolean =>
  leadAgentId === null || members.some(({ agentId }) => agentId === leadAgentId);
/**
 * Does not translate the older shape with a purpose itself. The `save` command wraps this rule in
 * `prepared` for that, and the channel and the summary do the same with their own records.
 */
export const channelDraft: Rule<ChannelDraft> = where<ChannelDraft>(draft, leadIsMember);
export const isChannelDraft: Predicate<ChannelDraft> = channelDraft.is;

/** Older channels had one purpose where there are a title and instructions now. */
export const normalizeChannelDraft = (value: unknown): unknown =>
  isDynamicRecord(value) && 'purpose' in value
    ? { title: '', instructions: isString(value.purpose) ? value.purpose : '', ...value }
    : value;

/**
 * Spread once more into the summary, which therefore needs the same two wrappers as the channel.
 */
const channelFields = { ...draftFields, id: identifier, archived: boolean, revision: count, createdAt: shortTime };
const channelRecord = record(channelFields);
export interface Channel extends TypeOf<typeof channelRecord> {}
/**
 * The normalizer is there for stored or sent channels of the older shape. One with the purpose
 * "Ship it" gets an empty title and the instructions "Ship it". The original value is spread last,
 * so a title or instructions that it already has win over these defaults, and the `purpose` key
 * stays in the result.
 */
export const channel: Rule<Channel> = prepared(where<Channel>(channelRecord, leadIsMember), normalizeChannelDraft);
export const isChannel: Predicate<Channel> = channel.is;

/** A routine's run writes as a member whose id begins with "routine:". */
export const CHANNEL_AUTHOR_KINDS = ['member', 'agent', 'coordinator'] as const;
/**
 * Shared by two shapes: a message's author adds a name to these fields, while a preview nests them
 * and holds the name beside them, as the author there is optional.
 */
const authorFields = { kind: oneOf(CHANNEL_AUTHOR_KINDS), id: identifier };

const preview = record({
  authorName: text(INPUT_LIMITS.accountName),
  author: optional(record(authorFields)),
  status: optional(oneOf(MESSAGE_STATUSES)),
  /** The lead's line that hands a request on. */
  routing: flag,
  text: text(160),
  at: shortTime,
});
export interface ChannelPreview extends TypeOf<typeof preview> {}
export const channelPreview: Rule<ChannelPreview> = preview;
export const isChannelPreview: Predicate<ChannelPreview> = preview.is;

/**
 * Built from the fields and not from the `channel` rule, so neither the lead check nor the
 * normalizer comes along; `channelSummary` applies both again.
 */
const summary = record({
  ...channelFields,
  unreadCount: count,
  activeTasks: count,
  openTasks: optional(count),
  lastMessage: nullable(channelPreview),
  /** The threads in which the members work, by which an agent's question finds its channel. */
  threads: optional(list(record({ agentId: identifier, threadId: identifier }), INPUT_LIMITS.agents)),
});
export interface ChannelSummary extends TypeOf<typeof summary> {}
export const channelSummary: Rule<ChannelSummary> = prepared(where<ChannelSummary>(summary, leadIsMember), normalizeChannelDraft);
export const isChannelSummary: Predicate<ChannelSummary> = channelSummary.is;
export const decodeChannelSummaries: Decoder<ChannelSummary[]> = decoder(
  listing(channelSummary, 'channel'),
  'Invalid channel list response.',
);

const message = record({
  id: identifier,
  channelId: identifier,
  /** The message's place in the channel. */
  sequence: count,
  author: record({ ...authorFields, name: text(INPUT_LIMITS.accountName) }),
  taskId: nullable(identifier),
  superseded: boolean,
  message: conversationMessage,
});
/**
 * Names the type of `message` again, so that users see `ConversationMessage` itself. It must stay
 * assignable to what the rule yields, or the interface no longer compiles.
 */
export interface ChannelMessage extends TypeOf<typeof message> {
  message: ConversationMessage;
}
export const channelMessage: Rule<ChannelMessage> = message;
export const isChannelMessage: Predicate<ChannelMessage> = channelMessage.is;

/**
 * The one source of the states: the type is derived from it and the task's rule checks against it,
 * so a new state is added here alone. Code that switches over the states still has to handle it.
 */
export const CHANNEL_TASK_STATES = ['queued', 'running', 'waiting', 'paused', 'completed', 'failed', 'cancelled'] as const;
export type ChannelTaskState = (typeof CHANNEL_TASK_STATES)[number];
/**
 * Checks the fields one by one, with no `where` around the record, so relations between them, such
 * as a root that equals the task's own id, are not compared here.
 */
const task = record({
  id: identifier,
  channelId: identifier,
  /** The task itself for a person's request, else the request that it comes from. */
  rootTaskId: identifier,
  parentTaskId: nullable(identifier),
  ownerAgentId: nullable(identifier),
  requestMessageId: identifier,
  attachmentDraftIds: manyIds,
  instruction: text(INPUT_LIMITS.messageText),
  expectedResult: text(INPUT_LIMITS.messageText),
  sourceMessageIds: manyIds,
  /** Tasks that must be completed first. */
  dependencies: manyIds,
  resources: list(text(INPUT_LIMITS.path), 64),
  state: oneOf(CHANNEL_TASK_STATES),
  revision: count,
  assignmentCount: count,
  error: nullable(text(INPUT_LIMITS.messageText)),
});
export interface ChannelTask extends TypeOf<typeof task> {}
export const channelTask: Rule<ChannelTask> = task;
export const isChannelTask: Predicate<ChannelTask> = task.is;

export const CHANNEL_PAGE_MESSAGES = 100;
/**
 * `olderCursor` feeds the `beforeSequence` of the next read: a cursor of 41 asks for what lies
 * before 41. The cursor can be null while `beforeSequence` is optional, so a caller has to turn
 * the one into the other.
 */
const page = record({
  channel,
  messages: listing(channelMessage, 'channel message'),
  tasks: listing(channelTask, 'channel task'),
  /** The sequence before which the next older page ends. */
  olderCursor: nullable(count),
  throughSequence: count,
  ...historyExtentFields,
});
export interface ChannelPage extends TypeOf<typeof page> {}
export const decodeChannelPage: Decoder<ChannelPage> = decoder<ChannelPage>(page, 'Invalid channel conversation response.');

const read = record({ channelId: identifier, beforeSequence: optional(count) });
export interface ChannelRead extends TypeOf<typeof read> {}
export const parseChannelRead: Decoder<ChannelRead> = decoder<ChannelRead>(read, 'Provide a valid channel and message cursor.');

/**
 * Plain fields again, spread into the richer commands and used as they are for `archive` and
 * `restore`.
 */
const command = { operationId: identifier, channelId: identifier };
/**
 * One shape for stopping, resuming and reassigning. The recipient is nullable, not optional, so a
 * command without one says null.
 */
const taskCommand = { ...command, taskId: identifier, recipientAgentId: nullable(identifier) };
/**
 * The `type` picks which fields apply. `read` marks a place in the channel, unlike `ChannelRead`,
 * which asks for a page.
 */
const commands = variants('type', {
  /** Makes the channel, unless it is an update. */
  save: { ...command, draft: prepared(channelDraft, normalizeChannelDraft), update: flag },
  archive: command,
  restore: command,
  read: { ...command, throughSequence: count },
  send: {
    ...command,
    text: text(INPUT_LIMITS.messageText),
    recipientAgentId: nullable(identifier),
    replyToMessageId: nullable(identifier),
    attachmentDraftIds: list(identifier, INPUT_LIMITS.attachments),
  },
  stop: taskCommand,
  resume: taskCommand,
  reassign: taskCommand,
});
export type ChannelCommand = TypeOf<typeof commands>;
export const channelCommand: Rule<ChannelCommand> = commands;
/**
 * Reads the rule directly instead of using `decoder`, because there are two different messages to
 * give. `REFUSED` must be ruled out before `type` is looked at. The check for an empty message
 * stands only here, so `channelCommand` on its own takes a blank send.
 */
export const parseChannelCommand: Decoder<ChannelCommand> = (value) => {
  const parsed = commands.read(value);
  if (parsed === REFUSED) throw new Error('Invalid channel command.');
  // Blank text is refused only when nothing is attached: "  " with no attachment throws, and "  "
  // with one passes. Trimming serves the test alone; the text is returned as it was sent.
  const isEmpty = parsed.type === 'send' && parsed.text.trim() === '' && parsed.attachmentDraftIds.length === 0;
  if (isEmpty) throw new Error('Provide a channel message.');
  return parsed;
};
