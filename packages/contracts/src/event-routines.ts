/** Routines and webhook deliveries as the events endpoints list them, for agents and channels alike. */
import {
  anyText,
  either,
  identifier,
  instant,
  literal,
  matching,
  nullable,
  oneOf,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
} from './decoder-kit.ts';
import { eventFilters } from './event-values.ts';
import { routineFields, routineSchedule } from './routines.ts';

const owner = record({ kind: oneOf(['agent', 'channel']), id: identifier });
export interface EventRoutineOwner extends TypeOf<typeof owner> {}
export const eventRoutineOwner: Rule<EventRoutineOwner> = owner;

const scheduled = record({ kind: literal('schedule'), schedule: routineSchedule });
const webhook = record({
  kind: literal('webhook'),
  url: nullable(anyText),
  /** Null takes every type. */
  eventType: nullable(anyText),
  filters: eventFilters,
});
/** What starts a routine, without the ids and times that its store keeps. */
export type EventRoutineTrigger = TypeOf<typeof scheduled> | TypeOf<typeof webhook>;
export const eventRoutineTrigger: Rule<EventRoutineTrigger> = either(scheduled, webhook);
export const isEventRoutineTrigger: Predicate<EventRoutineTrigger> = eventRoutineTrigger.is;

const routine = record({ ...routineFields, owner: eventRoutineOwner, trigger: eventRoutineTrigger });
export interface EventRoutine extends TypeOf<typeof routine> {}
export const eventRoutine: Rule<EventRoutine> = routine;
export const isEventRoutine: Predicate<EventRoutine> = routine.is;

/** The form of a delivery id that the webhook receiver accepts. */
export const WEBHOOK_DELIVERY_ID = /^[A-Za-z0-9._:-]{1,128}$/;

const activity = record({
  id: anyText,
  occurredAt: instant,
  kind: literal('received'),
  deliveryId: matching(WEBHOOK_DELIVERY_ID),
  eventType: anyText,
  status: oneOf(['started', 'ignored']),
  /** Why a delivery was ignored: its type, a filter that did not match, or a paused routine. */
  reason: nullable(oneOf(['event-type', 'filter', 'inactive'])),
  runId: nullable(anyText),
});
export interface EventActivity extends TypeOf<typeof activity> {}
export const eventActivity: Rule<EventActivity> = activity;
export const isEventActivity: Predicate<EventActivity> = activity.is;
