import { redactEmbeddedJson } from './embedded-json.ts';
import { CIRCULAR, REDACTED, TOO_DEEP, UNSERIALIZABLE } from './marks.ts';
import { markRegisteredSecrets } from './registered-secrets.ts';
import { isSecretName } from './secret-names.ts';
import { redactCredentials, redactEmails } from './text-rules.ts';

const MAX_CONVERSION_DEPTH = 12;
const MAX_ENVIRONMENT_DEPTH = 64;

/** Too short for a credential that shows by its form: most keys and values of a record, of which a payload has thousands. */
const SHORT_AND_PLAIN = /^[\w .,/]{0,14}$/;

/** Removes registered secrets, credentials that show by their form, e-mail addresses, and secrets inside JSON payloads. */
export const redactText = (text: string): string => {
  const marked = markRegisteredSecrets(text);
  return SHORT_AND_PLAIN.test(marked) ? marked : redactEmbeddedJson(redactEmails(redactCredentials(marked)), redactValue);
};

/**
 * For the output of a tool, which a person reads: secrets go, layout and addresses stay. `countSecretMarks` tells how many
 * went; masking a masked text again changes nothing.
 */
export const redactOutputText = (text: string): string => redactCredentials(markRegisteredSecrets(text));

const entriesOf = (value: object): [string, unknown][] | null => {
  try {
    return Object.entries(value);
  } catch {
    return null;
  }
};

/** Header values may all be secrets, so only their names and their shape stay. */
const redactHeaderStrings = (value: unknown, seen: Set<object>, depth: number): unknown => {
  if (typeof value === 'string') return REDACTED;
  if (typeof value !== 'object' || value === null) return value;
  return convertObject(value, seen, depth, redactHeaderStrings);
};

type Convert = (value: unknown, seen: Set<object>, depth: number) => unknown;

const convertObject = (value: object, seen: Set<object>, depth: number, convert: Convert): unknown => {
  if (seen.has(value)) return CIRCULAR;
  if (depth >= MAX_CONVERSION_DEPTH) return TOO_DEEP;
  seen.add(value);
  if (Array.isArray(value)) return value.map((entry) => convert(entry, seen, depth + 1));
  const entries = entriesOf(value);
  if (!entries) return UNSERIALIZABLE;
  return Object.fromEntries(entries.map(([key, entry]) => [redactText(key), convertEntry(key, entry, seen, depth + 1, convert)]));
};

const convertEntry = (key: string, value: unknown, seen: Set<object>, depth: number, convert: Convert): unknown => {
  if (key.toLowerCase() === 'headers') return redactHeaderStrings(value, seen, depth);
  return isSecretName(key) ? REDACTED : convert(value, seen, depth);
};

const convertError = (error: Error, seen: Set<object>, depth: number): unknown => {
  const { name, message, stack, cause } = error;
  return {
    name: redactText(String(name)),
    message: redactText(String(message)),
    ...(typeof stack === 'string' && { stack: redactText(stack) }),
    ...(cause !== undefined && cause !== error && { cause: convertValue(cause, seen, depth + 1) }),
  };
};

const convertValue: Convert = (value, seen, depth) => {
  try {
    if (typeof value === 'string') return redactText(value);
    if (value === null || value === undefined || typeof value === 'number' || typeof value === 'boolean') return value;
    if (typeof value === 'bigint') return `${value}n`;
    if (typeof value !== 'object') return redactText(String(value));
    if (value instanceof Error) return depth < MAX_CONVERSION_DEPTH ? convertError(value, seen, depth) : TOO_DEEP;
    if (ArrayBuffer.isView(value)) return `[${value.byteLength} bytes]`;
    if (value instanceof Date || value instanceof URL) return redactText(String(value.toJSON()));
    return convertObject(value, seen, depth, convertValue);
  } catch {
    return UNSERIALIZABLE;
  }
};

/** A redacted copy of any value that can be written as JSON. It never fails. */
export const redactValue = (value: unknown): unknown => convertValue(value, new Set(), 0);

const ENVIRONMENT_LINE = /^(\s*(?:export\s+|set\s+)?([A-Za-z_]\w*)=).+$/gm;
const redactEnvironmentLines = (text: string): string =>
  text.replace(ENVIRONMENT_LINE, (line, start: string, name: string) => (isSecretName(name) ? start + REDACTED : line));

/** A copy of parsed JSON without the secret values in lines such as `API_KEY=…`, which the output of a shell may hold. */
export const redactJsonStrings = (value: unknown, depth = 0): unknown => {
  if (typeof value === 'string') return redactEnvironmentLines(value);
  if (typeof value !== 'object' || value === null || depth > MAX_ENVIRONMENT_DEPTH) return value;
  if (Array.isArray(value)) return value.map((entry) => redactJsonStrings(entry, depth + 1));
  return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, redactJsonStrings(entry, depth + 1)]));
};
