/** The plan that Claude keeps with its own tools. Only calls of the main agent count: a subagent has a plan of its own. */
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ConversationPlanStep } from '@tevu/contracts/turn-records';
import type { ToolCall } from './claude-subagents.ts';

export interface PlanEntry {
  readonly step: string;
  readonly status: ConversationPlanStep['status'];
  readonly activeText?: string;
}
export interface ClaudePlanState {
  /** In the order of the plan. */
  readonly steps: Map<string, PlanEntry>;
  /** Calls that made a step whose task id is still to come. */
  readonly creates: Set<string>;
}
export const newClaudePlanState = (): ClaudePlanState => ({ steps: new Map(), creates: new Set() });
export const startClaudePlanTurn = ({ steps, creates }: ClaudePlanState): void => {
  steps.clear();
  creates.clear();
};

export const planStepStatus = (status: unknown): PlanEntry['status'] => {
  if (status === 'inProgress' || status === 'in_progress') return 'in_progress';
  return status === 'completed' ? 'completed' : 'pending';
};

const entryOf = (step: string, status: unknown, activeText: unknown): PlanEntry => ({
  step,
  status: planStepStatus(status),
  ...(isString(activeText) && { activeText }),
});

type PlanTool = (state: ClaudePlanState, callId: string, input: DynamicRecord) => boolean;
const PLAN_TOOLS: Readonly<Record<string, PlanTool>> = {
  TodoWrite: (state, _callId, { todos }) => {
    if (!Array.isArray(todos)) return false;
    startClaudePlanTurn(state);
    for (const [position, todo] of todos.entries()) {
      if (!isDynamicRecord(todo) || !isString(todo.content)) continue;
      state.steps.set(`todo-${position}`, entryOf(todo.content, todo.status, todo.activeForm));
    }
    return true;
  },
  TaskCreate: ({ steps, creates }, callId, { subject, activeForm }) => {
    if (!isString(subject)) return false;
    steps.set(callId, entryOf(subject, 'pending', activeForm));
    creates.add(callId);
    return true;
  },
  TaskUpdate: ({ steps }, _callId, { taskId, subject, status, activeForm }) => {
    const known = isString(taskId) ? steps.get(taskId) : undefined;
    const step = isString(subject) ? subject : known?.step;
    if (!isString(taskId) || step === undefined) return false;
    if (status === 'deleted') steps.delete(taskId);
    else steps.set(taskId, entryOf(step, status ?? known?.status, isString(activeForm) ? activeForm : known?.activeText));
    return true;
  },
};

/** The whole plan when the call changed it, else null. */
export const foldClaudePlanCall = (state: ClaudePlanState, { id, name, input }: ToolCall): PlanEntry[] | null => {
  const fold = Object.hasOwn(PLAN_TOOLS, name) ? PLAN_TOOLS[name] : undefined;
  return fold?.(state, id, isDynamicRecord(input) ? input : {}) ? [...state.steps.values()] : null;
};

/** From its result on, a step goes by its task id. It keeps its place. */
export const foldClaudePlanResult = (state: ClaudePlanState, toolUseId: string, result: unknown, text: string): void => {
  if (!state.creates.delete(toolUseId) || !state.steps.has(toolUseId)) return;
  const task = isDynamicRecord(result) ? result.task : null;
  const taskId = isDynamicRecord(task) && isString(task.id) ? task.id : /#(\d+)/.exec(text)?.[1];
  if (taskId === undefined || taskId === toolUseId) return;
  const steps = [...state.steps].map(([id, entry]) => [id === toolUseId ? taskId : id, entry] as const);
  state.steps.clear();
  for (const [id, entry] of steps) state.steps.set(id, entry);
};
