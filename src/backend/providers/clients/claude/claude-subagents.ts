/**
 * Claude's subagents, put together from what its program tells: the call that starts one, the subagent's own messages, the
 * call's result, and records about those that work on in the background after their turn.
 */
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import {
  type ConversationSubagent,
  type ConversationSubagentStep,
  clampConversationSubagents,
} from '@tevu/contracts/turn-records';
import { endSubagent, newSubagent, pushSubagentStep, reportSubagent } from '../subagents.ts';

interface SubagentTurn {
  /** In the order in which they began. */
  readonly subagents: ConversationSubagent[];
  ended: boolean;
}
/** Of one session. A subagent has the id of the call that started it. */
export interface ClaudeSubagentState {
  readonly turns: Map<string, SubagentTurn>;
  /** Call to turn. */
  readonly turnOf: Map<string, string>;
  /** The program's task id to the call. */
  readonly toolOfTask: Map<string, string>;
}
export const newClaudeSubagentState = (): ClaudeSubagentState => ({
  turns: new Map(),
  turnOf: new Map(),
  toolOfTask: new Map(),
});

export interface SubagentUpdate {
  readonly turnId: string;
  readonly subagents: readonly ConversationSubagent[];
}

const SUBAGENT_TOOLS: readonly string[] = ['Agent', 'Task'];

type StepContent = Pick<ConversationSubagentStep, 'kind' | 'text'>;
const STEPS: Readonly<Record<string, readonly [StepContent['kind'], ...string[]]>> = {
  Read: ['read', 'file_path', 'notebook_path'],
  NotebookRead: ['read', 'file_path', 'notebook_path'],
  Grep: ['search', 'pattern'],
  Glob: ['search', 'pattern'],
  Edit: ['edit', 'file_path', 'notebook_path'],
  MultiEdit: ['edit', 'file_path', 'notebook_path'],
  Write: ['edit', 'file_path', 'notebook_path'],
  NotebookEdit: ['edit', 'file_path', 'notebook_path'],
  Bash: ['command', 'command'],
  WebSearch: ['web', 'query'],
  WebFetch: ['web', 'url'],
};
export const subagentToolStep = (name: string, input: unknown): StepContent => {
  const [kind, ...keys] = Object.hasOwn(STEPS, name) ? (STEPS[name] ?? []) : [];
  if (kind === undefined) return { kind: 'tool', text: name };
  const given = isDynamicRecord(input) ? input : {};
  return { kind, text: keys.map((key) => given[key]).find(isString) ?? '' };
};

const subagentOf = (state: ClaudeSubagentState, toolUseId: unknown): ConversationSubagent | null => {
  const turnId = isString(toolUseId) ? state.turnOf.get(toolUseId) : undefined;
  const turn = turnId === undefined ? undefined : state.turns.get(turnId);
  return turn?.subagents.find(({ id }) => id === toolUseId) ?? null;
};

/** The list of the turn as it is now. A turn that is over, with nothing that still runs, is forgotten. */
const change = (state: ClaudeSubagentState, turnId: string | undefined): SubagentUpdate | null => {
  const turn = turnId === undefined ? undefined : state.turns.get(turnId);
  if (turnId === undefined || turn === undefined) return null;
  const subagents = clampConversationSubagents(turn.subagents) ?? [];
  if (turn.ended && turn.subagents.every(({ status }) => status !== 'running')) {
    state.turns.delete(turnId);
    for (const { id } of turn.subagents) state.turnOf.delete(id);
    for (const [taskId, toolUseId] of state.toolOfTask) if (!state.turnOf.has(toolUseId)) state.toolOfTask.delete(taskId);
  }
  return { turnId, subagents };
};
const changeOf = (state: ClaudeSubagentState, { id }: ConversationSubagent): SubagentUpdate | null =>
  change(state, state.turnOf.get(id));

export interface ToolCall {
  readonly id: string;
  readonly name: string;
  readonly input: unknown;
}
/** A call of the main agent. */
export const foldClaudeSubagentCall = (
  state: ClaudeSubagentState,
  turnId: string,
  { id, name, input }: ToolCall,
  time: string,
): SubagentUpdate | null => {
  if (!SUBAGENT_TOOLS.includes(name) || state.turnOf.has(id)) return null;
  const given: DynamicRecord = isDynamicRecord(input) ? input : {};
  const agentType = isString(given.subagent_type) ? given.subagent_type : null;
  const subagent = newSubagent({
    id,
    title: isString(given.description) ? given.description : (agentType ?? ''),
    agentType,
    prompt: isString(given.prompt) ? given.prompt : null,
    startedAt: time,
    ...(given.run_in_background === true && { background: true }),
  });
  const turn = state.turns.get(turnId) ?? { subagents: [], ended: false };
  turn.subagents.push(subagent);
  state.turns.set(turnId, turn);
  state.turnOf.set(id, turnId);
  return change(state, turnId);
};

const stepOf = (block: unknown, ownId: string): ConversationSubagentStep | null => {
  if (!isDynamicRecord(block)) return null;
  const { type, id, name, text, thinking, input } = block;
  if (type === 'thinking' && isString(thinking)) return { id: ownId, kind: 'thinking', text: thinking };
  if (type === 'text' && isString(text)) return { id: ownId, kind: 'text', text };
  return type === 'tool_use' && isString(name) ? { id: isString(id) ? id : ownId, ...subagentToolStep(name, input) } : null;
};

/** A message of a subagent, which names the call that started it. */
export const foldClaudeSubagentMessage = (
  state: ClaudeSubagentState,
  parentToolUseId: string,
  messageId: string,
  message: unknown,
): SubagentUpdate | null => {
  const subagent = subagentOf(state, parentToolUseId);
  if (subagent === null || !isDynamicRecord(message) || !Array.isArray(message.content)) return null;
  const steps = message.content.flatMap((block, position) => stepOf(block, `${messageId}:${position}`) ?? []);
  const added = steps.filter((step) => pushSubagentStep(subagent, step));
  return added.length === 0 ? null : changeOf(state, subagent);
};

/** The result of the call, which the main agent reads. */
export const foldClaudeSubagentResult = (
  state: ClaudeSubagentState,
  toolUseId: string,
  { result, isError, text }: { readonly result: unknown; readonly isError: boolean; readonly text: string },
  time: string,
): SubagentUpdate | null => {
  const subagent = subagentOf(state, toolUseId);
  if (subagent === null) return null;
  if (isError) {
    // No task was started, so nothing else would end it.
    endSubagent(subagent, 'failed', time, text);
    return changeOf(state, subagent);
  }
  if (isDynamicRecord(result) && (result.isAsync === true || result.status === 'async_launched')) subagent.background = true;
  if (subagent.background) return null;
  reportSubagent(subagent, text);
  endSubagent(subagent, 'completed', time);
  return changeOf(state, subagent);
};

/** The program's own record of a subagent; it comes after the turn too. */
export const foldClaudeTaskMessage = (state: ClaudeSubagentState, message: unknown, time: string): SubagentUpdate | null => {
  if (!isDynamicRecord(message) || message.type !== 'system') return null;
  const { subtype, task_id: taskId, tool_use_id: toolUseId, status, patch } = message;
  if (subtype === 'task_started' && isString(taskId) && isString(toolUseId) && state.turnOf.has(toolUseId)) {
    state.toolOfTask.set(taskId, toolUseId);
  }
  const subagent = subagentOf(state, toolUseId ?? (isString(taskId) ? state.toolOfTask.get(taskId) : undefined));
  if (subagent === null) return null;
  if (subtype === 'task_started' || subtype === 'task_updated') {
    const isBackground = message.is_backgrounded === true || (isDynamicRecord(patch) && patch.is_backgrounded === true);
    if (!isBackground || subagent.background) return null;
    subagent.background = true;
    return changeOf(state, subagent);
  }
  if (subtype !== 'task_notification') return null;
  const summary = isString(message.summary) ? message.summary : '';
  if (status === 'completed') {
    reportSubagent(subagent, summary);
    endSubagent(subagent, 'completed', time);
  } else endSubagent(subagent, status === 'failed' ? 'failed' : 'stopped', time, summary || null);
  return changeOf(state, subagent);
};

const stopAll = (state: ClaudeSubagentState, turnId: string, time: string, withBackground: boolean): SubagentUpdate | null => {
  const turn = state.turns.get(turnId);
  if (turn === undefined) return null;
  turn.ended = true;
  const stopped = turn.subagents.filter(
    (subagent) => (withBackground || !subagent.background) && endSubagent(subagent, 'stopped', time),
  );
  const update = change(state, turnId);
  return stopped.length === 0 ? null : update;
};
/** Those in the background work on. */
export const endClaudeSubagentTurn = (state: ClaudeSubagentState, turnId: string, time: string): SubagentUpdate | null =>
  stopAll(state, turnId, time, false);
/** The program has ended, and with it all of them. */
export const stopClaudeSubagents = (state: ClaudeSubagentState, time: string): SubagentUpdate[] =>
  [...state.turns.keys()].flatMap((turnId) => stopAll(state, turnId, time, true) ?? []);
