/** Work that starts by itself. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { ROUTINE_CHECK_WHEN, ROUTINE_LIMIT_POLICIES, ROUTINE_MISSED_POLICIES } from '@tevu/contracts/routines';
import * as z from 'zod';
import { date, filled, id, path, tool } from './tool-definition.ts';

/**
 * The hour may have one digit: 9:30 and 09:30 both pass, while 24:00 and 9:5 fail. The text is
 * kept as it was written, so whoever reads it must cope with both forms.
 */
const timeOfDay = z
  .string()
  .regex(/^(?:[01]?\d|2[0-3]):[0-5]\d$/)
  .describe('Hour and minute, such as 09:30.');
/**
 * Both bounds count as allowed: whole(0, 59) takes 0 and 59 but refuses 60, -1 and 1.5.
 */
const whole = (minimum: number, maximum: number) => z.number().int().min(minimum).max(maximum);
/**
 * Takes whatever Date.parse can read and keeps it as a string. A time without an offset, such as
 * 2026-01-31T09:00:00, passes too, and parsing reads it in the local zone of the machine.
 */
const instant = z.string().refine((time) => !Number.isNaN(Date.parse(time)), 'This is no time.');
/**
 * Saturday is 6. A 7, which some cron dialects take for Sunday, is refused.
 */
const weekday = whole(0, 6).describe('0 is Sunday.');
/**
 * An empty list is refused, so an advanced schedule cannot name no month or no day. Duplicates
 * such as [1, 1] pass.
 */
const some = <Item extends z.ZodType>(item: Item) => z.array(item).min(1);

/**
 * The kind picks one variant, and strict objects refuse the fields of the others: a daily schedule
 * that also carries a weekday fails. Only the form is checked here. The gap of 3 minutes is told
 * to the model in the description, so an interval of amount 1 in minutes still parses.
 */
const schedule = z
  .discriminatedUnion('kind', [
    z.strictObject({ kind: z.literal('once'), date, time: timeOfDay }),
    z.strictObject({
      kind: z.literal('interval'),
      amount: whole(1, 100_000),
      unit: z.enum(['minutes', 'hours', 'days']),
      anchorAt: instant.describe('The time from which the intervals count, such as 2026-01-31T09:00:00Z.'),
    }),
    z.strictObject({ kind: z.literal('hourly'), minute: whole(0, 59) }),
    z.strictObject({ kind: z.literal('daily'), time: timeOfDay }),
    z.strictObject({ kind: z.literal('weekdays'), time: timeOfDay }),
    z.strictObject({ kind: z.literal('weekly'), weekday, time: timeOfDay }),
    z.strictObject({ kind: z.literal('monthly'), day: whole(1, 31), time: timeOfDay }),
    z.strictObject({
      kind: z.literal('advanced'),
      months: some(whole(1, 12)),
      days: z.discriminatedUnion('kind', [
        z.strictObject({ kind: z.literal('every-day') }),
        z.strictObject({ kind: z.literal('days-of-week'), days: some(weekday) }),
        z.strictObject({ kind: z.literal('days-of-month'), days: some(whole(1, 31)) }),
      ]),
      time: z.discriminatedUnion('kind', [
        z.strictObject({ kind: z.literal('at-time'), time: timeOfDay }),
        z.strictObject({ kind: z.literal('every'), unit: z.enum(['minutes', 'hours']), amount: whole(1, 59) }),
      ]),
    }),
    z.strictObject({
      kind: z.literal('custom'),
      expression: filled(INPUT_LIMITS.routineCron).describe('A cron expression of five fields.'),
    }),
  ])
  .describe('In the time zone of the user. At least 3 minutes lie between two runs.');
/**
 * For a url, compare is either the bare word body or an object with a pointer, so a pointer can
 * never be confused with the word. The schema tests the form only and reads neither the address
 * nor the file.
 */
const check = z
  .discriminatedUnion('kind', [
    z.strictObject({
      kind: z.literal('url'),
      url: filled(INPUT_LIMITS.browserUrl),
      compare: z.union([z.literal('body'), z.strictObject({ pointer: path.describe('A JSON Pointer.') })]),
    }),
    z.strictObject({ kind: z.literal('path'), path }),
    z.strictObject({ kind: z.literal('routine'), routineId: id, when: z.enum(ROUTINE_CHECK_WHEN) }),
  ])
  .describe('What must have changed for the routine to run.');
/**
 * Spread into both the creating and the changing tool. There is no default, so a policy that is
 * left out stays absent, and an update can tell that it was not named.
 */
const policies = {
  limitPolicy: z
    .enum(ROUTINE_LIMIT_POLICIES)
    .optional()
    .describe('Whether a run waits or is left out while a usage limit holds.'),
  missedPolicy: z
    .enum(ROUTINE_MISSED_POLICIES)
    .optional()
    .describe('Whether runs that were due while the computer was off are made up for, once.'),
};
/**
 * The schema does not fill in the caller: when left out, the handler receives no value and has to
 * choose the agent itself.
 */
const agentId = id.optional().describe('Another agent’s routines; your own, when left out.');
/**
 * Required as it stands, like the instruction below. The update tools wrap both in optional()
 * rather than declare them anew, so the length limits stay the same for creating and changing.
 */
const name = filled(INPUT_LIMITS.routineName);
const instruction = filled(INPUT_LIMITS.routineInstruction).describe('The task of each run, complete in itself.');
const active = z.boolean().optional().describe('False keeps it paused.');
/**
 * eventType has three states that must stay apart: a text names one type, null means all types,
 * and absent means that nothing was said. A filter compares with a single plain value, as objects
 * and lists are refused.
 */
const trigger = {
  eventType: filled(255).nullable().optional().describe('Only events of this type; null for all.'),
  filters: z
    .array(
      z.strictObject({
        pointer: path.describe('A JSON Pointer.'),
        value: z.union([z.string(), z.number(), z.boolean(), z.null()]),
      }),
    )
    .optional()
    .describe('Only events that hold these values.'),
};

/**
 * The tool helper makes each argument list strict, so a webhook routine refuses a schedule, a
 * check or a policy. In update_routine the check may also be null, which creating does not allow:
 * null is a stated value, while a missing check is one that was not named.
 */
export const routineTools = {
  list_routines: tool('Lists an agent’s routines: work that starts by itself at set times.', { agentId }),
  create_routine: tool('Creates a routine that runs by itself at set times.', {
    agentId,
    name,
    instruction,
    schedule,
    active,
    check: check.optional(),
    ...policies,
  }),
  update_routine: tool('Changes a routine. Only what you name changes.', {
    agentId,
    routineId: id,
    name: name.optional(),
    instruction: instruction.optional(),
    schedule: schedule.optional(),
    active,
    check: check.nullable().optional(),
    ...policies,
  }),
  delete_routine: tool('Deletes a routine for good.', { agentId, routineId: id }),
  list_routine_runs: tool('Lists the last runs of a routine and how they ended.', {
    agentId,
    routineId: id,
    limit: whole(1, INPUT_LIMITS.routineRunsPage).optional(),
  }),
  run_routine: tool('Runs a routine now, beside its schedule.', { agentId, routineId: id }),
  create_webhook_routine: tool('Creates a routine that runs when an event reaches its address. Only on the user’s request.', {
    agentId,
    name,
    instruction,
    active,
    ...trigger,
  }),
  update_webhook_routine: tool('Changes a routine that runs on events.', {
    agentId,
    routineId: id,
    name: name.optional(),
    instruction: instruction.optional(),
    active,
    ...trigger,
  }),
  routine_no_update: tool('Ends a routine’s run that has nothing to tell the user. Say nothing else then.', {}),
  routine_report_failure: tool('Reports that the task of a routine’s run failed.', {
    reason: filled(INPUT_LIMITS.routineFailureReason),
  }),
  list_routine_flows: tool('Shows which routines hand their answers to other agents.', { agentId }),
  connect_routine_agents: tool('Hands the answers of a routine to another agent from now on.', {
    routineId: id,
    fromAgentId: id,
    toAgentId: id,
    instruction: filled(INPUT_LIMITS.messageText).optional().describe('What the other agent does with them.'),
  }),
  disconnect_routine_agents: tool('Ends such a link.', { linkId: id }),
};
