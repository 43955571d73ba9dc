/** What a failed start means: what the person reads, and whether it is worth another try. */
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import { isFixedSourceText, matchingSourceKeys } from '@tevu/i18n/source-recognition';
import { sourceText } from '@tevu/i18n/source-text';
import { redactText } from '../../core/logger.ts';
import { CodexCliError } from '../clients/program-detection.ts';
import { isProviderTimeout, isSignInError } from '../clients/provider-diagnostics.ts';

export interface StartFailure {
  readonly state: 'sign-in-required' | 'not-installed' | 'outdated' | 'error';
  readonly message: string;
  /** It may pass by itself, so there are further tries. */
  readonly isPassing: boolean;
  /** What the person reads until the next one. */
  readonly messageMeanwhile?: string;
}

const ROW_STATES = { missing: 'not-installed', outdated: 'outdated', invalid: 'error' } as const;
/** The application offers to install these itself, so a missing program is a fault to mend and not a choice. */
const INSTALLED_BY_APPLICATION: readonly ProviderId[] = ['codex', 'claude'];

/** Texts of the system or of a program can name private paths, and administrators of a team read these messages. */
const isOwnText = (text: string): boolean => isFixedSourceText(text) || matchingSourceKeys(text).length > 0;

export const startFailure = (provider: ProviderId, failure: Error): StartFailure => {
  const name = { provider: agentProviderName(provider) };
  if (isSignInError(failure)) return { state: 'sign-in-required', message: redactText(failure.message), isPassing: false };
  if (failure instanceof CodexCliError && failure.code !== 'timeout') {
    const isMissingHere = failure.code === 'missing' && INSTALLED_BY_APPLICATION.includes(provider);
    const state = isMissingHere ? 'error' : ROW_STATES[failure.code];
    return { state, message: redactText(failure.message), isPassing: false };
  }
  if (isProviderTimeout(failure)) {
    const message = sourceText('error.provider.cliTimedOutRefresh', name);
    return { state: 'error', message, isPassing: true, messageMeanwhile: sourceText('error.provider.cliTimedOut', name) };
  }
  const message = isOwnText(failure.message) ? failure.message : sourceText('error.provider.connectFailed', name);
  return { state: 'error', message, isPassing: true };
};
