import { AGENT_PROVIDERS, isAgentModel, isReasoningEffort } from '@tevu/contracts/agents';
import { FAILURE_CODES, publicModelName } from '@tevu/contracts/failure-causes';
import { isBoolean, isNumber, isString } from '@tevu/contracts/runtime-values';
import { ATTACHMENT_KINDS, CHANGED_FIELDS, EVENT_ACTIONS, EVENT_PROPERTIES, PROPERTY_VALUES } from './analytics-events.ts';

export type AnalyticsProperties = Readonly<Record<string, unknown>>;
/** Answers the value to tell, or undefined. */
type PropertyRule = (value: unknown, event: string) => unknown;

const CHANGED_FIELDS_LIMIT = 16;
const CURATED_LISTING = /^tevu-curated-(?:skill|agent)-([a-z0-9][a-z0-9-]{0,63})$/u;
const VERSION = /^[0-9A-Za-z][0-9A-Za-z.+-]{0,63}$/;

const oneFrom =
  (values: readonly string[]): PropertyRule =>
  (value) =>
    isString(value) && values.includes(value) ? value : undefined;
const within =
  (maximum: number, isWhole = true): PropertyRule =>
  (value) =>
    isNumber(value) && value >= 0 && value <= maximum && (!isWhole || Number.isInteger(value)) ? value : undefined;
const model: PropertyRule = (value) => (isAgentModel(value) ? publicModelName(value) : undefined);
const version: PropertyRule = (value) => (isString(value) && VERSION.test(value) ? value : undefined);
const truth: PropertyRule = (value) => (isBoolean(value) ? value : undefined);
const provider = oneFrom(AGENT_PROVIDERS);
const listOf =
  (namesOf: (entry: string) => readonly string[], maximum: number): PropertyRule =>
  (value) =>
    Array.isArray(value) ? [...new Set(value.filter(isString).flatMap(namesOf))].slice(0, maximum) : undefined;

const RULES: Readonly<Record<string, PropertyRule>> = {
  failure_code: (value) => (isString(value) && FAILURE_CODES.has(value) ? value : 'unknown'),
  action: (value, event) => oneFrom(EVENT_ACTIONS[event] ?? [])(value, event),
  provider,
  preferred_provider: provider,
  from_provider: provider,
  to_provider: provider,
  reasoning_effort: (value) => (isReasoningEffort(value) ? value : undefined),
  model,
  to_model: model,
  attachment_kinds: listOf((kind) => ATTACHMENT_KINDS.filter((known) => known === kind), ATTACHMENT_KINDS.length),
  changed_fields: listOf((field) => (Object.hasOwn(CHANGED_FIELDS, field) ? CHANGED_FIELDS[field]! : []), CHANGED_FIELDS_LIMIT),
  // Who published a listing could be told from any other name.
  listing_slug: (value) => (isString(value) ? CURATED_LISTING.exec(value)?.[1] : undefined),
  from_version: version,
  to_version: version,
  attachment_count: within(100),
  delivery_count: within(1000),
  result_count: within(1_000_000),
  turn_count: within(100_000),
  first_audio_ms: within(600_000, false),
  duration_ms: within(604_800_000, false),
  audio_duration_seconds: within(86_400, false),
  enabled: (value) => (value === false ? value : undefined),
  ...Object.fromEntries(
    ['setup_completed', 'signed_in', 'is_reply', 'email_bound', 'recording_kept', 'completed', 'skipped', 'filtered'].map(
      (key) => [key, truth],
    ),
  ),
};

export const sanitizeDesktopProperty = (event: string, key: string, value: unknown): unknown =>
  Object.hasOwn(RULES, key) ? RULES[key]!(value, event) : oneFrom(PROPERTY_VALUES[key] ?? [])(value, event);

/** What may leave of an event. An unknown event has nothing to tell. */
export const sanitizeDesktopAnalyticsEvent = (event: string, properties: AnalyticsProperties): AnalyticsProperties => {
  const allowed = Object.hasOwn(EVENT_PROPERTIES, event) ? EVENT_PROPERTIES[event]! : [];
  const isOwnProgram: Readonly<Record<string, boolean>> = {
    model: properties.provider === 'acp',
    to_model: properties.to_provider === 'acp',
  };
  const told = Object.entries(properties)
    .filter(([key, value]) => value !== undefined && allowed.includes(key))
    .map(([key, value]) => [key, isOwnProgram[key] ? 'custom' : sanitizeDesktopProperty(event, key, value)] as const);
  return Object.fromEntries(told.filter(([, value]) => value !== undefined));
};
