/** Turns what agent programs say about a failure into what a person can use. */
import { RequestError } from '@agentclientprotocol/sdk';
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import { clipText } from '@tevu/contracts/clip-text';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { redactText } from '../../core/logger.ts';
import { ProgramFailed } from '../../core/processes/run-program.ts';
import { isMissingCodexThread } from './codex/codex-diagnostics.ts';
import { ProviderClientOperationError, RequestTimeoutError } from './contract.ts';
import { CodexCliError } from './program-detection.ts';
import { MissingProviderSessionError, ProviderSignInError } from './provider-failures.ts';

const DIAGNOSTIC_LENGTH = 300;
/** One line, as long as a person reads. */
export const shortenDiagnostic = (text: string): string => clipText(text.trim().replace(/\s+/g, ' '), DIAGNOSTIC_LENGTH);

const ownFailure = (failure: unknown): unknown => (failure instanceof ProviderClientOperationError ? failure.cause : failure);

export const isProviderTimeout = (failure: unknown): boolean => {
  const own = ownFailure(failure);
  return (
    own instanceof RequestTimeoutError ||
    (own instanceof CodexCliError && own.code === 'timeout') ||
    (own instanceof ProgramFailed && own.reason === 'timeout')
  );
};

/** The code with which programs of the Agent Client Protocol ask for a sign-in. */
export const AUTH_REQUIRED = -32_000;
export const INTERNAL_ERROR = -32_603;

export const isSignInError = (failure: unknown): boolean => {
  const own = ownFailure(failure);
  return own instanceof ProviderSignInError || (own instanceof RequestError && own.code === AUTH_REQUIRED);
};

/** The program works, and the service that it runs for itself does not. */
export const isLocalServiceFailure = (text: string): boolean => /\bservice failure\b/i.test(text);
export const localServiceFailureRowMessage = (provider: string): string =>
  sourceText('error.provider.localServiceFailed', { provider });

// A history that the provider refuses: every later turn of the session fails the same way, so the caller closes it.

/** Reasoning is sealed for the model that wrote it. */
const FOREIGN_REASONING = /\bencrypted[_ ]content\b|\bthought[_ ]signature\b|\binvalid \W?signature\W? in \W?thinking\b/i;
const REJECTED_HISTORY =
  /\bwithout (?:its|a|the) (?:required|corresponding|preceding|following)\b|\btool_(?:use|result|call)\w*\b.{0,80}\b(?:without|missing|unexpected|must be followed)\b|\broles must alternate\b/i;
const MCP_START_FAULT = /\bmcp\b.{0,80}\b(?:start|initiali[sz])\w*.{0,40}\b(?:fail|fault|error)/i;

export const refusedSessionFailure = (provider: ProviderId, message: string): string | null => {
  if (FOREIGN_REASONING.test(message))
    return sourceText('error.provider.foreignReasoning', { provider: agentProviderName(provider) });
  if (provider === 'opencode' && REJECTED_HISTORY.test(message)) return sourceText('error.provider.opencodeSessionRejected');
  if (provider === 'muse' && MCP_START_FAULT.test(message)) return sourceText('error.provider.museMcpStartupFault');
  return null;
};

const ACP_PROVIDERS: readonly ProviderId[] = ['grok', 'opencode', 'antigravity', 'cursor', 'cline', 'acp'];
const MISSING_SESSION =
  /unknown grok session|\bsession\b.*\b(?:not found|does not exist|unknown)\b|\b(?:not found|unknown)\b.*\bsession\b/i;

/** Whether the provider no longer knows a session. A refusal by the program itself is an answer, not a missing session. */
export const isMissingProviderSessionError = (failure: unknown, provider: ProviderId): boolean => {
  const own = ownFailure(failure);
  if (own instanceof RequestError) return false;
  if (own instanceof MissingProviderSessionError) return true;
  if (!(own instanceof Error)) return false;
  if (provider === 'codex') return isMissingCodexThread(own.message);
  return ACP_PROVIDERS.includes(provider) && MISSING_SESSION.test(own.message);
};

const SERVER_REASON_LIMIT = 200;
/** The reason that a server gave for a refused call, without secrets and short; null when it gave none. */
export const serverReason = (failure: unknown): string | null => {
  if (typeof failure !== 'object' || failure === null) return null;
  const { data, message } = failure as { readonly data?: unknown; readonly message?: unknown };
  const text = isDynamicRecord(data) && isString(data.details) ? data.details : message;
  const reason = isString(text) ? redactText(text.trim().replace(/\s+/g, ' ')) : '';
  const letters = [...reason];
  if (letters.length > SERVER_REASON_LIMIT) return `${letters.slice(0, SERVER_REASON_LIMIT - 1).join('')}…`;
  return reason || null;
};

/** Some programs pass on all that a server answered; a person needs its words alone. */
export const serverWords = (text: string): string => {
  try {
    const answer: unknown = JSON.parse(text);
    const { error, message = error } = isDynamicRecord(answer) ? answer : {};
    const words = isDynamicRecord(error) ? error.message : message;
    return isString(words) && words.trim() !== '' ? words.trim() : text;
  } catch {
    return text;
  }
};

/** The text without the words that the protocol's library puts in front of it. */
export const withoutErrorPrefix = (text: string): string => text.replace(/^(?:RequestError:\s*)?(?:Internal error:\s*)?/, '');
