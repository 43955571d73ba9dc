import { defaultProviderModel } from '@tevu/contracts/agent-providers';
import { type AgentModelOption, isProviderId, type ModelId, type ProviderId, type ReasoningEffort } from '@tevu/contracts/agents';
import type { AgentProviderStatus } from '@tevu/contracts/provider-status';
import { isOneOf } from '@tevu/contracts/runtime-values';
import { creationModel } from '../roster/settings/creation-model.ts';
import type { StoredAgent } from '../roster/stored-agent.ts';
import type { PreferredRuntime } from './collaborators.ts';

export type Runtime = Pick<StoredAgent, 'provider' | 'model' | 'reasoningEffort'>;
export interface RuntimeRequest {
  readonly provider?: ProviderId;
  readonly model?: ModelId;
  readonly reasoningEffort?: ReasoningEffort;
}
export interface Offer {
  readonly models: readonly AgentModelOption[];
  readonly statuses: readonly AgentProviderStatus[];
}

/** The first wish that the model knows, or what it does by itself. */
export const effortOf = (
  { defaultReasoningEffort, supportedReasoningEfforts }: AgentModelOption,
  ...wishes: readonly (ReasoningEffort | undefined)[]
): ReasoningEffort => wishes.find((wish) => isOneOf(wish, supportedReasoningEfforts)) ?? defaultReasoningEffort;

const isDefault = ({ id, provider }: AgentModelOption): boolean =>
  isProviderId(provider) && defaultProviderModel(provider) === id;

/** What a new agent runs on: what the request names, else what the person prefers, else what is there. */
export const startingRuntime = (request: RuntimeRequest, preferred: PreferredRuntime, { models, statuses }: Offer): Runtime => {
  const { provider, model } = preferred;
  const own = models.filter((option) => option.provider === provider);
  const isOnItsWay = isOneOf(statuses.find(({ id }) => id === provider)?.state, ['not-started', 'checking']);
  const offered = own.length > 0 || isOnItsWay ? own : models;
  const choice =
    creationModel(request, models, statuses) ?? offered.find(({ id }) => id === model) ?? offered.find(isDefault) ?? offered[0];
  if (choice !== undefined && isProviderId(choice.provider)) {
    return { provider: choice.provider, model: choice.id, reasoningEffort: effortOf(choice, request.reasoningEffort) };
  }
  // Its program has not told its models yet.
  return {
    provider,
    model: model ?? defaultProviderModel(provider) ?? 'default',
    reasoningEffort: request.reasoningEffort ?? 'medium',
  };
};
