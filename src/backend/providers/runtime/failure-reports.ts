/** What a person and the log read about a program that failed or complains. */
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import { redactText } from '../../core/logger.ts';
import { ignoredCodexSettings } from '../clients/codex/codex-diagnostics.ts';
import {
  isLocalServiceFailure,
  localServiceFailureRowMessage,
  serverWords,
  shortenDiagnostic,
} from '../clients/provider-diagnostics.ts';
import { isOpenCodeFreeLimit } from '../clients/usage-limit-text.ts';

/** The failure in words that help, where there are some; without secrets in any case. */
export const readableProviderFailure = (provider: ProviderId, failure: Error): Error => {
  const text = serverWords(failure.message.trim());
  const words =
    provider === 'opencode' && isOpenCodeFreeLimit(text)
      ? sourceText('error.provider.opencodeFreeLimit')
      : isLocalServiceFailure(text)
        ? localServiceFailureRowMessage(agentProviderName(provider))
        : shortenDiagnostic(redactText(text));
  return new Error(words, { cause: failure });
};

/** The settings that Codex ignores, by name: the person gets no paths. Null for any other notice. */
export const ignoredSettingsNotice = (summary: string): string | null => {
  const ignored = ignoredCodexSettings(summary);
  if (!ignored) return null;
  const { count, keys } = ignored;
  return keys.length > 0
    ? sourceText('error.provider.codexConfigIgnored', { count, settings: keys.join(', ') })
    : sourceText('error.provider.codexConfigIgnoredUnnamed', { count });
};
