/** The visible state of one chat, its pages and deltas, and the side tasks of an agent. */
import { providerId } from './agents.ts';
import { type ConversationMessage, conversationMessage } from './conversation-message.ts';
import {
  anyText,
  boolean,
  count,
  filled,
  identifier,
  list,
  listing,
  mapOf,
  merged,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  time,
  variants,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { agentApproval } from './ipc-approvals.ts';
import { attachmentSummary } from './ipc-attachments.ts';
import { type DynamicRecord, isString } from './runtime-values.ts';

/**
 * One bound for two lists: the chats that a single outage names, and the outages that a single
 * snapshot carries.
 */
export const LINK_RECOVERIES = 1000;
const recoveryFields = {
  id: filled(256),
  sourceId: filled(256),
  /** The name shown for what failed. */
  subject: text(256),
  startedAt: count,
  recoveredAt: count,
  targets: list(record({ agentId: filled(256), threadId: nullable(filled(256)) }), LINK_RECOVERIES),
};
/**
 * `layer` picks the shape. Both kinds share `recoveryFields`, but only an outage of a model names
 * the provider it came from.
 */
const recovery = variants('layer', { server: recoveryFields, model: { ...recoveryFields, providerId } });
/** An outage that has ended, kept on the chats that it touched. Times count milliseconds. */
export type LinkRecoveryEvent = TypeOf<typeof recovery>;
/**
 * The record rule looks at each field by itself, so the order of the two times needs this second
 * check. Equal times pass: an outage from 500 to 500 is valid, one from 500 to 499 is not.
 */
export const linkRecoveryEvent: Rule<LinkRecoveryEvent> = where(
  recovery as Rule<LinkRecoveryEvent>,
  (event) => event.recoveredAt >= event.startedAt,
);
export const isLinkRecoveryEvent: Predicate<LinkRecoveryEvent> = linkRecoveryEvent.is;

const snapshotFields = {
  agentId: identifier,
  threadId: nullable(identifier),
  activeTurnId: nullable(identifier),
  /** Sequence of the thread's last event. */
  revision: count,
  /** In display order, oldest first. */
  messages: listing(conversationMessage, 'conversation message'),
  linkRecoveries: optional(list(linkRecoveryEvent, LINK_RECOVERIES)),
  durableApprovals: optional(list(agentApproval)),
};
const snapshot = record(snapshotFields);
/**
 * `messages` is restated with the named message type in place of the one derived from the rule,
 * which is why the rule below needs its cast.
 */
export interface ConversationSnapshot extends TypeOf<typeof snapshot> {
  messages: ConversationMessage[];
}
/** What rides on a snapshot must belong to its chat. */
const ownsItsParts = ({ agentId, threadId, linkRecoveries = [], durableApprovals = [] }: ConversationSnapshot): boolean =>
  linkRecoveries.every(({ targets }) => targets.some((target) => target.agentId === agentId && target.threadId === threadId)) &&
  durableApprovals.every(
    (approval) => approval.kind === 'delegation-budget' && approval.agentId === agentId && approval.threadId === threadId,
  );
/**
 * Adds the check across fields. A recovery may name many chats, but one target must match this
 * snapshot in both agent and thread; a null thread matches only a null thread. A durable approval
 * must match both as well and be of the kind "delegation-budget". Absent lists count as empty and
 * pass.
 */
export const conversationSnapshot: Rule<ConversationSnapshot> = where(snapshot as Rule<ConversationSnapshot>, ownsItsParts);
export const isConversationSnapshot: Predicate<ConversationSnapshot> = conversationSnapshot.is;

/**
 * Each field is checked alone, so whoever builds the record must keep the count and the two
 * message ids in agreement.
 */
const readState = record({
  unreadCount: count,
  firstUnreadMessageId: nullable(identifier),
  throughMessageId: nullable(identifier),
});
export interface ConversationReadState extends TypeOf<typeof readState> {}
export const conversationReadState: Rule<ConversationReadState> = readState;
export const isConversationReadState: Predicate<ConversationReadState> = readState.is;

/**
 * The same bound holds for cursors handed out in pages and for those sent back in an anchor, so a
 * cursor that fitted in a page also fits in the next request.
 */
export const CURSOR_LIMIT = 2048;
/**
 * `oldestAt` is held to being text, not to being a time.
 */
export const historyExtentFields = { olderCount: optional(count), oldestAt: optional(anyText) };
const page = record({
  /** Replied-to messages that are not on the page. */
  references: mapOf(conversationMessage),
  pageInfo: record({ hasOlder: boolean, olderCursor: nullable(text(CURSOR_LIMIT)), ...historyExtentFields }),
  readState: optional(conversationReadState),
});
export interface ConversationPage extends ConversationSnapshot, TypeOf<typeof page> {}
/**
 * Built on `conversationSnapshot` rather than the bare `snapshot` record, so that the ownership
 * check comes along with the fields.
 */
export const conversationPage: Rule<ConversationPage> = merged(conversationSnapshot, page);
export const isConversationPage: Predicate<ConversationPage> = conversationPage.is;

/**
 * "latest" needs nothing more, "before" continues from a cursor such as a page's `olderCursor`,
 * and "around" starts from a message id, for which no cursor is needed.
 */
const anchor = variants('type', { latest: {}, before: { cursor: text(CURSOR_LIMIT) }, around: { messageId: identifier } });
export type PageAnchor = TypeOf<typeof anchor>;
export const pageAnchor: Rule<PageAnchor> = anchor;

/** Only the fields that are there: how much older history is not loaded. */
export const optionalHistoryExtent = (pageInfo: DynamicRecord): { olderCount?: number; oldestAt?: string } => {
  const { olderCount, oldestAt } = pageInfo;
  // Only undefined counts as absent. A wrong value throws instead of being dropped, and so does a
  // null `oldestAt`.
  if (olderCount !== undefined && !count.is(olderCount)) throw new Error('Invalid olderCount.');
  if (oldestAt !== undefined && !isString(oldestAt)) throw new Error('Invalid oldestAt.');
  // Spreading false adds no key, so an absent field stays out of the result instead of appearing
  // as undefined. The comparison with undefined keeps an `olderCount` of 0, which a test for truth
  // would lose.
  return { ...(olderCount !== undefined && { olderCount }), ...(oldestAt !== undefined && { oldestAt }) };
};

/**
 * Unlike a snapshot, a delta must name a thread and a turn. It holds only the new piece, so each
 * must be applied once and in order: "Hel" and then "lo" make "Hello".
 */
export const conversationDeltaFields = {
  agentId: identifier,
  threadId: identifier,
  turnId: identifier,
  messageId: identifier,
  /** The text appended since the previous delta of this message. */
  delta: anyText,
  createdAt: time,
  revision: count,
};
const delta = record(conversationDeltaFields);
export interface ConversationDelta extends TypeOf<typeof delta> {}
export const conversationDelta: Rule<ConversationDelta> = delta;

/**
 * Nullable but not optional: a search page must carry the key even when it has no next cursor.
 */
const cursor = nullable(text(CURSOR_LIMIT));
const messagePage = record({
  results: listing(record({ agentId: identifier, message: conversationMessage, taskId: optional(identifier) }), 'search result'),
  total: count,
  nextCursor: cursor,
});
export interface MessageSearchPage extends TypeOf<typeof messagePage> {}
export const messageSearchPage: Rule<MessageSearchPage> = messagePage;
/**
 * A hit carries the attachment and the id of its message, not the message itself, and the page
 * gives no total.
 */
const filePage = record({
  results: listing(
    record({ agentId: identifier, messageId: identifier, createdAt: time, attachment: attachmentSummary }),
    'file search result',
  ),
  nextCursor: cursor,
});
export interface FileSearchPage extends TypeOf<typeof filePage> {}
export const fileSearchPage: Rule<FileSearchPage> = filePage;

/**
 * Holds a short text of its own, so a list of pins can be shown without loading the messages.
 */
const pin = record({ messageId: identifier, preview: text(200), pinnedAt: time });
export interface MessagePin extends TypeOf<typeof pin> {}
export const messagePin: Rule<MessagePin> = pin;

// Side tasks: chats beside an agent's own, each in its thread.

export const AGENT_TASK_STATES = ['idle', 'queued', 'running', 'closed'] as const;
export const AGENT_TASK_OUTCOMES = ['completed', 'failed', 'interrupted'] as const;
export const AGENT_TASK_HOLDS = [
  'task-limit',
  'agent-restarting',
  'usage-limit',
  'server-busy',
  'one-turn',
  'agent-busy',
] as const;
/**
 * Fields that may not apply are nullable, not optional, so a writer must set each one. No rule
 * ties `state`, `outcome`, `hold` and `closedAt` together; code that changes one has to keep the
 * others in step.
 */
const task = record({
  id: identifier,
  agentId: identifier,
  threadId: identifier,
  origin: oneOf(['user', 'agent']),
  title: text(INPUT_LIMITS.agentTaskTitle),
  state: oneOf(AGENT_TASK_STATES),
  outcome: nullable(oneOf(AGENT_TASK_OUTCOMES)),
  /** Why a queued task waits. */
  hold: nullable(oneOf(AGENT_TASK_HOLDS)),
  activeTurnId: nullable(identifier),
  progress: nullable(text(INPUT_LIMITS.agentTaskProgress)),
  error: nullable(text(INPUT_LIMITS.agentTaskError)),
  queuedMessages: list(record({ deliveryId: identifier, text: text(500), createdAt: time })),
  createdAt: time,
  updatedAt: time,
  closedAt: nullable(time),
});
export interface AgentTask extends TypeOf<typeof task> {}
export const agentTask: Rule<AgentTask> = task;
export const isAgentTask: Predicate<AgentTask> = task.is;
const tasks = record({ agentId: identifier, tasks: listing(agentTask, 'agent task'), limit: count });
export interface AgentTasksSnapshot extends TypeOf<typeof tasks> {}
export const agentTasksSnapshot: Rule<AgentTasksSnapshot> = tasks;

/** The title in one line and within its bound, or null for a value that can't be one. */
export const agentThreadTitle = (value: unknown): string | null => {
  if (!isString(value)) return null;
  // Whitespace is folded before the length is measured, so padding and line breaks don't use up
  // the bound: "  Fix\n\n the  bug " becomes "Fix the bug", 11 characters.
  const title = value.replace(/\s+/g, ' ').trim();
  // A title that is too long is refused, not cut. A value of whitespace alone has become empty by
  // now and gives null too.
  return title.length > 0 && title.length <= INPUT_LIMITS.agentTaskTitle ? title : null;
};

// The state of a link to a host or a model provider.

export const LINK_FAILURE_REASONS = [
  'network',
  'timeout',
  'auth',
  'rate-limit',
  'service',
  'model-unreachable',
  'model-stalled',
  'version-mismatch',
  'unknown',
] as const;
interface LoggedLinkState {
  phase: 'ok' | 'reconnecting' | 'cooldown' | 'failed' | 'recovered';
  layer?: 'server' | 'model';
  reason?: string;
}
/** One line per change of phase or reason, never one per poll. */
export const linkLogLine = (previous: LoggedLinkState, next: LoggedLinkState): string | null => {
  // A change of `layer` alone writes no line.
  if (previous.phase === next.phase && previous.reason === next.reason) return null;
  // The new state names the place unless it is "ok"; then the old state does, so that the end of
  // an outage still tells what had failed. From "failed" on "model" to "ok" this gives "link:
  // model failed -> ok". With no layer to name, the place is "link".
  const place = (next.phase !== 'ok' && next.layer) || (previous.phase !== 'ok' && previous.layer) || 'link';
  return `link: ${place} ${previous.phase} -> ${next.phase}${next.reason ? ` (${next.reason})` : ''}`;
};
