import { createSignal, getListener, type Signal } from 'solid-js';

type FieldSignals = Map<PropertyKey, Signal<undefined>>;
/** The plain record behind a live one. */
const plainRecords = new WeakMap<object, object>();
/** Of the plain records, for the fields that somebody follows. */
const fieldSignals = new WeakMap<object, FieldSignals>();

const follow = (record: object, field: PropertyKey): void => {
  const signals: FieldSignals = fieldSignals.get(record) ?? new Map();
  fieldSignals.set(record, signals);
  const signal = signals.get(field) ?? createSignal(undefined, { equals: false });
  signals.set(field, signal);
  signal[0]();
};

const liveFields: ProxyHandler<object> = {
  get: (record, field) => {
    if (getListener()) follow(record, field);
    return Reflect.get(record, field);
  },
  set: () => false,
};

/**
 * A live record: the same object for as long as the thing exists, in which whoever reads a field hears of changes of that field.
 * What a field holds is plain and never changes in place.
 */
export const createStored = <Content extends object>(content: Content): Content => {
  // Without a prototype any id can be a field.
  const record = Object.assign(Object.create(null), content);
  const live = new Proxy(record, liveFields) as Content;
  plainRecords.set(live, record);
  return live;
};

/** The record as it is now, read without following it. Much cheaper where a long list is read. */
export const plainRecord = <Content extends object>(live: Content): Content => (plainRecords.get(live) ?? live) as Content;

/** Gives a live record its new content, and answers the names of the fields that changed. */
export const updateStored = <Content extends object>(live: Content, content: Content): (keyof Content)[] => {
  const record = plainRecord(live);
  const fields = new Set([...Object.keys(record), ...Object.keys(content)]) as Set<keyof Content>;
  const changed = [...fields].filter((field) => !isSameValue(record[field], content[field]));
  for (const field of changed) {
    if (field in content) record[field] = content[field];
    else delete record[field];
  }
  const signals = fieldSignals.get(record);
  if (signals) for (const field of changed) signals.get(field)?.[1](undefined);
  return changed;
};

/** Gives a live record another value in one field. A new object counts as a change, whatever it holds. */
export const setStored = <Content extends object, Field extends keyof Content>(
  live: Content,
  field: Field,
  value: Content[Field],
): void => {
  const record = plainRecord(live);
  if (record[field] === value) return;
  record[field] = value;
  fieldSignals.get(record)?.get(field)?.[1](undefined);
};

/** A live record by id. A missing one can be followed like any other. */
export interface KeyedStore<Value> {
  readonly values: Readonly<Record<string, Value | undefined>>;
  /** Undefined takes it away. */
  readonly set: (key: string, value: Value | undefined) => void;
  readonly replace: (entries: Iterable<readonly [key: string, value: Value]>) => void;
}
export const createKeyedStore = <Value>(): KeyedStore<Value> => {
  const values = createStored<Record<string, Value | undefined>>({});
  return {
    values,
    set: (key, value) => {
      const others = Object.entries(plainRecord(values)).filter(([other]) => other !== key);
      updateStored(values, Object.fromEntries(value === undefined ? others : [...others, [key, value]]));
    },
    replace: (entries) => void updateStored(values, Object.fromEntries(entries)),
  };
};

/** For plain values as they come from the main process. */
export const isSameValue = (one: unknown, other: unknown): boolean => {
  if (one === other) return true;
  if (typeof one !== 'object' || typeof other !== 'object' || one === null || other === null) return false;
  const [fields, otherFields] = [Object.keys(one), Object.keys(other)];
  return (
    fields.length === otherFields.length &&
    Array.isArray(one) === Array.isArray(other) &&
    fields.every((field) => Object.hasOwn(other, field) && isSameValue(Reflect.get(one, field), Reflect.get(other, field)))
  );
};
