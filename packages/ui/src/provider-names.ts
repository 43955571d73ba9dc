import { agentProviderName } from '@tevu/contracts/agent-providers';
import { isProviderId, type ProviderRef } from '@tevu/contracts/agents';

/** Whether this installation can set up the provider, sign in to it and choose its models. */
export { isProviderId as isKnownAgentProvider } from '@tevu/contracts/agents';

/** The id of a provider that another computer brought along, or nothing for one of ours. */
export const foreignProvider = (provider: ProviderRef): ProviderRef | undefined =>
  isProviderId(provider) ? undefined : provider;

/** The name that a person reads. For a foreign provider that is what its host calls it. */
export const providerDisplayName = (provider: ProviderRef, hostLabel = ''): string =>
  isProviderId(provider) ? agentProviderName(provider) : hostLabel.trim() || provider;
