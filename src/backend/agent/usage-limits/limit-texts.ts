/** A spent limit, in the words of providers: the person reads the same sentence whoever told of it. */
import { sourceText } from '@tevu/i18n/source-text';
import { isOpenCodeFreeLimit, isPlanLimitDiagnostic, isUsageLimitDiagnostic } from '../../providers/clients/usage-limit-text.ts';

const FREE_LIMIT = sourceText('error.provider.opencodeFreeLimit');
const USAGE_LIMIT = sourceText('error.provider.usageLimitReached');

/** Null for a line about anything else, such as a try that is repeated. */
export const toollessLimitMessage = (text: string): string | null => {
  const line = text.trim();
  if (line === '') return null;
  if (isOpenCodeFreeLimit(line) || line.includes(FREE_LIMIT)) return FREE_LIMIT;
  const isSpent = line.includes(USAGE_LIMIT) || isPlanLimitDiagnostic(line) || isUsageLimitDiagnostic(line);
  return isSpent ? USAGE_LIMIT : null;
};

/** The limit behind a failure, which may lie several causes deep. */
export const shownToollessFailure = (failure: unknown): string | null => {
  const visited = new Set<unknown>();
  for (let cause = failure; cause !== undefined && cause !== null && !visited.has(cause); ) {
    visited.add(cause);
    if (typeof cause === 'string') return toollessLimitMessage(cause);
    if (isOpenCodeFreeLimit(cause)) return FREE_LIMIT;
    if (!(cause instanceof Error)) return null;
    const message = toollessLimitMessage(cause.message);
    if (message !== null) return message;
    cause = cause.cause;
  }
  return null;
};
