/**
 * Everything that the agent service tells the pages and members. A page that gets an event it cannot read logs its
 * type and re-reads that state: it never drops one silently.
 */
import { agentSummary, hiddenAgent, providerId } from './agents.ts';
import { browserTakeoverRequest } from './browser-requests.ts';
import { conversationChangesFields } from './conversation-changes.ts';
import {
  agentTasksSnapshot,
  conversationDeltaFields,
  conversationPage,
  conversationSnapshot,
  linkRecoveryEvent,
} from './conversation-snapshot.ts';
import {
  anyRecord,
  anyText,
  boolean,
  count,
  filled,
  finite,
  flag,
  identifier,
  list,
  listing,
  literal,
  merged,
  nullable,
  oneOf,
  optional,
  type Predicate,
  position,
  type Rule,
  record,
  requestId,
  type TypeOf,
  text,
  variants,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { agentApproval } from './ipc-approvals.ts';
import { agentPromptQuestion, questionAutoPick } from './prompts.ts';
import { accountUsage, agentStatus } from './provider-status.ts';
import { agentQueueSnapshot } from './queue.ts';
import { agentWait } from './routines.ts';
import { agentBackgroundWork, agentRuntimeSnapshot } from './runtime-snapshot.ts';
import { isDynamicRecord } from './runtime-values.ts';
import { sidebarLayoutSnapshot } from './sidebar-layout.ts';
import { turnProgressStep } from './turn-records.ts';

/** Who started a turn: the sender of its first delivery. */
export const TURN_ORIGINS = ['user', 'agent', 'routine', 'unknown'] as const;
/**
 * Derived from the list, so a new origin is added there and reaches the type and the rule
 * together.
 */
export type TurnOrigin = (typeof TURN_ORIGINS)[number];
const origin = oneOf(TURN_ORIGINS);
/**
 * A plain set of fields, not a rule, so that events can spread it. Those about a turn thus name
 * agent, thread and turn in the same way.
 */
const turn = { agentId: identifier, threadId: identifier, turnId: identifier };

/**
 * This `origin` is a text of up to 2048 characters and has nothing to do with the rule `origin`
 * above, which tells who started a turn.
 */
const geolocation = record({ requestId: identifier, agentId: identifier, tabId: identifier, origin: text(2048) });
export interface GeolocationRequest extends TypeOf<typeof geolocation> {}

/**
 * Each key is a value of `type`, and the fields beside it are what such an event carries: `{ type:
 * 'message-pins-changed', ownerId: 'x' }` fits its entry. One entry gives both the check and the
 * TypeScript type. Some events bring the new state with them, as `queue-changed` does with its
 * snapshot. Others name only what has changed, as `memories-changed` does with the agent's id, and
 * `vault-changed` has no fields at all, so a receiver has to read that state again.
 */
const events = variants('type', {
  conversation: { snapshot: conversationSnapshot },
  'conversation-delta': conversationDeltaFields,
  /** In place of both, for the pages of this computer. */
  'conversation-changed': conversationChangesFields,
  'conversation-page': { page: conversationPage },
  'conversation-invalidated': { agentId: identifier, revision: count },
  'queue-changed': { snapshot: agentQueueSnapshot },
  'turn-started': { ...turn, origin },
  'turn-progress': { ...turn, detail: anyText, step: optional(turnProgressStep) },
  'turn-completed': { ...turn, status: oneOf(['completed', 'failed', 'interrupted']), origin, quiet: flag },
  approval: { approval: agentApproval },
  prompt: {
    requestId,
    ...turn,
    questions: list(agentPromptQuestion, INPUT_LIMITS.promptQuestions),
    autoPick: optional(questionAutoPick),
  },
  'agent-input-resolved': { kind: oneOf(['prompt', 'approval']), requestId, agentId: identifier },
  'browser-takeover-requested': { request: browserTakeoverRequest },
  'browser-takeover-resolved': { requestId, agentId: identifier },
  'geolocation-requested': { request: geolocation as Rule<GeolocationRequest> },
  'geolocation-resolved': { requestId, agentId: identifier },
  'runtime-snapshot': { snapshot: agentRuntimeSnapshot },
  status: { status: agentStatus },
  'usage-changed': { usage: accountUsage },
  'usage-limit-reached': { agentId: identifier, provider: providerId, agentCount: position, resetsAt: nullable(finite) },
  'next-step-suggestion': { ...turn, text: nullable(anyText) },
  error: {
    agentId: optional(identifier),
    code: text(128),
    message: anyText,
    provider: optional(providerId),
    model: optional(text(160)),
  },
  'agents-changed': { agents: listing(agentSummary, 'agent') },
  'hidden-agents-changed': { agents: listing(hiddenAgent, 'hidden agent') },
  'agent-session-settings-changed': { agentId: identifier },
  'agent-access-changed': { revision: count },
  'agent-tasks-changed': { snapshot: agentTasksSnapshot },
  'agent-task-conversation': { taskId: identifier, snapshot: conversationSnapshot },
  'agent-task-conversation-delta': { taskId: identifier, ...conversationDeltaFields },
  'waits-changed': { snapshot: record({ agentId: identifier, waits: listing(agentWait, 'wait', INPUT_LIMITS.agentWaits) }) },
  'message-pins-changed': { ownerId: filled(400) },
  'delegation-changed': { rootMessageId: identifier },
  'routines-changed': { agentId: identifier },
  'routine-flows-changed': { agentId: identifier },
  'memories-changed': { agentId: identifier },
  'skills-changed': { agentId: identifier },
  'channels-changed': { channelId: identifier, revision: count },
  'channel-routines-changed': { channelId: identifier },
  'channel-memories-changed': { channelId: identifier },
  'workflows-changed': { workflowId: identifier },
  'vault-changed': {},
  'sidebar-layout-changed': { layout: sidebarLayoutSnapshot },
  'browser-changed': { tabs: list(anyRecord), activeTabId: nullable(identifier) },
  'browser-control-changed': { sessions: list(anyRecord) },
  'browser-user-control-changed': { tabIds: list(identifier) },
  'browser-page-state-changed': { tabs: list(record({ tabId: identifier, canGoBack: boolean, canGoForward: boolean })) },
});

/**
 * `agentBackgroundWork` is a complete rule and not a set of fields, so it cannot be spread into
 * the table above. It is merged with a record that holds only the `type`, and the event has its
 * fields side by side with it, as the others do.
 */
const backgroundChange = merged(record({ type: literal('background-work-changed') }), agentBackgroundWork);
const recoveryChange = merged(record({ type: literal('link-recovery') }), linkRecoveryEvent);

/**
 * The table's events and the two merged ones form one union, told apart by `type`. Another merged
 * event has to be added here and in `ruleFor`.
 */
export type AgentEvent = TypeOf<typeof events> | TypeOf<typeof backgroundChange> | TypeOf<typeof recoveryChange>;
/**
 * Picks one event's type by its name: `AgentEventOf<'turn-started'>` has the three ids and
 * `origin`. This works because each member of the union has a literal `type`.
 */
export type AgentEventOf<T extends AgentEvent['type']> = Extract<AgentEvent, { type: T }>;

/**
 * Chooses the rule by `type` alone, before the other fields are looked at, so a malformed event is
 * judged by the rule meant for it and not by each in turn. A value that is no record has no type
 * here and goes to the table's rule, like an event with an unknown type.
 */
const ruleFor = (value: unknown): Rule<AgentEvent> => {
  const type = isDynamicRecord(value) ? value.type : undefined;
  if (type === 'background-work-changed') return backgroundChange;
  // The cast widens the table's rule to the whole union, so the compiler does not notice when a
  // merged event lacks its branch here. Such an event would be judged by a table that has no entry
  // for it.
  return type === 'link-recovery' ? recoveryChange : (events as Rule<AgentEvent>);
};
/**
 * Both functions choose the rule afresh for each value and in the same way, so a check and a read
 * of the same event go by the same rule.
 */
export const agentEvent: Rule<AgentEvent> = {
  is: (value): value is AgentEvent => ruleFor(value).is(value),
  read: (value) => ruleFor(value).read(value),
};
/**
 * Can be passed around on its own, since the function does not use `this`.
 */
export const isAgentEvent: Predicate<AgentEvent> = agentEvent.is;

/**
 * The event is checked in full inside its wrapper, so a known server id does not let a malformed
 * event through. `bufferedLive` may be absent, which a reader must tell apart from a wrong type:
 * that is refused.
 */
const scoped = record({ serverId: filled(INPUT_LIMITS.identifier), event: agentEvent, bufferedLive: optional(boolean) });
/** The event with the server that it comes from: "local", or the id of a joined one. */
export interface ScopedAgentEvent extends TypeOf<typeof scoped> {}
export const scopedAgentEvent: Rule<ScopedAgentEvent> = scoped;
export const isScopedAgentEvent: Predicate<ScopedAgentEvent> = scoped.is;
