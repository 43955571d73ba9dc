/** The models that a tool call may name, and how a call that names another one is corrected. */
import { agentProviderName, defaultProviderModel } from '@tevu/contracts/agent-providers';
import {
  AGENT_PROVIDERS,
  type AgentBackupModels,
  type AgentModelChoice,
  type AgentModelOption,
  DEFAULT_PROVIDER_ACCOUNT,
  type ProviderId,
  type ReasoningEffort,
  sameAgentModelChoice,
} from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import type { StoredAgent } from '../roster/stored-agent.ts';
import { ToolRefused } from './tool-result.ts';

/** Null for a provider that has no list of accounts. */
export type ListAccounts = (
  provider: ProviderId,
) => readonly { readonly id: string; readonly label: string | null; readonly state: string }[] | null;
type Models = readonly AgentModelOption[];
type Runtime = Pick<StoredAgent, 'provider' | 'model' | 'reasoningEffort'>;
export interface RuntimeRequest {
  readonly provider?: ProviderId | undefined;
  readonly model?: string | undefined;
  readonly reasoningEffort?: ReasoningEffort | undefined;
}

const QUERY_RESULT_LIMIT = 30;
const FIRST_MODELS = 5;

const ofProvider = (models: Models, provider: ProviderId): AgentModelOption[] =>
  models.filter((model) => model.provider === provider);
const providerDefault = (models: Models, provider: ProviderId): AgentModelOption | undefined => {
  const listed = ofProvider(models, provider);
  return listed.find(({ id }) => id === defaultProviderModel(provider)) ?? listed[0];
};

/** The default model, those that agents use, and the first of the list. */
const shortList = (models: Models, provider: ProviderId, inUse: readonly string[] = []): AgentModelOption[] => {
  const first = providerDefault(models, provider);
  const listed = ofProvider(models, provider);
  const rest = listed.filter((model) => model !== first);
  const used = rest.filter(({ id }) => inUse.includes(id));
  return [...new Set([...(first ? [first] : []), ...used, ...rest.slice(0, FIRST_MODELS - 1)])];
};

const modelList = (models: Models, provider?: ProviderId): string => {
  const names = (id: ProviderId): string => {
    const listed = shortList(models, id).map((model) => model.id);
    return [...listed, ...(ofProvider(models, id).length > listed.length ? ['…'] : [])].join(', ');
  };
  if (provider !== undefined) return names(provider);
  return AGENT_PROVIDERS.filter((id) => providerDefault(models, id))
    .map((id) => `${id}: ${names(id)}`)
    .join('; ');
};

const requireEffort = ({ id, supportedReasoningEfforts }: AgentModelOption, effort: ReasoningEffort): ReasoningEffort => {
  if (supportedReasoningEfforts.includes(effort)) return effort;
  const efforts = supportedReasoningEfforts.join(', ') || 'none';
  throw new ToolRefused(`${id} has no reasoning effort ${effort}. Its efforts: ${efforts}.`);
};

/** Null when the request names neither a provider nor a model. */
export const requestedToolModel = (
  { provider, model, reasoningEffort }: RuntimeRequest,
  models: Models,
): AgentModelOption | null => {
  if (provider !== undefined && !providerDefault(models, provider)) {
    throw new ToolRefused(sourceText('error.agent.providerNotListed', { provider: agentProviderName(provider) }));
  }
  if (provider === undefined && model === undefined) return null;
  const offered = provider === undefined ? models : ofProvider(models, provider);
  const chosen =
    model === undefined && provider !== undefined ? providerDefault(models, provider) : offered.find(({ id }) => id === model);
  if (!chosen) {
    if (models.length === 0) throw new ToolRefused(sourceText('error.agent.modelUnavailable'));
    throw new ToolRefused(sourceText('error.agent.modelNotListed', { model: model ?? '', models: modelList(models, provider) }));
  }
  if (reasoningEffort !== undefined) requireEffort(chosen, reasoningEffort);
  return chosen;
};

/** What changes in the agent's runtime. An effort that the new model has stays. */
export const requestedRuntime = (agent: Runtime, request: RuntimeRequest, models: Models): Partial<Runtime> => {
  const chosen = requestedToolModel(request, models);
  if (chosen === null) {
    if (request.reasoningEffort === undefined) return {};
    const current = ofProvider(models, agent.provider).find(({ id }) => id === agent.model);
    if (!current) {
      const names = { model: agent.model, models: modelList(models, agent.provider) };
      throw new ToolRefused(sourceText('error.agent.modelNotListed', names));
    }
    return { reasoningEffort: requireEffort(current, request.reasoningEffort) };
  }
  const keeps = chosen.supportedReasoningEfforts.includes(agent.reasoningEffort);
  const reasoningEffort = request.reasoningEffort ?? (keeps ? agent.reasoningEffort : chosen.defaultReasoningEffort);
  return { provider: chosen.provider as ProviderId, model: chosen.id, reasoningEffort };
};

interface BackupRequest {
  readonly automatic: boolean;
  readonly order: readonly { provider: ProviderId; model: string; providerAccountId?: string | undefined }[];
}
export const requestedBackupModels = (
  request: BackupRequest | null,
  models: Models,
  accounts: ListAccounts,
  own: AgentModelChoice,
): AgentBackupModels | null => {
  if (request === null) return null;
  const order: AgentModelChoice[] = [];
  for (const { provider, model, providerAccountId = DEFAULT_PROVIDER_ACCOUNT } of request.order) {
    requestedToolModel({ provider, model }, models);
    const known = accounts(provider)?.map(({ id }) => id) ?? [DEFAULT_PROVIDER_ACCOUNT];
    if (!known.includes(providerAccountId)) {
      throw new ToolRefused(sourceText('error.provider.accountNotFound', { provider: agentProviderName(provider) }));
    }
    const choice = { provider, model, ...(providerAccountId !== DEFAULT_PROVIDER_ACCOUNT && { providerAccountId }) };
    if (![own, ...order].some((earlier) => sameAgentModelChoice(earlier, choice))) order.push(choice);
  }
  return request.automatic || order.length > 0 ? { automatic: request.automatic, order } : null;
};

interface ListRequest {
  readonly query?: string | undefined;
  readonly provider?: ProviderId | undefined;
  readonly inUse: readonly { readonly provider: string; readonly model: string }[];
}
export const listModelsPayload = (
  models: Models,
  preferredProvider: ProviderId,
  accounts: ListAccounts,
  { query = '', provider, inUse }: ListRequest,
) => {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  const matches = ({ id, name }: AgentModelOption) => words.every((word) => `${id} ${name}`.toLowerCase().includes(word));
  let budget = QUERY_RESULT_LIMIT;
  const providers = AGENT_PROVIDERS.filter((id) => provider === undefined || id === provider).flatMap((id) => {
    const defaultModel = providerDefault(models, id);
    if (!defaultModel) return [];
    const candidates = ofProvider(models, id).filter(matches);
    const used = inUse.filter((choice) => choice.provider === id).map(({ model }) => model);
    const listed = words.length > 0 ? candidates.slice(0, budget) : shortList(models, id, used);
    if (words.length > 0) budget -= listed.length;
    const omittedModels = candidates.length - listed.length;
    const list = accounts(id)?.map(({ id: accountId, label, state }) => ({ id: accountId, label, state }));
    return {
      provider: id,
      defaultModel: defaultModel.id,
      models: listed.map(({ id: model, name, defaultReasoningEffort, supportedReasoningEfforts }) => ({
        id: model,
        name,
        defaultReasoningEffort,
        supportedReasoningEfforts,
      })),
      ...(omittedModels > 0 && { omittedModels }),
      ...(list && { accounts: list }),
    };
  });
  return { preferredProvider, providers };
};
