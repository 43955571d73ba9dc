import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { redactOutputText } from './redaction.ts';

const isIdKey = (key: string): boolean => key === 'id' || key.endsWith('Id');

/** A copy of plain data that people or programs may read: every text in it, but for ids, without secrets. */
export const withoutSecrets = <Value>(value: Value): Value => {
  const convert = (part: unknown): unknown => {
    if (isString(part)) return redactOutputText(part);
    if (Array.isArray(part)) return part.map(convert);
    if (!isDynamicRecord(part)) return part;
    return Object.fromEntries(Object.entries(part).map(([key, entry]) => [key, isIdKey(key) ? entry : convert(entry)]));
  };
  return convert(value) as Value;
};
