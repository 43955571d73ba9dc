/** The words for a program that could not be installed or updated. */
import { isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { isFixedSourceText } from '@tevu/i18n/source-recognition';
import { sourceText } from '@tevu/i18n/source-text';
import { errorCode } from '../../core/error-code.ts';

/**
 * Three codes share one text because each of them means that the place could not be written to.
 */
const REASONS = {
  EACCES: 'error.provider.installNoWriteAccess',
  EPERM: 'error.provider.installNoWriteAccess',
  EROFS: 'error.provider.installNoWriteAccess',
  ENOSPC: 'error.provider.installNoDiskSpace',
} as const;
/**
 * Passes on a detail only when it is a string that begins with "download/"; any other shape gives
 * null.
 */
const downloadDetail = (failure: unknown): string | null => {
  const detail = isDynamicRecord(failure) ? failure.detail : null;
  return isString(detail) && detail.startsWith('download/') ? detail : null;
};

/** Only texts of our own are shown: the system's name private paths, and administrators of a team read them. */
const ownReason = (failure: unknown): string =>
  failure instanceof Error && isFixedSourceText(failure.message) ? failure.message : sourceText('error.provider.tryAgain');

/**
 * An update always gets the update text. In a first install, a download detail keeps its own
 * reason, and only then do system codes count: ENOSPC gives the text about disk space and the
 * detail "install/ENOSPC".
 */
export const runtimeInstallFailure = (
  failure: unknown,
  isFirstInstall: boolean,
  provider: string,
): { readonly message: string; readonly detail: string | null } => {
  const reason = ownReason(failure);
  const detail = downloadDetail(failure);
  if (!isFirstInstall) return { message: sourceText('error.provider.cliUpdateFailed', { provider, reason }), detail };
  if (detail) return { message: reason, detail };
  const { code } = errorCode(failure);
  // Object.hasOwn accepts only the codes listed in REASONS, so an inherited name such as
  // "toString" never counts as one.
  const { code: known = '' } = errorCode(failure, (one) => Object.hasOwn(REASONS, one));
  const ofSystem = ownValue(REASONS, known);
  return {
    message: sourceText('error.provider.runtimeInstallFailed', { reason: ofSystem ? sourceText(ofSystem) : reason }),
    detail: code === undefined ? null : `install/${code}`,
  };
};
