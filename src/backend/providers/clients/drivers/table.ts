import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import { antigravityDriver, clineDriver, cursorDriver, grokDriver, openCodeDriver } from './acp-programs.ts';
import { claudeDriver } from './claude.ts';
import { codexDriver } from './codex.ts';
import { customAgentsDriver } from './custom-agents.ts';
import type { ProviderDriver } from './driver.ts';
import { museDriver } from './muse.ts';
import { piDrivers } from './pi.ts';

/** In the order in which the providers start, behind the preferred one. */
export const BUILT_IN_PROVIDER_DRIVERS: readonly ProviderDriver[] = [
  codexDriver,
  claudeDriver,
  grokDriver,
  cursorDriver,
  antigravityDriver,
  openCodeDriver,
  clineDriver,
  museDriver,
  ...piDrivers,
  customAgentsDriver,
];

export const requireProviderDriver = (
  provider: ProviderId,
  drivers: readonly ProviderDriver[] = BUILT_IN_PROVIDER_DRIVERS,
): ProviderDriver => {
  const driver = drivers.find(({ id }) => id === provider);
  if (!driver) throw new Error(sourceText('error.provider.cliNotReady', { provider: agentProviderName(provider) }));
  return driver;
};
