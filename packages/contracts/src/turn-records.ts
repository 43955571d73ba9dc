/** What a chat shows of a turn beside its answer: plan, subagents, steps, trace and changed memories. */
import { cutText } from './clip-text.ts';
import {
  boolean,
  count,
  type Decoder,
  decodeRecord,
  filled,
  finite,
  flag,
  identifier,
  integer,
  list,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { isIdentifier } from './ipc-bounded-values.ts';
import { isBoolean, isOneOf } from './runtime-values.ts';

/**
 * Several of these bounds serve twice: the rules refuse what exceeds them, and the clamp functions
 * shorten reports to fit. Lowering one makes the rules refuse longer records that were valid
 * before.
 */
export const TITLE_LIMIT = 160;
export const AGENT_TYPE_LIMIT = 160;
/**
 * Bounds the model name of a trace too, not only times.
 */
export const TIME_LIMIT = 160;
export const PROMPT_LIMIT = 4000;
export const ERROR_LIMIT = 2000;
export const STEP_TEXT_LIMIT = 500;
export const PLAN_STEP_TEXT_LIMIT = 500;
export const PLAN_EXPLANATION_LIMIT = 2000;
export const PLAN_STEPS = 100;
export const SUBAGENTS = 24;
export const SUBAGENT_STEPS = 40;
export const TRACE_STEPS = 500;
export const MAX_OUTPUT_LINES = 1_000_000;

/** The text within its bound; a blank text becomes empty. */
export const clampText = (value: string, maximum: number): string => (value.trim() === '' ? '' : cutText(value, maximum));
/**
 * Keeps null, and unlike `clampText` does not turn a blank text into an empty one.
 */
const nullableText = (value: string | null, maximum: number): string | null => (value === null ? null : cutText(value, maximum));

export const CONVERSATION_PLAN_STEP_STATUSES = ['pending', 'in_progress', 'completed'] as const;
const planStep = record({
  id: identifier,
  text: filled(PLAN_STEP_TEXT_LIMIT),
  activeText: optional(filled(PLAN_STEP_TEXT_LIMIT)),
  status: oneOf(CONVERSATION_PLAN_STEP_STATUSES),
});
export interface ConversationPlanStep extends TypeOf<typeof planStep> {}
/**
 * A plan has at least one step, so "no plan" is expressed as null and not as an empty list. Step
 * ids must differ within a plan.
 */
const plan = record({
  explanation: nullable(filled(PLAN_EXPLANATION_LIMIT)),
  steps: list(planStep as Rule<ConversationPlanStep>, PLAN_STEPS, { minimum: 1, distinct: (step) => step.id }),
});
export interface ConversationPlan extends TypeOf<typeof plan> {}
export const conversationPlan: Rule<ConversationPlan> = plan;
export const isConversationPlan: Predicate<ConversationPlan> = plan.is;

/** A plan as an agent program reports it. */
export interface ReportedPlan {
  explanation: string | null;
  /**
   * Looser than a stored step: the id may be missing and the status may be any string.
   * `clampConversationPlan` settles both.
   */
  steps: readonly { id?: string; text: string; activeText?: string; status: string }[];
}
/**
 * Fits a report to the bounds of the plan rule instead of refusing it. Null when no step has
 * words.
 */
export const clampConversationPlan = (reported: ReportedPlan): ConversationPlan | null => {
  const steps: ConversationPlanStep[] = [];
  const used = new Set<string>();
  for (const step of reported.steps) {
    // Counts the steps kept, not those read, so blank ones do not use up the hundred places.
    if (steps.length === PLAN_STEPS) break;
    const words = clampText(step.text, PLAN_STEP_TEXT_LIMIT);
    if (!words) continue;
    // A missing or blank id becomes the number of steps kept before it: the third kept step is
    // named "2".
    const named = clampText(step.id ?? '', INPUT_LIMITS.identifier) || String(steps.length);
    // Compared after the cut, since two long ids can become equal by it. With two steps named "a",
    // the second finds one step kept and becomes "step-1".
    const id = used.has(named) ? freeStepId(used, steps.length) : named;
    used.add(id);
    const activeText = clampText(step.activeText ?? '', PLAN_STEP_TEXT_LIMIT);
    const status = isOneOf(step.status, CONVERSATION_PLAN_STEP_STATUSES) ? step.status : 'pending';
    // An empty `activeText` is left out, because the rule takes a filled text or none.
    steps.push({ id, text: words, ...(activeText && { activeText }), status });
  }
  if (steps.length === 0) return null;
  return { explanation: clampText(reported.explanation ?? '', PLAN_EXPLANATION_LIMIT) || null, steps };
};
/** A program may itself have named an earlier step "step-3". */
const freeStepId = (used: ReadonlySet<string>, from: number): string => {
  // Counts up from the given number to the first free name: with "step-1" and "step-2" taken, a
  // start at 1 gives "step-3".
  let number = from;
  while (used.has(`step-${number}`)) number += 1;
  return `step-${number}`;
};

/** The plan that a checklist tells: older hosts send only its text. Null when the text is none. */
export const parseConversationPlanText = (checklist: string): ConversationPlan | null => {
  const lines = checklist.split('\n');
  // A box is one character in brackets, with or without a dash or star before it: "- [x] Build"
  // gives "x" and "Build". A box without words matches too, and its step is dropped later by the
  // clamp.
  const boxes = lines.map((line) => /^\s*(?:[-*]\s+)?\[(.)\](?:\s+(.*))?$/.exec(line));
  const first = boxes.findIndex((box) => box !== null);
  // The search for null starts at the first box. Lines before it are the explanation, but any line
  // after it that is no box, even an empty last one, means the text is no checklist.
  if (first === -1 || boxes.includes(null, first)) return null;
  // "Goal", "- [x] A", "- [ ] B" gives the explanation "Goal", a completed step "0" and a pending
  // step "1". Only "x" counts as completed, and no mark yields `in_progress`.
  return clampConversationPlan({
    explanation: lines.slice(0, first).join('\n').trim(),
    steps: boxes.slice(first).map((box, index) => ({
      id: String(index),
      text: box?.[2] ?? '',
      status: box?.[1] === 'x' ? 'completed' : 'pending',
    })),
  });
};

export const CONVERSATION_SUBAGENT_STATUSES = ['running', 'completed', 'failed', 'stopped'] as const;
export const CONVERSATION_SUBAGENT_STEP_KINDS = ['thinking', 'text', 'read', 'search', 'edit', 'command', 'web', 'tool'] as const;
const subagentStep = record({ id: identifier, kind: oneOf(CONVERSATION_SUBAGENT_STEP_KINDS), text: filled(STEP_TEXT_LIMIT) });
export interface ConversationSubagentStep extends TypeOf<typeof subagentStep> {}
export const isConversationSubagentStep: Predicate<ConversationSubagentStep> = subagentStep.is;
const subagent = record({
  id: identifier,
  title: text(TITLE_LIMIT),
  agentType: nullable(text(AGENT_TYPE_LIMIT)),
  prompt: nullable(text(PROMPT_LIMIT)),
  status: oneOf(CONVERSATION_SUBAGENT_STATUSES),
  startedAt: text(TIME_LIMIT),
  endedAt: nullable(text(TIME_LIMIT)),
  steps: list(subagentStep as Rule<ConversationSubagentStep>, SUBAGENT_STEPS),
  error: nullable(text(ERROR_LIMIT)),
  /** Runs on after the turn. */
  background: flag,
});
export interface ConversationSubagent extends TypeOf<typeof subagent> {}
export const conversationSubagent: Rule<ConversationSubagent> = subagent;
export const isConversationSubagent: Predicate<ConversationSubagent> = subagent.is;
export const conversationSubagents: Rule<ConversationSubagent[]> = list(conversationSubagent, SUBAGENTS, {
  distinct: (agent) => agent.id,
});
export const isConversationSubagents: Predicate<ConversationSubagent[]> = conversationSubagents.is;

/**
 * Fits reported subagents to the bounds of the list rule, keeping the first 24 usable ones in
 * their order. Null when none is left.
 */
export const clampConversationSubagents = (reported: readonly ConversationSubagent[]): ConversationSubagent[] | null => {
  const kept = new Map<string, ConversationSubagent>();
  for (const agent of reported) {
    if (kept.size === SUBAGENTS) break;
    // An unusable id is dropped and not replaced, as happens with plan steps. Of two subagents
    // with the same id the first stays, because the list rule wants distinct ids.
    if (!isIdentifier(agent.id) || kept.has(agent.id)) continue;
    // Steps are filtered before they are cut to the last 40, so blank ones take no place from real
    // ones. Of 50 usable steps, the 11th to the 50th remain.
    const steps = agent.steps
      .map(({ id, kind, text: words }) => ({ id, kind, text: clampText(words, STEP_TEXT_LIMIT) }))
      .filter((step) => step.text && isIdentifier(step.id));
    // Built field by field, so extra properties of the report are not carried along. `background`
    // is present only when it is true.
    kept.set(agent.id, {
      id: agent.id,
      title: clampText(agent.title, TITLE_LIMIT),
      agentType: nullableText(agent.agentType, AGENT_TYPE_LIMIT),
      prompt: nullableText(agent.prompt, PROMPT_LIMIT),
      status: agent.status,
      startedAt: agent.startedAt.slice(0, TIME_LIMIT),
      endedAt: nullableText(agent.endedAt, TIME_LIMIT),
      steps: steps.slice(-SUBAGENT_STEPS),
      error: nullableText(agent.error, ERROR_LIMIT),
      ...(agent.background && { background: true as const }),
    });
  }
  return kept.size === 0 ? null : [...kept.values()];
};

/**
 * A new name needs a default below, and `decodeReadyToolSettings` then refuses settings that were
 * written without it. The trace rule takes its `tool` values from here as well.
 */
export const READY_TOOL_NAMES = ['read_page', 'csv_table', 'search_files', 'image_convert'] as const;
export type ReadyToolName = (typeof READY_TOOL_NAMES)[number];
export type ReadyToolSettings = Record<ReadyToolName, boolean>;
export const DEFAULT_READY_TOOL_SETTINGS: ReadyToolSettings = {
  read_page: true,
  csv_table: true,
  search_files: true,
  image_convert: true,
};
/**
 * Each known tool must be present as a boolean: a missing one throws and does not fall back to its
 * default. Unknown names are left out of the result.
 */
export const decodeReadyToolSettings: Decoder<ReadyToolSettings> = (value) => {
  const settings = decodeRecord(value, 'ready tool settings');
  // A copy, because the loop writes into it and the defaults are shared.
  const result = { ...DEFAULT_READY_TOOL_SETTINGS };
  for (const name of READY_TOOL_NAMES) {
    const on = settings[name];
    if (!isBoolean(on)) throw new Error('Invalid ready tool settings.');
    result[name] = on;
  }
  return result;
};

export const CONVERSATION_TRACE_ACTIONS = ['message', 'command', 'read', 'search', 'edit', 'web', 'tool'] as const;
export type TraceAction = (typeof CONVERSATION_TRACE_ACTIONS)[number];
const recipients = optional(list(identifier, INPUT_LIMITS.messageRecipients));
const progressStep = record({
  itemId: identifier,
  action: oneOf(CONVERSATION_TRACE_ACTIONS),
  toolName: text(64),
  target: optional(text(500)),
  command: optional(text(500)),
  recipientAgentIds: recipients,
  completed: boolean,
  failed: flag,
  declined: flag,
});
/** One tool step of a running turn. */
export interface TurnProgressStep extends TypeOf<typeof progressStep> {}
export const turnProgressStep: Rule<TurnProgressStep> = progressStep;
export const isTurnProgressStep: Predicate<TurnProgressStep> = progressStep.is;

export const CONVERSATION_TRACE_STEP_KINDS = ['tool', 'reasoning', 'message'] as const;
/**
 * Covers reasoning and messages besides tools, so `action` and `toolName` are optional here but
 * required in a progress step. The low bound of `exitCode` lets negative codes such as -1 through.
 */
const traceStep = record({
  id: identifier,
  kind: oneOf(CONVERSATION_TRACE_STEP_KINDS),
  startedAt: text(TIME_LIMIT),
  endedAt: nullable(text(TIME_LIMIT)),
  text: optional(text(500)),
  command: optional(text(500)),
  target: optional(text(500)),
  detail: optional(text(500)),
  action: optional(oneOf(CONVERSATION_TRACE_ACTIONS)),
  toolName: optional(text(64)),
  tool: optional(oneOf(READY_TOOL_NAMES)),
  recipientAgentIds: recipients,
  failed: flag,
  /** Beside `failed`: it never ran, because the person did not allow it. */
  declined: flag,
  exitCode: optional(integer(Number.MIN_SAFE_INTEGER)),
  outputLines: optional(integer(0, MAX_OUTPUT_LINES)),
});
export interface ConversationTraceStep extends TypeOf<typeof traceStep> {}
export const isConversationTraceStep: Predicate<ConversationTraceStep> = traceStep.is;
/**
 * More than 500 steps are refused, not cut, and step ids need not differ. The cost may be missing,
 * null or a finite number from zero up: 0 passes, -0.01 does not.
 */
const trace = record({
  startedAt: text(TIME_LIMIT),
  endedAt: nullable(text(TIME_LIMIT)),
  steps: list(traceStep as Rule<ConversationTraceStep>, TRACE_STEPS),
  tokens: optional(count),
  costUsd: optional(nullable(where(finite, (dollars) => dollars >= 0))),
  model: optional(text(TIME_LIMIT)),
});
/** Everything that a finished turn did. */
export interface ConversationTurnTrace extends TypeOf<typeof trace> {}
export const conversationTurnTrace: Rule<ConversationTurnTrace> = trace;
export const isConversationTurnTrace: Predicate<ConversationTurnTrace> = trace.is;

export const CONVERSATION_MEMORY_CHANGE_ACTIONS = ['saved', 'updated', 'forgotten', 'notChanged'] as const;
/**
 * Fields are checked one by one: nothing here ties `previousText` to a particular action.
 */
const memoryChange = record({
  memoryId: identifier,
  action: oneOf(CONVERSATION_MEMORY_CHANGE_ACTIONS),
  text: text(INPUT_LIMITS.agentMemoryText),
  previousText: optional(text(INPUT_LIMITS.agentMemoryText)),
});
export interface ConversationMemoryChange extends TypeOf<typeof memoryChange> {}
export const conversationMemoryChange: Rule<ConversationMemoryChange> = memoryChange;
export const isConversationMemoryChange: Predicate<ConversationMemoryChange> = memoryChange.is;
