/** Lists of tasks that an agent works through one by one. */
import {
  anyText,
  boolean,
  count,
  identifier,
  oneOf,
  optional,
  type Predicate,
  position,
  type Rule,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';

const scope = record({ hostId: identifier, spaceId: identifier, principalId: identifier });
/** Whose queues they are. */
export interface TaskQueueScope extends TypeOf<typeof scope> {}
export const taskQueueScope: Rule<TaskQueueScope> = scope;
export const isScope: Predicate<TaskQueueScope> = scope.is;

const queue = record({ queueId: identifier, patchLabel: text(120), revision: count, total: count, waiting: count });
export interface TaskQueue extends TypeOf<typeof queue> {}
export const taskQueue: Rule<TaskQueue> = queue;
export const isQueue: Predicate<TaskQueue> = queue.is;

export const runStates = ['running', 'waiting_for_event', 'paused', 'stopping', 'stopped', 'exhausted'] as const;
export type TaskQueueRunState = (typeof runStates)[number];
/** What a run can be right after a person paused, resumed or stopped it. */
export const controlStates = ['running', 'waiting_for_event', 'paused', 'stopping', 'stopped'] as const;
/** What a run can be right after one of its attempts was judged. */
export const reviewStates = runStates;
const run = record({
  runId: identifier,
  executorId: identifier,
  state: oneOf(runStates),
  total: count,
  succeeded: count,
  failed: count,
  currentItemId: optional(identifier),
});
export interface TaskQueueRun extends TypeOf<typeof run> {}
export const taskQueueRun: Rule<TaskQueueRun> = run;
export const isRun: Predicate<TaskQueueRun> = run.is;

export const itemStates = ['waiting', 'running', 'waiting_for_event', 'needs_review', 'failed', 'succeeded'] as const;
const review = record({ runId: identifier, attemptId: identifier, settled: boolean, canRetry: boolean });
const item = record({
  itemId: identifier,
  title: anyText,
  brief: anyText,
  /** One of `itemStates`; newer hosts may know more. */
  state: anyText,
  executorId: optional(identifier),
  taskId: optional(identifier),
  taskClosed: optional(boolean),
  reason: optional(anyText),
  result: optional(anyText),
  nextRun: optional(boolean),
  review: optional(review),
});
export interface TaskQueueItem extends TypeOf<typeof item> {}
export const taskQueueItem: Rule<TaskQueueItem> = item;
export const isItem: Predicate<TaskQueueItem> = item.is;

const boundaryFailure = record({ status: oneOf(['unsupported', 'not_found', 'scope_changed']), row: optional(position) });
/** A refusal before the queue's host saw the command. */
export interface TaskQueueBoundaryFailure extends TypeOf<typeof boundaryFailure> {}
export const taskQueueBoundaryFailure: Rule<TaskQueueBoundaryFailure> = boundaryFailure;
export const isBoundaryFailure: Predicate<TaskQueueBoundaryFailure> = boundaryFailure.is;

const hold = record({ status: oneOf(['hold']), reason: anyText, next: optional(anyText) });
export interface TaskQueueHold extends TypeOf<typeof hold> {}
export const taskQueueHold: Rule<TaskQueueHold> = hold;
export const isHold: Predicate<TaskQueueHold> = hold.is;
