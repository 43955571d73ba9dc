/*
 * Guards that narrow unknown values, built on one another from bounded strings up to request ids.
 */
import { INPUT_LIMITS } from './input-limits.ts';
import { isNumber, isString } from './runtime-values.ts';

export type RequestId = number | string;

export const isBoundedString = (value: unknown, maximum: number): value is string => isString(value) && value.length <= maximum;

export const isNullableBoundedString = (value: unknown, maximum: number): value is string | null =>
  value === null || isBoundedString(value, maximum);

/**
 * An empty string is no identifier, and so no request id either.
 */
export const isIdentifier = (value: unknown): value is string =>
  isBoundedString(value, INPUT_LIMITS.identifier) && value.length > 0;

export const isRequestId = (value: unknown): value is RequestId => isNumber(value) || isIdentifier(value);

/**
 * Nothing is converted: the string "5" is refused, as are NaN and both infinities.
 */
export const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);

/**
 * Both ends belong to the range.
 */
export const integerInRange = (value: unknown, minimum: number, maximum: number): value is number =>
  Number.isInteger(value) && (value as number) >= minimum && (value as number) <= maximum;
