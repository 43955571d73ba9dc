/** The small view of all agents that a page needs before it opens a chat. Its texts are cut shorter than a chat's. */
import { agentModelChoice, avatarHue, avatarSeed } from './agents.ts';
import { browserTakeoverRequest } from './browser-requests.ts';
import {
  boolean,
  finite,
  flag,
  identifier,
  list,
  listing,
  merged,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  requestId,
  type TypeOf,
  text,
  time,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { mediaCost } from './ipc-approvals.ts';
import { questionAutoPick } from './prompts.ts';

/**
 * 256 × 1,024. The rules below limit texts and lists one by one and do not measure this sum.
 */
export const RUNTIME_SNAPSHOT_BYTES = 262_144;
export const RUNTIME_TEXT = 240;
/**
 * Counts for reading and writing separately, so one approval can show up to six paths.
 */
export const RUNTIME_PATHS = 3;
export const RUNTIME_WORK_ITEMS = 7;
export const RUNTIME_ATTENTION_ITEMS = 4;

/**
 * Spread into prompts, approvals, active turns and delegation approvals; a field added here
 * becomes required in all four.
 */
const place = { agentId: identifier, threadId: identifier, turnId: identifier };
const short = text(RUNTIME_TEXT);

const rosterEntry = record({
  id: identifier,
  name: text(INPUT_LIMITS.agentName),
  notifications: boolean,
  preview: short,
  updatedAt: nullable(time),
  avatarSeed,
  avatarHue: nullable(avatarHue),
  avatarUrl: nullable(text(INPUT_LIMITS.avatarUrl)),
});
export interface AgentRuntimeRosterEntry extends TypeOf<typeof rosterEntry> {}
export const isAgentRuntimeRosterEntry: Predicate<AgentRuntimeRosterEntry> = rosterEntry.is;

/**
 * There is no status for success, so work that ended well has no form here, while failed work can
 * stay listed. The rule does not tie `error` to `failed`; a reader checks both.
 */
const workItem = record({
  id: identifier,
  agentId: identifier,
  turnId: nullable(identifier),
  status: oneOf(['starting', 'running', 'failed']),
  text: short,
  error: nullable(short),
});
export interface RuntimeWorkItem extends TypeOf<typeof workItem> {}
export const isRuntimeWorkItem: Predicate<RuntimeWorkItem> = workItem.is;

const promptQuestion = record({
  id: identifier,
  header: text(80),
  question: short,
  isSecret: boolean,
  multiSelect: optional(boolean),
  options: nullable(list(record({ label: text(120), description: text(120), recommended: flag }), INPUT_LIMITS.promptOptions)),
});
export interface RuntimePromptQuestion extends TypeOf<typeof promptQuestion> {}
export const isRuntimePromptQuestion: Predicate<RuntimePromptQuestion> = promptQuestion.is;
/**
 * Only a pick in the state `counting` fits. A sender leaves the field out in any other state.
 */
const prompt = record({
  requestId,
  ...place,
  questions: list(promptQuestion as Rule<RuntimePromptQuestion>, INPUT_LIMITS.promptQuestions),
  autoPick: optional(where(questionAutoPick, (pick) => pick.state === 'counting')),
});
export interface RuntimePrompt extends TypeOf<typeof prompt> {}
export const runtimePrompt: Rule<RuntimePrompt> = prompt;
export const isRuntimePrompt: Predicate<RuntimePrompt> = prompt.is;

const shortPaths = list(short, RUNTIME_PATHS);
/**
 * The rule cannot tell a short text from one that was cut, nor three paths from the first three of
 * ten. Whoever shortens a value must set `truncated` in the same step, or the person decides on a
 * part without knowing it.
 */
const approval = record({
  requestId,
  ...place,
  kind: oneOf(['command', 'file-change', 'permissions']),
  command: nullable(short),
  cwd: nullable(short),
  reason: nullable(short),
  grantRoot: nullable(short),
  /** Something was cut: read the whole approval before anything is allowed. */
  truncated: boolean,
  permissions: nullable(record({ fileSystem: record({ read: shortPaths, write: shortPaths }), network: boolean })),
  mediaCost: optional(mediaCost),
});
export interface RuntimeApproval extends TypeOf<typeof approval> {}
export const runtimeApproval: Rule<RuntimeApproval> = approval;
export const isRuntimeApproval: Predicate<RuntimeApproval> = approval.is;

export const AGENT_CONTEXT_CATEGORIES = ['system', 'tools', 'mcp', 'agents', 'memory', 'skills', 'messages', 'other'] as const;
export const AGENT_CONTEXT_COMPACTION_REASONS = ['cache-expiry'] as const;
/**
 * Zero and fractions pass; the share in `autoCompactAt` relies on the fractions.
 */
const amount = where(finite, (value) => value >= 0);
/**
 * The limit follows the number of category words and each may occur once, so a new word makes room
 * for its own row.
 */
const categories = list(record({ category: oneOf(AGENT_CONTEXT_CATEGORIES), tokens: amount }), AGENT_CONTEXT_CATEGORIES.length, {
  distinct: (row) => row.category,
});
export type AgentContextCategories = TypeOf<typeof categories>;
export const isAgentContextCategories: Predicate<AgentContextCategories> = categories.is;
/**
 * `windowTokens` is above zero, so dividing by it is defined. The used tokens are not compared
 * with it: 210,000 of 200,000 is valid and gives 1.05, which a display has to cap itself. An
 * `autoCompactAt` of 0.8 would mean 160,000 tokens in that window.
 */
const contextUsage = record({
  usedTokens: amount,
  windowTokens: where(amount, (tokens) => tokens > 0),
  /** The agent program compacts by itself. */
  nativeManaged: boolean,
  estimated: optional(boolean),
  categories: optional(categories),
  /** The share of the window at which the application compacts. */
  autoCompactAt: nullable(where(amount, (share) => share <= 1)),
});
/** How full the context of a conversation is, as its program counts. */
export interface AgentContextUsage extends TypeOf<typeof contextUsage> {}
export const agentContextUsage: Rule<AgentContextUsage> = contextUsage;
/**
 * Usage and compaction can be null independently of each other. `startedAt` is a number here,
 * whereas background work gives a field of the same name as a `time`, so the two cannot be
 * compared directly.
 */
const contextState = record({
  agentId: identifier,
  threadId: identifier,
  usage: nullable(contextUsage),
  compaction: nullable(
    record({
      id: identifier,
      startedAt: amount,
      status: oneOf(['running', 'completed', 'failed']),
      beforeTokens: optional(amount),
      afterTokens: optional(amount),
      expectedMs: optional(amount),
      reason: optional(oneOf(AGENT_CONTEXT_COMPACTION_REASONS)),
    }),
  ),
});
export interface AgentContextState extends TypeOf<typeof contextState> {}
export const agentContextState: Rule<AgentContextState> = contextState;
export const isAgentContextState: Predicate<AgentContextState> = contextState.is;

/** `agent`: a helper, whose steps stand in the chat. */
export const AGENT_BACKGROUND_WORK_KINDS = ['shell', 'monitor', 'mcp', 'agent'] as const;
/**
 * Belongs to a thread and names no turn, since the work may outlast the turn that began it. One
 * entry holds at most 50 items.
 */
const backgroundWork = record({
  agentId: identifier,
  threadId: identifier,
  items: list(record({ id: identifier, kind: oneOf(AGENT_BACKGROUND_WORK_KINDS), title: short, startedAt: time }), 50),
});
/** What an agent program keeps running beside its turns. */
export interface AgentBackgroundWork extends TypeOf<typeof backgroundWork> {}
export const agentBackgroundWork: Rule<AgentBackgroundWork> = backgroundWork;
export const isAgentBackgroundWork: Predicate<AgentBackgroundWork> = backgroundWork.is;

/**
 * Also bounds active turns, latest messages and failed turns, which leaves room for one entry per
 * agent. Only the length is limited; these lists do not demand distinct agents.
 */
const agents = INPUT_LIMITS.agents;
/**
 * Shared by the limits of agents and of single models. Null is valid, so a reader checks for it
 * before working out a remaining time.
 */
const resetsAt = nullable(finite);
/**
 * The optional lists may be missing altogether, which a reader must handle apart from an empty
 * list. An empty pending list does not prove that nobody is waited for: `attentionComplete` has to
 * be true as well.
 */
const snapshot = record({
  agents: list(rosterEntry as Rule<AgentRuntimeRosterEntry>, agents),
  activeTurns: list(record(place), agents),
  work: list(workItem as Rule<RuntimeWorkItem>, RUNTIME_WORK_ITEMS),
  latestMessages: list(record({ agentId: identifier, id: identifier, text: short, createdAt: time }), agents),
  /** False when more waits for the person than the snapshot lists. */
  attentionComplete: boolean,
  pendingPrompts: listing(runtimePrompt, 'pending prompt'),
  pendingApprovals: listing(runtimeApproval, 'pending approval'),
  pendingBrowserTakeovers: listing(browserTakeoverRequest, 'pending browser takeover'),
  pendingDelegationApprovals: optional(listing(record({ requestId, ...place }), 'pending delegation approval')),
  backgroundWork: optional(listing(agentBackgroundWork, 'background work')),
  failedTurns: list(record({ agentId: identifier, turnId: identifier }), agents),
  usageLimits: optional(list(record({ agentId: identifier, resetsAt }))),
  usageLimitedModels: optional(listing(merged(agentModelChoice, record({ resetsAt })), 'usage-limited model')),
  contextStates: optional(listing(agentContextState, 'context state')),
  threadContextStates: optional(listing(agentContextState, 'context state')),
});
export interface AgentRuntimeSnapshot extends TypeOf<typeof snapshot> {}
export const agentRuntimeSnapshot: Rule<AgentRuntimeSnapshot> = snapshot;
export const isAgentRuntimeSnapshot: Predicate<AgentRuntimeSnapshot> = snapshot.is;
