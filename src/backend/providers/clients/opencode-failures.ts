/**
 * Why a turn of OpenCode failed: on its own models, or on an endpoint that the person added. The kind comes first and
 * the provider's own words follow, so that a bill, a throttle and a lost connection can be told apart.
 */
import { RequestError } from '@agentclientprotocol/sdk';
import type { ModelId } from '@tevu/contracts/agents';
import { customModelIdOfKey } from '@tevu/contracts/custom-models';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import {
  AUTH_REQUIRED,
  INTERNAL_ERROR,
  isLocalServiceFailure,
  shortenDiagnostic,
  withoutErrorPrefix,
} from './provider-diagnostics.ts';
import { isOpenCodeFreeLimit, isUsageLimitDiagnostic } from './usage-limit-text.ts';

type Redact = (text: string) => string;

export interface FailedTurn {
  /** A protocol error, another failure, or the text with which a turn ended. */
  readonly error: unknown;
  /** The failure's text, already redacted. */
  readonly detail: string;
  readonly redact: Redact;
  readonly model: ModelId;
}
interface LoggedTurn extends FailedTurn {
  readonly log: (line: string) => void;
}

// What providers write, tried in this order. Names of patterns tell what the provider means.

const OUTPUT_LIMIT =
  /\bmax(?:imum)?[_ ](?:(?:completion|output|new)[_ ])?tokens\b.{0,80}\b(?:too large|exceeds?|at most|must be|less than)\b/is;
const CONTEXT_LIMIT =
  /\bcontext[_ ](?:length|window|size|limit)\b|\bexceeds? (?:the )?(?:model|context) limit\b|\btoo large to compact\b|\bprompt is too long\b/i;
const TOOLS_UNSUPPORTED =
  /\b(?:not|n't|no|cannot) support\w*\b.{0,40}\b(?:tools?|functions?)\b|\btools?\b.{0,40}\bnot supported\b|\benable-auto-tool-choice\b/i;
const RATE_LIMIT = /\brate[_ -]?limit|\btoo many requests\b|\b429\b/i;
const KEY_REJECTED =
  /\b(?:incorrect|invalid|missing|expired|no)\b.{0,20}\b(?:api[_ -]?key|credentials|token)\b|\bapi key not valid\b|\bunauthori[sz]ed\b|\bforbidden\b|\bauthentication (?:failed|required|error)\b|\b40[13]\b/i;
const MODEL_UNKNOWN =
  /\bmodel\b.{0,160}\b(?:not found|not exist|not loaded|unknown)\b|\b(?:unknown|invalid|no such) model\b|\bmodel_not_found\b/i;
const FORMAT_MISMATCH = /\binvalid json response\b|\btype validation failed\b|\bunrecognized request url\b/i;
const PATH_UNKNOWN = /\b404\b|^not found\b/i;
const NETWORK_FAILURE =
  /\bE(?:CONN\w+|NOTFOUND|AI_AGAIN|TIMEDOUT|HOSTUNREACH|NETUNREACH)\b|\b(?:fetch failed|unable to connect|connection (?:refused|reset|closed)|socket hang up)\b/i;
const UNREADABLE_CONTENT =
  /\bimage_url\b|\binvalid content type\b|\bunsupported (?:content|media|file)\b|\b(?:not|n't|no|cannot) support\w*\b.{0,40}\b(?:images?|vision|files?|audio|pdf)\b/i;
const STOP_REASON = /^(?:end_turn|max_tokens|max_turn_requests|refusal|cancelled)$/;

const REQUEST_FAILURES = [
  [
    /\b(?:could not|cannot|failed to|unable to) (?:process|decode|read)\b.{0,40}\b(?:image|file|document|pdf)\b/i,
    'opencodeInvalidUpload',
  ],
  [/\binsufficient balance\b|\bpayment required\b|\bbilling\b|\b402\b/i, 'requestBilling'],
  [RATE_LIMIT, 'requestRateLimit'],
  [/\boverloaded\b|\b(?:502|503|529)\b/i, 'requestOverloaded'],
  [NETWORK_FAILURE, 'requestOffline'],
] as const;
const requestFailure = (text: string) => REQUEST_FAILURES.find(([pattern]) => pattern.test(text))?.[1];

const isServiceFailure = (error: unknown): boolean =>
  error instanceof RequestError &&
  error.code === INTERNAL_ERROR &&
  (isLocalServiceFailure(error.message) || /^internal error\.?$/i.test(error.message.trim()));

const providerOfModel = (model: ModelId): string | null => /^([^/]+)\//.exec(model)?.[1] ?? null;

/** The text for a model whose provider wants a sign-in inside of OpenCode, or null. */
export const openCodeAuthRequired = (error: unknown, model: ModelId): string | null => {
  if (!(error instanceof RequestError) || error.code !== AUTH_REQUIRED) return null;
  const provider = providerOfModel(model);
  return provider && !/opencode/i.test(provider)
    ? sourceText('error.provider.opencodeAuthRequired', { provider })
    : sourceText('error.provider.opencodeAuthRequiredUnknown');
};

export const openCodeRequestFailure = ({ error, detail, redact, log }: Omit<LoggedTurn, 'model'>): string => {
  if (!(error instanceof RequestError) || error.code !== INTERNAL_ERROR) return detail;
  const reason = error.message.replace(/^Internal error:\s*/, '');
  if (isDynamicRecord(error.data) && isOpenCodeFreeLimit(error.data)) return sourceText('error.provider.opencodeFreeLimit');
  if (/api key has expired.*opencode console/is.test(detail)) return sourceText('error.provider.opencodeKeyExpired');
  if (isUsageLimitDiagnostic(reason)) return redact(reason);
  if (UNREADABLE_CONTENT.test(reason)) {
    log(`OpenCode model refused the chat content: ${reason}`);
    return sourceText('error.provider.opencodeUnreadableContent');
  }
  const kind = requestFailure(reason);
  return kind ? sourceText(`error.provider.${kind}`, { detail: shortenDiagnostic(redact(reason)) }) : detail;
};

const CREDENTIALS_REJECTED = /invalid api key|api key not valid|unauthori[sz]ed|token refresh failed|authentication failed/i;

/** A turn on a model that is not the person's own endpoint. */
export const freeModelFailure = (turn: LoggedTurn): string => {
  const signIn = openCodeAuthRequired(turn.error, turn.model);
  if (signIn) return signIn;
  if (CREDENTIALS_REJECTED.test(turn.detail)) {
    const detail = shortenDiagnostic(withoutErrorPrefix(turn.detail));
    return sourceText('error.provider.opencodeCredentialsRejected', { detail });
  }
  return isServiceFailure(turn.error) ? sourceText('error.provider.opencodeServiceFailure') : openCodeRequestFailure(turn);
};

/** A turn on an endpoint of the person's own, whose key, address and model ids they can change. */
export const customEndpointFailure = (turn: FailedTurn, endpoint: { readonly name: string; readonly host: string }): string => {
  const { error, model } = turn;
  const words = withoutErrorPrefix(turn.detail);
  const { name, host } = endpoint;
  const detail = shortenDiagnostic(words);
  const keyRejected = () => sourceText('error.provider.customKeyRejected', { name, detail });

  if (OUTPUT_LIMIT.test(words)) return sourceText('error.provider.customOutputLimit', { name, detail });
  if (typeof error === 'string' && !STOP_REASON.test(error)) return turn.detail;
  if (CONTEXT_LIMIT.test(words)) return sourceText('error.provider.customContextLimit');
  if (TOOLS_UNSUPPORTED.test(words)) return sourceText('error.provider.customToolsUnsupported');
  if (RATE_LIMIT.test(words)) return sourceText('error.kind.rateLimit');
  if (KEY_REJECTED.test(words)) return keyRejected();
  if (MODEL_UNKNOWN.test(words)) {
    const id = customModelIdOfKey(model.slice(model.indexOf('/') + 1));
    return sourceText('error.provider.customModelUnknown', { name, model: id });
  }
  if (FORMAT_MISMATCH.test(words)) return sourceText('error.provider.customFormatMismatch');
  if (NETWORK_FAILURE.test(words) || PATH_UNKNOWN.test(words)) {
    return sourceText('error.provider.customUnreachable', { name, host, detail });
  }
  if (error instanceof RequestError && error.code === AUTH_REQUIRED) return keyRejected();
  if (isServiceFailure(error)) return sourceText('error.provider.localServiceFailed', { provider: name });
  if (isUsageLimitDiagnostic(words)) return turn.redact(turn.detail);
  if (UNREADABLE_CONTENT.test(words)) return sourceText('error.provider.opencodeUnreadableContent');
  const kind = requestFailure(words);
  return kind && kind !== 'opencodeInvalidUpload'
    ? sourceText(`error.provider.${kind}`, { detail })
    : sourceText('error.provider.customRequestRefused', { name, detail });
};
