/** The canvas on which the routines of one agent hand their answers on to further agents. */
import {
  anyText,
  boolean,
  finite,
  identifier,
  list,
  listing,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
} from './decoder-kit.ts';
import { eventRoutineTrigger } from './event-routines.ts';
import { ROUTINE_LIMIT_POLICIES, ROUTINE_MISSED_POLICIES, ROUTINE_RUN_STATUSES } from './routines.ts';

/**
 * These words overlap with ROUTINE_RUN_STATUSES but are not a subset of it: a step can be
 * `skipped`, while a run can also be `queued`, `needs-attention` or `interrupted`. Copying the
 * status of a run onto a step therefore needs a mapping.
 */
export const ROUTINE_FLOW_STEP_STATUSES = ['running', 'succeeded', 'failed', 'cancelled', 'skipped'] as const;
/**
 * One agent's turn within a run. `runId` is what ties the turns of several agents together.
 */
const step = record({
  id: identifier,
  runId: identifier,
  agentId: identifier,
  deliveryId: nullable(identifier),
  /** What the agent was handed, and what it answered. */
  input: anyText,
  output: nullable(anyText),
  status: oneOf(ROUTINE_FLOW_STEP_STATUSES),
  error: nullable(anyText),
  createdAt: anyText,
  updatedAt: anyText,
});
export interface RoutineFlowStep extends TypeOf<typeof step> {}
export const isRoutineFlowStep: Predicate<RoutineFlowStep> = step.is;

/**
 * Close to the shared fields of routines.ts, but not interchangeable with them: the trigger is
 * read by `eventRoutineTrigger`, the ids must be identifiers, and check, backoff and pace are not
 * part of it.
 */
const info = record({
  id: identifier,
  agentId: identifier,
  name: anyText,
  instruction: anyText,
  active: boolean,
  timezone: anyText,
  trigger: eventRoutineTrigger,
  limitPolicy: optional(oneOf(ROUTINE_LIMIT_POLICIES)),
  missedPolicy: optional(oneOf(ROUTINE_MISSED_POLICIES)),
  createdAt: anyText,
  updatedAt: anyText,
});
export interface RoutineFlowRoutineInfo extends TypeOf<typeof info> {}
export const isRoutineFlowRoutineInfo: Predicate<RoutineFlowRoutineInfo> = info.is;

/**
 * Adds `agentId` and `deliveryId` to what a run in routines.ts holds and has no `triggerId`,
 * `source` or `missed`. The status words are imported, so a new one there is accepted here as
 * well.
 */
const run = record({
  id: identifier,
  routineId: identifier,
  agentId: identifier,
  kind: oneOf(['scheduled', 'manual']),
  routineName: anyText,
  scheduledFor: anyText,
  instruction: anyText,
  deliveryId: nullable(identifier),
  status: oneOf(ROUTINE_RUN_STATUSES),
  error: nullable(anyText),
  createdAt: anyText,
  updatedAt: anyText,
});
export interface RoutineFlowRun extends TypeOf<typeof run> {}

/**
 * Steps stand beside the runs, not inside them, so a reader groups them by comparing `runId` with
 * the `id` of a run. The rule does not compare the two lists.
 */
const routine = record({
  routine: info as Rule<RoutineFlowRoutineInfo>,
  recentRuns: listing<RoutineFlowRun>(run, 'run of a routine flow'),
  upcomingRuns: list(anyText),
  steps: listing<RoutineFlowStep>(step, 'step of a routine flow'),
});
export interface RoutineFlowRoutine extends TypeOf<typeof routine> {}
export const isRoutineFlowRoutine: Predicate<RoutineFlowRoutine> = routine.is;

/**
 * The link carries its `routineId`, so the same two agents can be joined in one routine and stay
 * apart in another.
 */
const link = record({
  id: identifier,
  routineId: identifier,
  fromAgentId: identifier,
  toAgentId: identifier,
  instruction: anyText,
  createdAt: anyText,
});
/** Once `fromAgentId` has answered in a run of the routine, `toAgentId` continues. */
export interface RoutineFlowLink extends TypeOf<typeof link> {}
export const isRoutineFlowLink: Predicate<RoutineFlowLink> = link.is;
/**
 * `finite` keeps NaN and infinity out of the layout, yet negative coordinates pass. The key is
 * plain text and need not have the form of an identifier.
 */
const nodePosition = record({ nodeKey: anyText, x: finite, y: finite });
export interface RoutineFlowPosition extends TypeOf<typeof nodePosition> {}
export const isRoutineFlowPosition: Predicate<RoutineFlowPosition> = nodePosition.is;

const canvas = record({
  agentId: identifier,
  routines: listing<RoutineFlowRoutine>(routine, 'routine of a flow'),
  links: listing<RoutineFlowLink>(link, 'link of a routine flow'),
  positions: listing<RoutineFlowPosition>(nodePosition, 'position on a routine flow'),
  placedAgentIds: list(identifier),
});
export interface RoutineFlowCanvas extends TypeOf<typeof canvas> {}
/**
 * The rule is exported beside the predicate so that other rules can nest a canvas; the predicate
 * only answers yes or no.
 */
export const routineFlowCanvas: Rule<RoutineFlowCanvas> = canvas;
export const isRoutineFlowCanvas: Predicate<RoutineFlowCanvas> = canvas.is;
