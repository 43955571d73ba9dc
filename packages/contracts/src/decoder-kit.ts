/**
 * One definition of a record gives its type, its predicate and its decoder.
 *
 * A rule answers two questions about a value from outside:
 * - `is`: does the value, as it stands, fit the type? Keys that the rule does not know pass unchecked.
 * - `read`: a copy that holds only known keys, or `REFUSED`. Only `read` drops the bad entries of a `listing`
 *   and the bad value of a `spare` field, so what it answers always passes `is`.
 *
 * Name what a record exports, so that the type check stays cheap however many records there are:
 *
 *   const person = record({ id: identifier, name: text(80), email: optional(text(254)) });
 *   export interface Person extends TypeOf<typeof person> {}
 *   export const personRule: Rule<Person> = person;
 *   export const isPerson: Predicate<Person> = person.is;
 *   export const decodePerson: Decoder<Person> = decoder(personRule, 'Invalid person.');
 */
import { INPUT_LIMITS } from './input-limits.ts';
import { integerInRange, isFiniteNumber, isIdentifier, isRequestId, type RequestId } from './ipc-bounded-values.ts';
import { type DynamicRecord, isBoolean, isDynamicRecord, isNumber, isString } from './runtime-values.ts';

export const REFUSED: unique symbol = Symbol('refused');
export type Refused = typeof REFUSED;
export type Predicate<T> = (value: unknown) => value is T;
export type Decoder<T> = (value: unknown) => T;

export interface Rule<T> {
  readonly is: Predicate<T>;
  readonly read: (value: unknown) => T | Refused;
}

/** A record rule also tells which field it refused first, so that a failure can name it. */
export interface RecordRule<T> extends Rule<T> {
  readonly fields: Fields;
  readonly refusedField: (value: unknown) => string | null;
}

interface Field<T> {
  readonly rule: Rule<T>;
  readonly presence: 'optional' | 'spare';
  readonly label?: string;
}
export interface OptionalField<T> extends Field<T> {
  readonly type?: T;
}
// biome-ignore lint/suspicious/noExplicitAny: a record holds fields of every type
export type Fields = Readonly<Record<string, Rule<any> | OptionalField<any>>>;

export type TypeOf<R> = R extends Rule<infer T> ? T : never;
type OptionalKeys<F> = { [K in keyof F]: F[K] extends { presence: string } ? K : never }[keyof F];
type FieldType<F> = F extends Rule<infer T> ? T : F extends OptionalField<infer T> ? T : never;
type Flat<T> = { [K in keyof T]: T[K] };
export type RecordOf<F> = Flat<
  { [K in Exclude<keyof F, OptionalKeys<F>>]: FieldType<F[K]> } & { [K in OptionalKeys<F>]?: FieldType<F[K]> }
>;

/** Told of every entry or part that a reader dropped: what it was, never its value. */
type DropListener = (label: string) => void;
let dropped: DropListener = () => {};
export const onDropped = (listener: DropListener): void => {
  dropped = listener;
};

/** A rule whose values are taken as they are. */
export const when = <T>(is: Predicate<T>): Rule<T> => ({ is, read: (value) => (is(value) ? value : REFUSED) });

/** The same rule with one more condition. */
export const where = <T>(rule: Rule<T>, holds: (value: T) => boolean): Rule<T> => ({
  is: (value): value is T => rule.is(value) && holds(value),
  read: (value) => {
    const result = rule.read(value);
    return result !== REFUSED && holds(result) ? result : REFUSED;
  },
});

export const anything: Rule<unknown> = when((value): value is unknown => value !== undefined);
export const anyRecord: Rule<DynamicRecord> = when(isDynamicRecord);
export const anyText: Rule<string> = when(isString);
export const boolean: Rule<boolean> = when(isBoolean);
export const number: Rule<number> = when(isNumber);
export const finite: Rule<number> = when(isFiniteNumber);
export const identifier: Rule<string> = when(isIdentifier);
export const requestId: Rule<RequestId> = when(isRequestId);
export const integer = (minimum: number, maximum: number = Number.MAX_SAFE_INTEGER): Rule<number> =>
  when((value): value is number => integerInRange(value, minimum, maximum));
/** A whole number from 0. */
export const count: Rule<number> = integer(0);
/** A whole number from 1. */
export const position: Rule<number> = integer(1);
export const text = (maximum: number, minimum = 0): Rule<string> =>
  when((value): value is string => isString(value) && value.length <= maximum && value.length >= minimum);
/** Text that is not empty. */
export const filled = (maximum: number): Rule<string> => text(maximum, 1);
/** Text that a person can see: not only white space. */
export const visible = (maximum: number): Rule<string> => where(text(maximum), (value) => value.trim().length > 0);
/** An ISO-8601 time in UTC; only its length is checked. */
export const time: Rule<string> = text(160);
/** A time that a date parser reads. */
export const instant: Rule<string> = where(time, (value) => !Number.isNaN(Date.parse(value)));
export const matching = (pattern: RegExp): Rule<string> =>
  when((value): value is string => isString(value) && pattern.test(value));
export const uuid: Rule<string> = matching(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i);
export const bytes: Rule<Uint8Array> = when((value): value is Uint8Array => value instanceof Uint8Array);

export const literal = <const T extends string | number | boolean | null>(expected: T): Rule<T> =>
  when((value): value is T => value === expected);
export const oneOf = <const T extends readonly (string | number)[]>(members: T): Rule<T[number]> =>
  when((value): value is T[number] => (members as readonly unknown[]).includes(value));
export const nullable = <T>(rule: Rule<T>): Rule<T | null> => ({
  is: (value): value is T | null => value === null || rule.is(value),
  read: (value) => (value === null ? null : rule.read(value)),
});

/** The key may be absent; a value under it must fit. */
export const optional = <T>(rule: Rule<T>): OptionalField<T> => ({ rule, presence: 'optional' });
/** An optional key that is left out when its value does not fit, and reported unless that is null: the record survives. */
export const spare = <T>(rule: Rule<T>, label: string): OptionalField<T> => ({ rule, presence: 'spare', label });
/** An optional flag that is written only when it is set. */
export const flag: OptionalField<true> = optional(literal(true));
/** A key that the record must not carry, such as one that would hold a secret. */
export const absent: OptionalField<never> = optional(when((_value): _value is never => false));

const isOptional = (field: Rule<unknown> | OptionalField<unknown>): field is OptionalField<unknown> => 'presence' in field;

const recordRule = <F extends Fields>(fields: F, strict: boolean): RecordRule<RecordOf<F>> => {
  const entries = Object.keys(fields).map((key) => {
    const field = fields[key] as Rule<unknown> | OptionalField<unknown>;
    return isOptional(field)
      ? { key, rule: field.rule, presence: field.presence, label: field.label ?? key }
      : { key, rule: field, presence: 'required' as const, label: key };
  });
  const hasUnknownKey = (value: DynamicRecord): boolean =>
    strict && Object.keys(value).some((key) => !Object.hasOwn(fields, key));
  const refusedField = (value: unknown): string | null => {
    if (!isDynamicRecord(value)) return null;
    for (const { key, rule, presence } of entries) {
      const part = value[key];
      if (part === undefined ? presence === 'required' : presence !== 'spare' && rule.read(part) === REFUSED) return key;
    }
    return null;
  };
  return {
    fields,
    refusedField,
    is: (value): value is RecordOf<F> => {
      if (!isDynamicRecord(value) || hasUnknownKey(value)) return false;
      for (const { key, rule, presence } of entries) {
        const part = value[key];
        if (part === undefined ? presence === 'required' : !rule.is(part)) return false;
      }
      return true;
    },
    read: (value) => {
      if (!isDynamicRecord(value) || hasUnknownKey(value)) return REFUSED;
      const result: DynamicRecord = {};
      for (const { key, rule, presence, label } of entries) {
        const part = value[key];
        if (part === undefined) {
          if (presence === 'required') return REFUSED;
          continue;
        }
        const read = rule.read(part);
        if (read !== REFUSED) result[key] = read;
        else if (presence !== 'spare') return REFUSED;
        else if (part !== null) dropped(label);
      }
      return result as RecordOf<F>;
    },
  };
};

export const record = <F extends Fields>(fields: F): RecordRule<RecordOf<F>> => recordRule(fields, false);
/** A record that is refused when it carries a key that the rule does not know. */
export const strictRecord = <F extends Fields>(fields: F): RecordRule<RecordOf<F>> => recordRule(fields, true);

/** All fields of both records. */
export const merged = <A, B>(first: Rule<A>, second: Rule<B>): Rule<A & B> => ({
  is: (value): value is A & B => first.is(value) && second.is(value),
  read: (value) => {
    const one = first.read(value);
    const two = one === REFUSED ? REFUSED : second.read(value);
    return one === REFUSED || two === REFUSED ? REFUSED : { ...one, ...two };
  },
});

type Variants = Readonly<Record<string, Fields>>;
type VariantOf<K extends string, V extends Variants> = {
  [T in keyof V & string]: Flat<{ [P in K]: T } & RecordOf<V[T]>>;
}[keyof V & string];

/** A union told apart by the text under one key. */
export const variants = <const K extends string, V extends Variants>(key: K, cases: V): Rule<VariantOf<K, V>> => {
  const rules = new Map(
    Object.entries(cases).map(([name, fields]) => [name as unknown, record({ [key]: literal(name), ...fields })]),
  );
  const ruleFor = (value: unknown) => (isDynamicRecord(value) ? rules.get(value[key]) : undefined);
  return {
    is: (value): value is VariantOf<K, V> => ruleFor(value)?.is(value) ?? false,
    read: (value) => (ruleFor(value)?.read(value) ?? REFUSED) as VariantOf<K, V> | Refused,
  };
};

/** The reader first brings a value to its current form: an older record, a list that is cut, a default. */
export const prepared = <T>(rule: Rule<T>, prepare: (value: unknown) => unknown): Rule<T> => ({
  is: rule.is,
  read: (value) => rule.read(prepare(value)),
});
/** A list of which the reader keeps the first entries. */
export const cutList = <T>(rule: Rule<T[]>, maximum: number): Rule<T[]> =>
  prepared(rule, (value) => (Array.isArray(value) ? value.slice(0, maximum) : value));

/** The first rule that takes the value decides. */
export const either = <R extends readonly Rule<unknown>[]>(...rules: R): Rule<TypeOf<R[number]>> => ({
  is: (value): value is TypeOf<R[number]> => rules.some((rule) => rule.is(value)),
  read: (value) => {
    for (const rule of rules) {
      const result = rule.read(value);
      if (result !== REFUSED) return result as TypeOf<R[number]>;
    }
    return REFUSED;
  },
});

interface ListOptions<T> {
  readonly minimum?: number;
  /** No two elements may give the same key. */
  readonly distinct?: (element: T) => unknown;
}

const isDistinct = <T>(elements: readonly T[], { minimum = 0, distinct }: ListOptions<T>): boolean =>
  elements.length >= minimum && (!distinct || new Set(elements.map(distinct)).size === elements.length);

/** A list that one bad element refuses as a whole. */
export const list = <T>(rule: Rule<T>, maximum = Number.POSITIVE_INFINITY, options: ListOptions<T> = {}): Rule<T[]> => ({
  is: (value): value is T[] =>
    Array.isArray(value) && value.length <= maximum && value.every(rule.is) && isDistinct(value as T[], options),
  read: (value) => {
    if (!Array.isArray(value) || value.length > maximum) return REFUSED;
    const result: T[] = [];
    for (const element of value) {
      const read = rule.read(element);
      if (read === REFUSED) return REFUSED;
      result.push(read);
    }
    return isDistinct(result, options) ? result : REFUSED;
  },
});

/** A list whose reader drops and reports bad elements, for wherever losing the others would hurt a person. */
export const listing = <T>(rule: Rule<T>, label: string, maximum = Number.POSITIVE_INFINITY): Rule<T[]> => ({
  is: list(rule, maximum).is,
  read: (value) => {
    if (!Array.isArray(value) || value.length > maximum) return REFUSED;
    const result: T[] = [];
    for (const element of value) {
      const read = rule.read(element);
      if (read === REFUSED) dropped(label);
      else result.push(read);
    }
    return result;
  },
});

/** A map from ids to values. Look values up with `ownValue`: a key may be any text. */
export const mapOf = <T>(
  rule: Rule<T>,
  maximum = Number.POSITIVE_INFINITY,
  key: Rule<string> = identifier,
): Rule<Record<string, T>> => ({
  is: (value): value is Record<string, T> => {
    if (!isDynamicRecord(value)) return false;
    const keys = Object.keys(value);
    return keys.length <= maximum && keys.every((name) => key.is(name) && rule.is(value[name]));
  },
  read: (value) => {
    if (!isDynamicRecord(value)) return REFUSED;
    const entries = Object.entries(value);
    if (entries.length > maximum) return REFUSED;
    const result: [string, T][] = [];
    for (const [name, element] of entries) {
      const read = key.is(name) ? rule.read(element) : REFUSED;
      if (read === REFUSED) return REFUSED;
      result.push([name, read]);
    }
    // Keeps a key such as "__proto__" an ordinary key.
    return Object.fromEntries(result);
  },
});

/** For records that hold themselves. */
export const lazy = <T>(rule: () => Rule<T>): Rule<T> => ({
  is: (value): value is T => rule().is(value),
  read: (value) => rule().read(value),
});

/** Fails with one fixed sentence, which never holds the value. */
export const decoder =
  <T>(rule: Rule<T>, sentence: string): Decoder<T> =>
  (value) => {
    const result = rule.read(value);
    if (result === REFUSED) throw new Error(sentence);
    return result;
  };

/** Names the first field that does not fit ("Invalid agentId."), else fails with the sentence. */
export const fieldDecoder =
  <T>(rule: RecordRule<T>, sentence: string): Decoder<T> =>
  (value) => {
    const result = rule.read(value);
    if (result !== REFUSED) return result;
    const field = rule.refusedField(value);
    throw new Error(field === null ? sentence : `Invalid ${field}.`);
  };

export const decodeRecord = (value: unknown, label: string): DynamicRecord => {
  if (!isDynamicRecord(value)) throw new Error(`Invalid ${label}.`);
  return value;
};
const required =
  <T>(is: Predicate<T>) =>
  (value: DynamicRecord, key: string): T => {
    const part = value[key];
    if (!is(part)) throw new Error(`Invalid ${key}.`);
    return part;
  };
export const requiredString = required(isString);
export const requiredNumber = required(isNumber);
export const requiredBoolean = required(isBoolean);

/** Names of agents, channels and people as the records bound them. */
export const agentName: Rule<string> = text(INPUT_LIMITS.agentName);
