/** What an agent did on the way to its answer. */
import {
  type ConversationMemoryChange,
  type ConversationTraceStep,
  type ConversationTurnTrace,
  TRACE_STEPS,
  type TraceAction,
} from '@tevu/contracts/turn-records';
import type { AgentMessage } from '../../model/agent-message.ts';
import { isSameValue, plainRecord } from '../../model/stored-record.ts';
import type { TurnStepLine } from '../../model/turn-step-lines.ts';

export interface ToolStep {
  readonly kind: 'tool';
  readonly id: string;
  readonly action: TraceAction;
  readonly toolName: string;
  readonly target?: string | undefined;
  /** Its first line. */
  readonly command?: string | undefined;
  readonly recipientAgentIds?: readonly string[] | undefined;
  readonly status: 'running' | 'failed' | 'declined' | 'done';
  readonly durationMs?: number | undefined;
  /** In milliseconds. */
  readonly endedAt?: number | undefined;
}
export type TurnStep =
  | ToolStep
  /** `text` of a progress step and of a summary comes from the host, in English. */
  | { readonly kind: 'thinking' | 'progress' | 'memory-summary'; readonly id: string; readonly text: string }
  | { readonly kind: 'memory'; readonly id: string; readonly change: ConversationMemoryChange };

export interface TurnFacts {
  readonly durationMs: number;
  /** Steps and subagents. */
  readonly failed: number;
  /** More steps were made than the host keeps, so more may have failed. */
  readonly isCapped: boolean;
}

/** The rows of a chat that tell of one turn. */
export interface TurnRows {
  thinking?: AgentMessage;
  memory?: AgentMessage;
  subagents?: AgentMessage;
  /** The first thing that the agent said: its steps stand above it. */
  answer?: AgentMessage;
  /** The last thing that anybody said in it. */
  last?: AgentMessage;
  isInterrupted?: boolean;
  startedAt: string;
  trace?: ConversationTurnTrace;
}

export const rowsByTurn = (messages: readonly AgentMessage[]): ReadonlyMap<string, TurnRows> => {
  const turns = new Map<string, TurnRows>();
  for (const row of messages) {
    const { turnId, kind, author, createdAt, trace, status } = plainRecord(row);
    if (turnId === undefined) continue;
    const turn: TurnRows = turns.get(turnId) ?? { startedAt: createdAt };
    turns.set(turnId, turn);
    if (kind === 'thinking') turn.thinking = row;
    else if (kind === 'memory-changes') turn.memory = row;
    else if (kind === 'subagents') turn.subagents = row;
    else if (kind === 'text') {
      if (author === 'agent') turn.answer ??= row;
      turn.last = row;
      if (status === 'interrupted') turn.isInterrupted = true;
    }
    if (trace) turn.trace = trace;
  }
  return turns;
};

interface TimedStep {
  readonly at: number;
  readonly step: TurnStep;
}

const times = (values: readonly (string | null | undefined)[]): readonly number[] =>
  values.map((value) => Date.parse(value ?? '')).filter(Number.isFinite);

const firstLine = (command: string | undefined): string | undefined => command?.split('\n', 1)[0];
const lasted = (start: number, end: number | undefined): number | undefined =>
  end === undefined ? undefined : Math.max(0, end - start);

type ToolWork = Pick<ToolStep, 'action' | 'toolName' | 'target' | 'command' | 'recipientAgentIds'>;
const toolStep = (id: string, at: number, work: ToolWork, status: ToolStep['status'], endedAt?: number): TimedStep => ({
  at,
  step: {
    kind: 'tool',
    id,
    action: work.action,
    toolName: work.toolName,
    target: work.target,
    command: firstLine(work.command),
    recipientAgentIds: work.recipientAgentIds,
    status,
    durationMs: lasted(at, endedAt),
    endedAt,
  },
});

/** What the person did not allow never ran, so nothing failed. */
const outcomeOf = ({ failed, declined }: { readonly failed?: boolean; readonly declined?: boolean }): ToolStep['status'] =>
  declined ? 'declined' : failed ? 'failed' : 'done';

const liveStep = ({ id, text, at, tool }: TurnStepLine): TimedStep => {
  if (!tool) return { at, step: { kind: 'progress', id, text } };
  return toolStep(id, at, tool, tool.running ? 'running' : outcomeOf(tool), tool.endedAt);
};

/** A tool step as the host has stored it. The thoughts come from their own row. */
const storedStep = (step: ConversationTraceStep): readonly TimedStep[] => {
  const at = Date.parse(step.startedAt);
  if (step.kind !== 'tool' || Number.isNaN(at)) return [];
  const { id, action, toolName, text = '' } = step;
  if (action === undefined || toolName === undefined) {
    return text.trim() === '' ? [] : [{ at, step: { kind: 'progress', id, text } }];
  }
  const [endedAt] = times([step.endedAt]);
  return [toolStep(id, at, { ...step, action, toolName }, outcomeOf(step), endedAt)];
};

const timedSteps = (turn: TurnRows, lines: readonly TurnStepLine[]): readonly TimedStep[] => {
  const { items = [], itemIds = [], itemCreatedAt = [] } = turn.thinking ?? {};
  const thoughts = items.flatMap((text, index): readonly TimedStep[] =>
    text.trim() === ''
      ? []
      : [{ at: Date.parse(itemCreatedAt[index] ?? ''), step: { kind: 'thinking', id: itemIds[index] ?? `${index}`, text } }],
  );
  // Live steps are gone after a restart; then the stored ones are there.
  const tools = lines.length > 0 ? lines.map(liveStep) : (turn.trace?.steps ?? []).flatMap(storedStep);
  return [...thoughts, ...tools].sort((one, other) => one.at - other.at);
};

const memorySteps = ({ memory }: TurnRows): readonly TurnStep[] => {
  if (!memory) return [];
  const { id, memoryChanges, body } = memory;
  if (!memoryChanges) return [{ kind: 'memory-summary', id, text: body }];
  return memoryChanges.map((change, index) => ({ kind: 'memory', id: `${id}:${index}`, change }));
};

export const stepsOf = (turn: TurnRows, lines: readonly TurnStepLine[] = []): readonly TurnStep[] => [
  ...timedSteps(turn, lines).map(({ step }) => step),
  ...memorySteps(turn),
];

/** Whoever shows the steps need not draw them again. */
export const isSameSteps: (one: readonly TurnStep[], other: readonly TurnStep[]) => boolean = isSameValue;

export const factsOf = (turn: TurnRows, lines: readonly TurnStepLine[] = []): TurnFacts => {
  const { trace, answer } = turn;
  const subagents = turn.subagents?.subagents ?? [];
  const stepTimes = timedSteps(turn, lines).map(({ at }) => at);
  // The first row can be older than the turn: it waited in the queue.
  const [began = Date.parse(turn.startedAt)] = times([trace?.startedAt]);
  const start = Math.min(began, ...stepTimes, ...times(subagents.map(({ startedAt }) => startedAt)));
  const ends = times([answer?.createdAt, trace?.endedAt, ...subagents.map(({ endedAt }) => endedAt)]);
  return {
    durationMs: Math.max(start, ...stepTimes.slice(-1), ...ends) - start,
    failed:
      (trace?.steps.filter((step) => outcomeOf(step) === 'failed').length ?? 0) +
      subagents.filter(({ status }) => status === 'failed').length,
    isCapped: (trace?.steps.length ?? 0) >= TRACE_STEPS,
  };
};
