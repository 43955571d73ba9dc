/**
 * What a failure may tell a person: its kind, from which a screen chooses the way out that it offers, and a short
 * reference that can be quoted because it holds nothing of the failure's own text.
 */
import { type DynamicRecord, isDynamicRecord, isString } from './runtime-values.ts';

const REFERENCE_PART = /^[\w-]{1,80}$/;
const REFERENCE = /^[a-z][\w-]{0,39}(?:\/[\w-]{1,80}){1,4}$/;

/** The text when it is a well-formed reference, also one that a peer or a service sent. */
export const safeReference = (text: unknown): string | null => (isString(text) && REFERENCE.test(text) ? text : null);

/** A reference made of the parts that are there, such as "http", a status and a code. */
export const referenceFrom = (...parts: readonly (string | number | null | undefined)[]): string =>
  parts.filter((part) => part !== null && part !== undefined && part !== '').join('/');

export const withReference = <Issue extends object>(
  issue: Issue,
  reference: string | null,
): Issue & { reference: string | null } => ({
  ...issue,
  reference,
});

// Only the message of a failure crosses to a page, so its reference travels at the end of it, in signs that no prose uses.
const REFERENCE_CARRIER = /\s*⟨([\w/-]{1,400})⟩/;

export const messageWithoutReference = (message: string): string => message.replace(REFERENCE_CARRIER, '');

const NETWORK_CODES: readonly string[] = [
  'ECONNREFUSED',
  'ECONNRESET',
  'ECONNABORTED',
  'ENOTFOUND',
  'ENETUNREACH',
  'ENETDOWN',
  'EHOSTUNREACH',
  'EHOSTDOWN',
  'EADDRNOTAVAIL',
  'EAI_AGAIN',
  'EAI_NODATA',
  'EAI_NONAME',
  'EPIPE',
  'ERR_ADDRESS_UNREACHABLE',
  'ERR_CONNECTION_ABORTED',
  'ERR_CONNECTION_CLOSED',
  'ERR_CONNECTION_FAILED',
  'ERR_CONNECTION_REFUSED',
  'ERR_CONNECTION_RESET',
  'ERR_INTERNET_DISCONNECTED',
  'ERR_NAME_NOT_RESOLVED',
  'ERR_NETWORK_CHANGED',
  'ERR_PROXY_CONNECTION_FAILED',
];
const OTHER_CODES = [
  'ETIMEDOUT',
  'ERR_CONNECTION_TIMED_OUT',
  'ENOSPC',
  'EDQUOT',
  'EACCES',
  'EPERM',
  'ENOENT',
  'EROFS',
  'EEXIST',
  'EBUSY',
  'EISDIR',
  'ENOTDIR',
  'ENOTEMPTY',
  'EMFILE',
  'EINVAL',
  'EIO',
];
const ERRNO_CODE = new RegExp(`\\b(?:${[...NETWORK_CODES, ...OTHER_CODES].join('|')})\\b`);
const PLATFORM_CODE = /\b(?:(?:SQLITE_|ERR_)[A-Z_]+|(?:ECONN|ENOT|EAI_|ETIMEDOUT)[A-Z_]*)\b/;
const NETWORK_MESSAGE =
  /fetch failed|failed to fetch|network ?error|network request failed|socket hang up|socket disconnected|connection (?:refused|reset|closed|lost|error)|getaddrinfo|load failed/i;
const RATE_LIMIT_SIGNALS = /rate.?limit|too many requests|usage limit|quota (?:exceeded|reached)|overloaded/i;
const AUTH_SIGNALS =
  /unauthori[sz]ed|unauthenticated|not (?:signed|logged) in|(?:sign|log) ?in (?:again|required|first)|please (?:sign|log) ?in|authentication (?:failed|required|error)|invalid (?:api.?key|credentials|token|x-api-key)|(?:token|session|credentials) (?:has |have )?expired|\/login\b/i;
const HTTP_STATUS = /^(?:HTTP )?([1-5]\d\d)(?=:|\b)/;

const messageOf = (failure: unknown): string => {
  if (isString(failure)) return failure;
  const message = isDynamicRecord(failure) ? failure.message : '';
  return isString(message) ? message : '';
};
const normalizeMessage = (failure: unknown): string => messageOf(failure).replace(/^\s*(?:Error:\s*)*/, '');
const errnoCode = (message: string): string | null => ERRNO_CODE.exec(message)?.[0] ?? null;
/** The codes of a system are written in capitals; the others are an application's own. */
const codeReference = (code: string): string => `${/^[A-Z][A-Z0-9_]*$/.test(code) ? 'errno' : 'error'}/${code}`;
const typedCode = (failure: DynamicRecord): string | null =>
  isString(failure.code) && REFERENCE_PART.test(failure.code) ? failure.code : null;
const statusField = ({ status }: DynamicRecord): number | null =>
  Number.isInteger(status) && (status as number) >= 100 && (status as number) <= 599 ? (status as number) : null;

/** The system code or typed code that a failure carries. */
export const errorCode = (failure: unknown): string | null => {
  try {
    return (isDynamicRecord(failure) ? typedCode(failure) : null) ?? errnoCode(messageOf(failure));
  } catch {
    return null;
  }
};

const MAX_CAUSES = 3;

const findReference = (failure: unknown, depth: number): string | null => {
  const fields: DynamicRecord = isDynamicRecord(failure) ? failure : {};
  const carried = safeReference(fields.reference) ?? safeReference(REFERENCE_CARRIER.exec(messageOf(failure))?.[1]);
  if (carried) return carried;
  const code = typedCode(fields);
  const status = statusField(fields);
  if (status !== null) return referenceFrom('http', status, code);
  if (code) return codeReference(code);
  const message = normalizeMessage(failure);
  const named = errnoCode(message) ?? PLATFORM_CODE.exec(message)?.[0];
  if (named) return codeReference(named);
  const leading = HTTP_STATUS.exec(message)?.[1];
  if (leading) return `http/${leading}`;
  if (NETWORK_MESSAGE.test(message)) return 'network/fetch';
  const isError = failure instanceof Error;
  const cause = isError ? (failure as { cause?: unknown }).cause : undefined;
  const below = cause !== undefined && cause !== failure && depth < MAX_CAUSES ? findReference(cause, depth + 1) : null;
  if (below) return below;
  if (isString(fields._tag)) return safeReference(`error/${fields._tag}`);
  return isError && failure.name !== 'Error' ? safeReference(`error/${failure.name}`) : null;
};

/** A short code that is safe to show and to quote, or null when nothing safe identifies the failure. */
export const errorReference = (failure: unknown): string | null => {
  try {
    return findReference(failure, 0);
  } catch {
    return null;
  }
};

/** The failure's own text without the reference that travelled in it, or the fallback when it has none. */
export const errorMessage = (failure: unknown, fallback: string): string => {
  try {
    return messageWithoutReference(messageOf(failure)).trim() || fallback;
  } catch {
    return fallback;
  }
};

/** The failure in the form in which it crosses to a page: its text, which carries its reference. */
export const carryReference = (failure: unknown): Error => {
  const reference = errorReference(failure);
  return new Error(`${errorMessage(failure, '')}${reference === null ? '' : ` ⟨${reference}⟩`}`.trim());
};

export type UserErrorKind =
  | 'network'
  | 'timeout'
  | 'storage'
  | 'file-permission'
  | 'not-found'
  | 'read-only'
  | 'conflict'
  | 'auth'
  | 'permission'
  | 'rate-limit'
  | 'service'
  | 'unknown';

/** Failures of the links between computers, which say in their class what happened. */
const LINK_ERROR_NAMES: Readonly<Record<string, UserErrorKind>> = {
  RequestTimeoutError: 'timeout',
  TeamWebRtcConnectError: 'network',
  SshTunnelError: 'network',
};
const CODE_KINDS: Readonly<Record<string, UserErrorKind>> = {
  ...Object.fromEntries(NETWORK_CODES.map((code) => [code, 'network'])),
  ETIMEDOUT: 'timeout',
  ERR_CONNECTION_TIMED_OUT: 'timeout',
  ENOSPC: 'storage',
  EACCES: 'file-permission',
  EPERM: 'file-permission',
  ENOENT: 'not-found',
  EROFS: 'read-only',
  EEXIST: 'conflict',
};
const STATUS_KINDS: Readonly<Record<string, UserErrorKind>> = { 401: 'auth', 403: 'permission', 429: 'rate-limit' };

const findKind = (failure: unknown): UserErrorKind => {
  const name = failure instanceof Error ? failure.name : '';
  if (Object.hasOwn(LINK_ERROR_NAMES, name)) return LINK_ERROR_NAMES[name]!;
  const message = normalizeMessage(failure);
  if (NETWORK_MESSAGE.test(message)) return 'network';
  const kind = CODE_KINDS[errnoCode(message) ?? ''];
  if (kind) return kind;
  if (name === 'TimeoutError') return 'timeout';
  const status = HTTP_STATUS.exec(message)?.[1] ?? '';
  if (STATUS_KINDS[status]) return STATUS_KINDS[status];
  if (status.startsWith('5')) return 'service';
  if (RATE_LIMIT_SIGNALS.test(message)) return 'rate-limit';
  return AUTH_SIGNALS.test(message) ? 'auth' : 'unknown';
};

/** The kind of a failure by its own text and class. Whoever holds a typed failure passes its cause. */
export const classifyUserError = (failure: unknown): UserErrorKind => {
  try {
    return findKind(failure);
  } catch {
    return 'unknown';
  }
};
