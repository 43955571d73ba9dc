/** The data of a webhook delivery: JSON that is small enough to keep and to hand to an agent. */
import { list, type Predicate, type Rule, record, type TypeOf, text, when } from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { isDynamicRecord } from './runtime-values.ts';

export const EVENT_VALUE_LIMITS = { depth: 32, values: 10_000 } as const;
export type EventJsonValue = null | string | boolean | number | EventJsonValue[] | { [key: string]: EventJsonValue };

const fits = (value: unknown, depth: number, budget: { remaining: number }): boolean => {
  if (depth > EVENT_VALUE_LIMITS.depth || budget.remaining <= 0) return false;
  budget.remaining -= 1;
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return true;
  if (typeof value === 'number') return Number.isFinite(value);
  if (!Array.isArray(value) && !isDynamicRecord(value)) return false;
  const parts = Array.isArray(value) ? value : Object.values(value);
  return parts.length <= budget.remaining && parts.every((part) => fits(part, depth + 1, budget));
};
export const isEventJsonValue: Predicate<EventJsonValue> = (value): value is EventJsonValue =>
  fits(value, 0, { remaining: EVENT_VALUE_LIMITS.values });

const filter = record({ pointer: text(INPUT_LIMITS.path), value: when(isEventJsonValue) });
/** The value that must stand at a JSON pointer into the data; an empty pointer means all of it. */
export interface EventFilter extends TypeOf<typeof filter> {}
export const eventFilters: Rule<EventFilter[]> = list<EventFilter>(filter);
