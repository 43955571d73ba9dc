import { agentProviderName, defaultProviderModel } from '@tevu/contracts/agent-providers';
import type { AgentModelOption, ModelId, ProviderId } from '@tevu/contracts/agents';
import type { AgentProviderStatus } from '@tevu/contracts/provider-status';
import { sourceText } from '@tevu/i18n/source-text';

interface ModelRequest {
  readonly provider?: ProviderId;
  readonly model?: ModelId;
}

/** The agent that a custom model belongs to. */
const customAgentOf = (model: ModelId): string => model.split('/')[0] ?? model;

/** Says what a person can do about a model that no program lists. */
export const modelUnavailableError = (
  model: ModelId,
  provider: ProviderId | null,
  models: readonly AgentModelOption[],
  statuses: readonly AgentProviderStatus[] = [],
): Error => {
  if (provider === null) return new Error(sourceText('error.agent.modelUnavailable'));
  const isCustom = provider === 'acp';
  const names = { model, provider: isCustom ? customAgentOf(model) : agentProviderName(provider) };
  const status = statuses.find(({ id }) => id === provider);
  if (status?.state !== 'available') return new Error(sourceText('error.agent.modelProviderNotConnected', names));
  // One custom agent that lists nothing says nothing about the others.
  const listsOthers = models.some(
    (option) => option.provider === provider && (!isCustom || customAgentOf(option.id) === customAgentOf(model)),
  );
  if (listsOthers) return new Error(sourceText('error.agent.modelNotInProviderList', names));
  return new Error(
    status.lastError
      ? sourceText('error.agent.modelListEmpty', { ...names, detail: status.lastError })
      : sourceText('error.agent.modelListEmptyNoError', names),
  );
};

/** The model that a request for a new agent names, by itself or by its provider. Null when it names neither. */
export const creationModel = (
  { provider, model }: ModelRequest,
  models: readonly AgentModelOption[],
  statuses: readonly AgentProviderStatus[] = [],
): AgentModelOption | null => {
  const offered = provider === undefined ? models : models.filter((option) => option.provider === provider);
  if (model !== undefined) {
    const option = offered.find(({ id }) => id === model);
    if (!option) throw modelUnavailableError(model, provider ?? null, models, statuses);
    return option;
  }
  if (provider === undefined) return null;
  const option = offered.find(({ id }) => id === defaultProviderModel(provider)) ?? offered[0];
  if (!option) throw new Error(sourceText('error.provider.noModelNamed', { provider: agentProviderName(provider) }));
  return option;
};
