import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { redactOutputText } from './redaction.ts';
import { markRegisteredSecrets } from './registered-secrets.ts';

const isIdKey = (key: string): boolean => key === 'id' || key.endsWith('Id');

const withTexts = <Value>(value: Value, mask: (text: string) => string): Value => {
  const convert = (part: unknown): unknown => {
    if (isString(part)) return mask(part);
    if (Array.isArray(part)) return part.map(convert);
    if (!isDynamicRecord(part)) return part;
    return Object.fromEntries(Object.entries(part).map(([key, entry]) => [key, isIdKey(key) ? entry : convert(entry)]));
  };
  return convert(value) as Value;
};

/** A copy of plain data that people or programs may read: every text in it, but for ids, without secrets. */
export const withoutSecrets = <Value>(value: Value): Value => withTexts(value, redactOutputText);

/**
 * The same for what a person decides on. Only values that are known to be secret are masked: what merely looks like one can be
 * chosen by whoever asks, to hide what they ask for.
 */
export const withoutKnownSecrets = <Value>(value: Value): Value => withTexts(value, markRegisteredSecrets);
