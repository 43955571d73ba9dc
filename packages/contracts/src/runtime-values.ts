/** Tests of plain values, shared by both sides of every boundary. None of them throws. */

export type DynamicRecord = Record<string, unknown>;

export const isString = (value: unknown): value is string => typeof value === 'string';
export const isNumber = (value: unknown): value is number => typeof value === 'number';
export const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean';

/** An object that is neither null, a list nor a function. */
export const isDynamicRecord = (value: unknown): value is DynamicRecord =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const isOneOf = <const T extends readonly unknown[]>(value: unknown, members: T): value is T[number] =>
  members.includes(value);

export const isHttpsUrl = (value: unknown): value is string => {
  if (!isString(value)) return false;
  try {
    return new URL(value).protocol === 'https:';
  } catch {
    return false;
  }
};

/** A value of a map under its own key; names such as "constructor" never reach the prototype. */
export const ownValue = <T>(map: Readonly<Record<string, T>>, key: string): T | undefined =>
  Object.hasOwn(map, key) ? map[key] : undefined;
