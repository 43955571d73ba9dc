import { defaultProviderModel } from '@tevu/contracts/agent-providers';
import { type AgentModelOption, isProviderId } from '@tevu/contracts/agents';
import type { AppSetupState } from '@tevu/contracts/app-records';
import type { RuntimeChoice } from '../agent-profile-draft.ts';

const isDefault = ({ provider, id }: AgentModelOption): boolean =>
  isProviderId(provider) && defaultProviderModel(provider) === id;

/** What a new agent runs on until the person chooses: as the application was set up, else what is there. */
export const startingModel = (options: readonly AgentModelOption[], setup: AppSetupState | null): RuntimeChoice | null => {
  const preferred = options.filter(({ provider }) => provider === setup?.preferredProvider);
  const offered = preferred.length > 0 ? preferred : options;
  const option = offered.find(({ id }) => id === setup?.preferredModel) ?? offered.find(isDefault) ?? offered[0];
  if (!option || !isProviderId(option.provider)) return null;
  return { provider: option.provider, model: option.id, reasoningEffort: option.defaultReasoningEffort };
};
