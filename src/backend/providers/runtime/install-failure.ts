/** The words for a program that could not be installed or updated. */
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { isFixedSourceText } from '@tevu/i18n/source-recognition';
import { sourceText } from '@tevu/i18n/source-text';

const REASONS = {
  EACCES: 'error.provider.installNoWriteAccess',
  EPERM: 'error.provider.installNoWriteAccess',
  EROFS: 'error.provider.installNoWriteAccess',
  ENOSPC: 'error.provider.installNoDiskSpace',
} as const;
const CAUSES = 8;

/** The system's code in a failure or its causes. */
const systemCode = (failure: unknown): keyof typeof REASONS | null => {
  let current = failure;
  for (let depth = 0; depth < CAUSES && current instanceof Error; depth++) {
    const { code } = current as { readonly code?: unknown };
    if (isString(code) && Object.hasOwn(REASONS, code)) return code as keyof typeof REASONS;
    current = current.cause;
  }
  return null;
};

const downloadDetail = (failure: unknown): string | null => {
  const detail = isDynamicRecord(failure) ? failure.detail : null;
  return isString(detail) && detail.startsWith('download/') ? detail : null;
};

/** Only texts of our own are shown: the system's name private paths, and administrators of a team read them. */
const ownReason = (failure: unknown): string =>
  failure instanceof Error && isFixedSourceText(failure.message) ? failure.message : sourceText('error.provider.tryAgain');

export const runtimeInstallFailure = (
  failure: unknown,
  isFirstInstall: boolean,
  provider: string,
): { readonly message: string; readonly detail: string | null } => {
  const reason = ownReason(failure);
  const detail = downloadDetail(failure);
  if (!isFirstInstall) return { message: sourceText('error.provider.cliUpdateFailed', { provider, reason }), detail };
  if (detail) return { message: reason, detail };
  const code = systemCode(failure);
  return {
    message: sourceText('error.provider.runtimeInstallFailed', { reason: code ? sourceText(REASONS[code]) : reason }),
    detail: code && `install/${code}`,
  };
};
