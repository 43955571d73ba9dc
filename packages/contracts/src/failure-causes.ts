/**
 * Sorts failures into fixed classes, so that a figure about them can leave a computer without a word that a person or a program
 * wrote: no name, path or message passes.
 */
import { AGENT_PROVIDERS, reasoningEffort } from './agents.ts';
import { anyText, oneOf, optional, REFUSED, record, type TypeOf } from './decoder-kit.ts';
import { isDynamicRecord, isString } from './runtime-values.ts';

export const FAILURE_CAUSES = [
  'authentication',
  'rate_limit',
  'billing',
  'usage_limit',
  'timeout',
  'network',
  'storage',
  'permission',
  'provider_unavailable',
  'invalid_upload_request',
  'unknown',
] as const;
export type FailureCause = (typeof FAILURE_CAUSES)[number];
/**
 * The list is widened because `includes` on the literal types would not take an unknown value.
 */
const isCause = (value: unknown): value is FailureCause => (FAILURE_CAUSES as readonly unknown[]).includes(value);

/** Codes that programs and the system give in place of a sentence. */
const STRUCTURED_CAUSES: ReadonlyMap<string, FailureCause> = new Map([
  ['unauthorized', 'authentication'],
  ['usageLimitExceeded', 'usage_limit'],
  ['serverOverloaded', 'provider_unavailable'],
  ['internalServerError', 'provider_unavailable'],
  ['ENOSPC', 'storage'],
  ['EACCES', 'permission'],
  ['EPERM', 'permission'],
  ['ETIMEDOUT', 'timeout'],
  ['ECONNRESET', 'network'],
  ['ECONNREFUSED', 'network'],
  ['ENOTFOUND', 'network'],
  ['EAI_AGAIN', 'network'],
]);

/**
 * The order counts: when several of these keys hold an object, the first one listed here is used.
 */
const CONNECTION_FAILURES = [
  'httpConnectionFailed',
  'responseStreamConnectionFailed',
  'responseStreamDisconnected',
  'responseTooManyFailedAttempts',
] as const;
/** Null lets the message decide. */
export const codexFailureCause = (info: Readonly<Record<string, unknown>>): FailureCause | null => {
  // A key counts only when its value is an object, even an empty one, because the status is read
  // from it.
  const failure = CONNECTION_FAILURES.map((kind) => info[kind]).find(isDynamicRecord);
  if (!failure) return null;
  const { httpStatusCode: status } = failure;
  // The connection broke without an HTTP answer, so the network is the cause: {
  // responseStreamDisconnected: {} } ends here.
  if (typeof status !== 'number') return 'network';
  const known: Readonly<Record<number, FailureCause>> = { 401: 'authentication', 408: 'timeout', 429: 'rate_limit' };
  // The table goes first, then every other status from 500 up means the provider: 503 gives
  // 'provider_unavailable'. A status such as 400 says too little and gives null.
  return known[status] ?? (status >= 500 ? 'provider_unavailable' : null);
};

/**
 * The words are pieces of a regular expression, so special characters in them keep their meaning.
 * The group makes the word boundaries hold for every alternative: 'rate limit' fits, 'Rate
 * limited' does not. Without the flag `g`, `test` keeps no position between calls, so one
 * expression can serve them all.
 */
const phrases = (...words: string[]): RegExp => new RegExp(`\\b(?:${words.join('|')})\\b`, 'i');
/** The first that fits decides: a message may hold several. */
const MESSAGE_CAUSES: readonly (readonly [RegExp, FailureCause])[] = [
  [phrases('invalid upload request'), 'invalid_upload_request'],
  [
    phrases('401 unauthorized', 'invalid_api_key', 'not authenticated', 'authentication failed', 'authentication_error'),
    'authentication',
  ],
  [phrases('rate[ _-]?limit(?:_error|_exceeded)?', 'too many requests'), 'rate_limit'],
  [phrases('insufficient (?:funds|balance|quota)', 'payment required', 'credits? exhausted'), 'billing'],
  [phrases('usage limit', 'hit your (?:weekly |session )?limit'), 'usage_limit'],
  [phrases('timed out', 'time out', 'ETIMEDOUT', 'gateway time-?out', 'deadline[ _]exceeded'), 'timeout'],
  [
    phrases(
      'fetch failed',
      'failed to fetch',
      'network request failed',
      'connection error',
      'socket hang up',
      'stream disconnected',
      'error sending request',
      'ECONNRESET',
      'ECONNREFUSED',
      'ECONNABORTED',
      'ENOTFOUND',
      'EAI_AGAIN',
    ),
    'network',
  ],
  [phrases('ENOSPC', 'SQLITE_FULL', 'disk full'), 'storage'],
  [phrases('EACCES', 'permission denied', '403 forbidden'), 'permission'],
  [
    phrases(
      'service unavailable',
      'bad gateway',
      'internal server error',
      'overloaded(?:_error)?',
      'server_error',
      'api_error',
      'server had an error',
      'high demand',
      'temporarily unavailable',
      'upstream connect error',
      '(?:API Error|status(?: code)?|HTTP(?:/[\\d.]+)?)\\W{1,4}5\\d\\d',
    ),
    'provider_unavailable',
  ],
  [/\bUNAVAILABLE\b/, 'provider_unavailable'],
];

/**
 * A value may already be a class, a known code or an object with connection details, and is tried
 * in that order. Codes must match exactly, including case. So the code 'timeout' is a class at
 * once, while the same word as a message stays unknown.
 */
const structuredCause = (value: unknown): FailureCause | null => {
  if (isCause(value)) return value;
  if (isString(value)) return STRUCTURED_CAUSES.get(value) ?? null;
  return isDynamicRecord(value) ? codexFailureCause(value) : null;
};
/** The class of any failure, also of one inside another. */
export const classifyFailure = (failure: unknown, depth = 0): FailureCause => {
  // A string or null gets an empty object, so the reads below find nothing instead of throwing.
  const details = typeof failure === 'object' && failure !== null ? (failure as Readonly<Record<string, unknown>>) : {};
  // The Codex details go before the general code: 'usageLimitExceeded' beside the code
  // 'ECONNRESET' gives 'usage_limit'. A code of 'unknown' is a class as well and ends the search
  // here.
  const stated = structuredCause(details.codexErrorInfo) ?? structuredCause(details.code);
  if (stated) return stated;
  // A failure may hold itself.
  const inner = depth < 5 && isDynamicRecord(details.error) ? classifyFailure(details.error, depth + 1) : 'unknown';
  // A class found further in wins over the outer message, which often only wraps it. If the inner
  // failure stays unknown, the message at this level still gets its turn.
  if (inner !== 'unknown') return inner;
  const message = isString(failure) ? failure : details.message;
  // Only the text is searched: '429 Too Many Requests' is a rate limit because of its words, not
  // its number. A message that is missing or no string gives 'unknown'.
  return isString(message) ? (MESSAGE_CAUSES.find(([phrase]) => phrase.test(message))?.[1] ?? 'unknown') : 'unknown';
};

/** Names of models that everybody can use. Any other tells something about a person's own set-up. */
const PUBLIC_MODEL =
  /^(?:(?:openai|anthropic|google|opencode|codex|claude)\/)?(?:gpt-\d+(?:\.\d+)*(?:-(?:mini|nano|pro|codex|max|sol|astra|luna|terra|chat|latest|preview))*|o[134](?:-(?:mini|pro|preview))*|claude-(?:opus|sonnet|haiku|fable)(?:-\d+)*(?:\[1m\])?|gemini-\d+(?:\.\d+)*(?:-(?:pro|flash|lite|preview))*|big-pickle|auto)$/u;
/**
 * The whole name must match, so one unlisted part hides all of it: 'gpt-5.1-codex-mini' passes,
 * 'gpt-4o' becomes 'custom' because of the letter after the number.
 */
export const publicModelName = (model: string): string => (PUBLIC_MODEL.test(model) ? model : 'custom');

/**
 * An operation outside this list makes safeProperties refuse the whole report, whereas an unlisted
 * failure code is only replaced.
 */
export const FAILURE_OPERATIONS = [
  'agent',
  'team',
  'turn',
  'settings',
  'provider',
  'routine',
  'attachment',
  'memory',
  'other',
] as const;
/** Codes of failures that may be told as they are. */
export const FAILURE_CODES: ReadonlySet<string> = new Set([
  ...['create', 'update', 'delete', 'duplicate', 'send', 'search', 'load', 'connect', 'join', 'clear', 'response'].map(
    (what) => `${what}_failed`,
  ),
  ...['avatar_update', 'server_select', 'server_request', 'browser_open', 'microphone', 'download', 'request'].map(
    (what) => `${what}_failed`,
  ),
  'context_compaction_failed',
  'delivery_start_failed',
  'delivery_turn_association_failed',
  'interrupt_failed',
  'memory_commit_failed',
  'provider_history_backfill_pending',
  'provider_metadata_refresh_failed',
  'routine_delivery_failed',
  'routine_delivery_recovery_failed',
  'routine_scheduler_failed',
  'agent_event_failed',
  'cancelled',
]);

/**
 * Free text can enter through failure_code and model alone, and safeProperties rewrites both. A
 * new field with anyText would need the same treatment there.
 */
const failureProperties = record({
  area: optional(oneOf(['agent'])),
  reasoning_effort: optional(reasoningEffort),
  operation: oneOf(FAILURE_OPERATIONS),
  source: oneOf(['action', 'system', 'host']),
  cause_code: oneOf(FAILURE_CAUSES),
  severity: oneOf(['error', 'warning']),
  presentation: optional(oneOf(['banner', 'toast'])),
  failure_code: optional(anyText),
  provider: optional(oneOf(AGENT_PROVIDERS)),
  model: optional(anyText),
  origin: optional(oneOf(['user', 'agent', 'routine', 'unknown'])),
});
export interface FailureProperties extends TypeOf<typeof failureProperties> {}

/** What a report about a failure may hold. Null: it may not be written or sent at all. */
export const safeProperties = (input: unknown): FailureProperties | null => {
  const read = failureProperties.read(input);
  if (read === REFUSED) return null;
  // Both texts are taken out first, so that the spread below cannot carry them along as they came.
  const { failure_code: code, model, ...properties } = read;
  // An absent or empty code adds no key, while an unlisted one becomes 'unknown', which still
  // tells that there was a code. A model is left out for the provider 'acp', even a public name
  // such as 'auto'; without a provider it is told.
  return {
    ...properties,
    ...(code && { failure_code: FAILURE_CODES.has(code) ? code : 'unknown' }),
    ...(model && properties.provider !== 'acp' && { model: publicModelName(model) }),
  };
};
