/** Work that starts by itself: its schedule, the check that it reads first, its runs, and the waits of agents. */
import { isCalendarDate } from './calendar-date.ts';
import {
  anyText,
  boolean,
  count,
  either,
  filled,
  identifier,
  instant,
  integer,
  list,
  literal,
  mapOf,
  matching,
  nullable,
  number,
  oneOf,
  optional,
  type Predicate,
  position,
  type Rule,
  record,
  spare,
  type TypeOf,
  text,
  time,
  variants,
  when,
  where,
} from './decoder-kit.ts';
import { eventFilters } from './event-values.ts';
import { INPUT_LIMITS } from './input-limits.ts';

export const isRoutineDate: Predicate<string> = isCalendarDate;
/** Hour and minute of the 24-hour clock. */
const timeOfDay: Rule<string> = matching(/^(?:[01]?\d|2[0-3]):[0-5]\d$/);
export const isRoutineTime: Predicate<string> = timeOfDay.is;
/** 0 is Sunday. */
const weekday = integer(0, 6);
const monthDay = integer(1, 31);
const some = (rule: Rule<number>): Rule<number[]> => list(rule, Number.POSITIVE_INFINITY, { minimum: 1 });

const days = variants('kind', {
  'every-day': {},
  'days-of-week': { days: some(weekday) },
  'days-of-month': { days: some(monthDay) },
});
export type RoutineDaySelection = TypeOf<typeof days>;
export const isRoutineDaySelection: Predicate<RoutineDaySelection> = days.is;

const times = either(
  record({ kind: literal('at-time'), time: timeOfDay }),
  record({ kind: literal('every'), unit: literal('minutes'), amount: integer(1, 59) }),
  record({ kind: literal('every'), unit: literal('hours'), amount: integer(1, 23) }),
);
/** One time of the day, or a repetition that starts anew with each hour or day. */
export type RoutineTimeSelection = TypeOf<typeof times>;
export const isRoutineTimeSelection: Predicate<RoutineTimeSelection> = times.is;

const schedule = variants('kind', {
  once: { date: when(isRoutineDate), time: timeOfDay },
  interval: { amount: integer(1, 100_000), unit: oneOf(['minutes', 'hours', 'days']), anchorAt: instant },
  hourly: { minute: integer(0, 59) },
  daily: { time: timeOfDay },
  weekdays: { time: timeOfDay },
  weekly: { weekday, time: timeOfDay },
  monthly: { day: monthDay, time: timeOfDay },
  advanced: { months: some(integer(1, 12)), days, time: times },
  /** A cron expression of five fields, read when the routine is saved. */
  custom: { expression: filled(INPUT_LIMITS.routineCron) },
});
export type RoutineSchedule = TypeOf<typeof schedule>;
export const routineSchedule: Rule<RoutineSchedule> = schedule;
export const isRoutineSchedule: Predicate<RoutineSchedule> = schedule.is;

export const ROUTINE_CHECK_WHEN = ['any', 'answer'] as const;
const pointer = where(text(INPUT_LIMITS.path), (value) => value.startsWith('/'));
const check = variants('kind', {
  url: { url: filled(INPUT_LIMITS.browserUrl), compare: either(literal('body'), record({ pointer })) },
  path: { path: filled(INPUT_LIMITS.path) },
  routine: { routineId: identifier, when: oneOf(ROUTINE_CHECK_WHEN) },
});
/** What a routine reads before it runs; it runs only when there is news. */
export type RoutineCheck = TypeOf<typeof check>;
export const routineCheck: Rule<RoutineCheck> = check;
export const isRoutineCheck: Predicate<RoutineCheck> = check.is;

export const ROUTINE_CHECK_ERROR_CODES = [
  'routineMissing',
  'notJson',
  'pointerMissing',
  'auth',
  'server',
  'http',
  'tooLarge',
  'tooManyFiles',
  'pathMissing',
  'timeout',
  'network',
] as const;
const checkError = record({
  code: oneOf(ROUTINE_CHECK_ERROR_CODES),
  params: mapOf(either(anyText, number)),
});
export interface RoutineCheckError extends TypeOf<typeof checkError> {}
export const routineCheckError: Rule<RoutineCheckError> = checkError;
export const isRoutineCheckError: Predicate<RoutineCheckError> = checkError.is;

const scheduleTrigger = record({
  kind: literal('schedule'),
  id: identifier,
  routineId: identifier,
  schedule: routineSchedule,
  nextRunAt: time,
  createdAt: time,
  updatedAt: time,
});
const webhookTrigger = record({
  kind: literal('webhook'),
  routeId: identifier,
  url: nullable(anyText),
  /** Null takes every type. */
  eventType: nullable(anyText),
  filters: eventFilters,
  createdAt: time,
  updatedAt: time,
});
export type RoutineTrigger = TypeOf<typeof scheduleTrigger> | TypeOf<typeof webhookTrigger>;
export const routineTrigger: Rule<RoutineTrigger> = either(scheduleTrigger, webhookTrigger);
export const isRoutineTrigger: Predicate<RoutineTrigger> = routineTrigger.is;

/** Whether a run that a usage limit holds waits, or is left out. */
export const ROUTINE_LIMIT_POLICIES = ['wait', 'skip'] as const;
/** Whether occurrences that came due while the application was closed are left out, or run once together. */
export const ROUTINE_MISSED_POLICIES = ['skip', 'run-once'] as const;

const backoff = record({ until: instant, failures: position, skipped: count });
/** After failures in a row a routine waits; `skipped` counts the occurrences that the wait dropped. */
export interface RoutineBackoff extends TypeOf<typeof backoff> {}
export const isRoutineBackoff: Predicate<RoutineBackoff> = backoff.is;
const pace = record({ used: count, limit: position, nextAt: instant });
/** The scheduled runs of the last 24 hours, and when the next may start. */
export interface RoutinePace extends TypeOf<typeof pace> {}
export const isRoutinePace: Predicate<RoutinePace> = pace.is;

/** The fields that every listing of routines shares, whoever owns them. */
export const routineFields = {
  id: anyText,
  name: anyText,
  instruction: anyText,
  active: boolean,
  timezone: anyText,
  limitPolicy: optional(oneOf(ROUTINE_LIMIT_POLICIES)),
  missedPolicy: optional(oneOf(ROUTINE_MISSED_POLICIES)),
  backoff: spare<RoutineBackoff>(backoff, 'routine backoff'),
  retryAt: spare(instant, 'routine retry time'),
  check: optional(routineCheck),
  pace: spare<RoutinePace>(pace, 'routine pace'),
  checkBroken: spare(routineCheckError, 'routine check error'),
  createdAt: anyText,
  updatedAt: anyText,
};
const routine = record({ ...routineFields, trigger: routineTrigger });
export interface RoutineFields extends TypeOf<typeof routine> {}
export const routineRecord: Rule<RoutineFields> = routine;
export const isRoutineFields: Predicate<RoutineFields> = routine.is;

export const ROUTINE_RUN_STATUSES = [
  'queued',
  'running',
  'needs-attention',
  'succeeded',
  'failed',
  'interrupted',
  'cancelled',
] as const;
export type RoutineRunStatus = (typeof ROUTINE_RUN_STATUSES)[number];
export const isRoutineRunStatus: Predicate<RoutineRunStatus> = oneOf(ROUTINE_RUN_STATUSES).is;
export const isRoutineRunFinished = (status: RoutineRunStatus): boolean =>
  status !== 'queued' && status !== 'running' && status !== 'needs-attention';

/** What started a run that no schedule started. */
export const ROUTINE_RUN_SOURCES = ['webhook', 'script', 'check', 'test'] as const;
const missedRuns = record({ count: position, until: nullable(instant) });
/** Occurrences that came due while the application was closed; `until` is the last of several. */
export interface RoutineMissedRuns extends TypeOf<typeof missedRuns> {}
export const isRoutineMissedRuns: Predicate<RoutineMissedRuns> = missedRuns.is;
const run = record({
  id: anyText,
  routineId: anyText,
  /** Null for a run that no schedule started. */
  triggerId: nullable(anyText),
  kind: oneOf(['scheduled', 'manual']),
  source: optional(oneOf(ROUTINE_RUN_SOURCES)),
  scheduledFor: anyText,
  routineName: anyText,
  instruction: anyText,
  status: oneOf(ROUTINE_RUN_STATUSES),
  error: nullable(anyText),
  missed: optional<RoutineMissedRuns>(missedRuns),
  createdAt: anyText,
  updatedAt: anyText,
});
export interface RoutineRunFields extends TypeOf<typeof run> {}
export const routineRun: Rule<RoutineRunFields> = run;
export const isRoutineRunFields: Predicate<RoutineRunFields> = run.is;

const wait = record({
  id: identifier,
  agentId: identifier,
  note: text(INPUT_LIMITS.agentWaitNote),
  requestMessageId: identifier,
  requestText: text(INPUT_LIMITS.messageText),
  /** The routine whose run wakes the wait. */
  routineId: nullable(identifier),
  createdAt: time,
  /** Null while the wait is open. */
  wokenAt: nullable(time),
  wakeDeliveryId: nullable(identifier),
  check: optional(routineCheck),
  /** The name of the routine that the check watches. */
  checkRoutineName: optional(anyText),
  lastCheckedAt: optional(anyText),
  checkError: spare(routineCheckError, 'check error of a wait'),
  nextAttemptAt: optional(anyText),
});
/** An agent asked to be woken by an event or by a routine's run. */
export interface AgentWait extends TypeOf<typeof wait> {}
export const agentWait: Rule<AgentWait> = wait;
export const isAgentWait: Predicate<AgentWait> = wait.is;
