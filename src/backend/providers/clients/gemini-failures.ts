/** Why a request to Google's models failed. */
import { RequestError } from '@agentclientprotocol/sdk';
import { sourceText } from '@tevu/i18n/source-text';
import { shortenDiagnostic, withoutErrorPrefix } from './provider-diagnostics.ts';

const REQUEST_FAILURES = [
  [/\bRESOURCE_EXHAUSTED\b|\bquota\b|\b429\b/i, 'requestRateLimit'],
  [/\bUNAVAILABLE\b|\boverloaded\b|\b503\b/i, 'requestOverloaded'],
  [/\bbilling\b|\bFAILED_PRECONDITION\b/i, 'requestBilling'],
] as const;
const requestFailure = (text: string): string | null => {
  const kind = REQUEST_FAILURES.find(([pattern]) => pattern.test(text))?.[1];
  return kind ? sourceText(`error.provider.${kind}`, { detail: shortenDiagnostic(text) }) : null;
};

/** A turn that the server failed and reported as an answer. */
export const geminiTurnFailure = (text: string): string =>
  /\b(?:API key not valid|API_KEY_INVALID)\b/.test(text)
    ? sourceText('error.provider.geminiKeyRefused')
    : (requestFailure(text) ?? shortenDiagnostic(text));

/** Only what the server answered is Google's to explain. */
export const geminiRequestFailure = (error: unknown, detail: string): string =>
  error instanceof RequestError ? (requestFailure(withoutErrorPrefix(detail)) ?? detail) : detail;
