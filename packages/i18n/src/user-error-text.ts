import type { Locale } from '@tevu/contracts/app-language';
import { classifyUserError, errorMessage, errorReference, type UserErrorKind } from '@tevu/contracts/user-errors';
import type { SourceKey } from './messages/en/source.ts';
import { localizeSourceText, matchingSourceKeys } from './source-recognition.ts';
import { translateFor } from './translate-for.ts';

const KIND_SENTENCES: Readonly<Record<Exclude<UserErrorKind, 'unknown'>, SourceKey>> = {
  network: 'error.kind.network',
  timeout: 'error.kind.timeout',
  storage: 'error.kind.storage',
  'file-permission': 'error.kind.filePermission',
  'not-found': 'error.kind.notFound',
  'read-only': 'error.kind.readOnly',
  conflict: 'error.kind.conflict',
  auth: 'error.kind.auth',
  permission: 'error.kind.permission',
  'rate-limit': 'error.kind.rateLimit',
  service: 'error.kind.service',
};

export interface ErrorDetails {
  readonly message: string;
  /** A short code to quote; null when nothing safe identifies the failure. */
  readonly reference: string | null;
}

/**
 * The sentence that tells a person of a failure: its own text when the application wrote it, else what its kind says.
 * The fallback is the screen's own, for when nothing better is known. Words of a system or a stranger are never shown.
 */
export const userErrorMessage = (error: unknown, fallback: string, locale: Locale): string => {
  const text = errorMessage(error, '');
  if (matchingSourceKeys(text).length > 0) return localizeSourceText(text, locale);
  const kind = classifyUserError(error);
  return kind === 'unknown' ? fallback : translateFor(locale)(KIND_SENTENCES[kind]);
};

export const userErrorDetails = (error: unknown, fallback: string, locale: Locale): ErrorDetails => ({
  message: userErrorMessage(error, fallback, locale),
  reference: errorReference(error),
});
