/**
 * Models of endpoints and agent programs that a person added. Their ids begin with the id of the endpoint or agent and a
 * slash; the rest names the model there.
 */
import { type AgentModelOption, type ModelId, type ProviderId, REASONING_EFFORTS, type ReasoningEffort } from './agents.ts';
import type { CustomModelUnavailable, CustomProviderModel } from './custom-providers.ts';
import { matching, type Predicate } from './decoder-kit.ts';

const ownerOf = (model: ModelId): string | null => {
  const slash = model.indexOf('/');
  return slash < 0 ? null : model.slice(0, slash);
};

// Endpoints. They run through OpenCode, under the provider "opencode".

export const isCustomModelIdText: Predicate<string> = matching(/^[!-~]{1,128}$/).is;

/**
 * A model's id in the letters that agents may store. Every other letter becomes "::" and its code, as does a colon that
 * could be taken for such a mark; ordinary ids stay as they are.
 */
export const customModelKey = (id: string): string =>
  id.replace(/:(?=[^A-Za-z0-9./-])|[^A-Za-z0-9.:/-]/g, (letter) => `::${letter.charCodeAt(0).toString(16)}`);
export const customModelIdOfKey = (key: string): string =>
  key.replace(/::([0-9a-f]{2})/g, (_mark, code: string) => String.fromCharCode(Number.parseInt(code, 16)));

export const composedCustomModelId = (providerId: string, id: string): ModelId => `${providerId}/${customModelKey(id)}`;

export const customProviderOfModel = <P extends { readonly id: string }>(
  model: ModelId,
  providers: readonly P[],
): P | undefined => {
  const owner = ownerOf(model);
  return providers.find((provider) => provider.id === owner);
};

/** The key of the message that refuses a turn which the model can't take, or null. */
export const customModelCapabilityRefusal = (
  unavailable: CustomModelUnavailable | undefined,
  requiresImage: boolean,
): 'error.provider.customToolsUnsupported' | 'error.provider.customImagesUnsupported' | null => {
  if (unavailable?.tools) return 'error.provider.customToolsUnsupported';
  return requiresImage && unavailable?.vision ? 'error.provider.customImagesUnsupported' : null;
};

/** Only what was reported counts: a model of unknown abilities may have tools. */
export const customModelToolsUnavailable = (
  provider: ProviderId,
  model: ModelId,
  providers: readonly { readonly id: string; readonly models: readonly CustomProviderModel[] }[],
): boolean => {
  const owner = provider === 'opencode' ? customProviderOfModel(model, providers) : undefined;
  return owner?.models.some((row) => row.unavailable?.tools && composedCustomModelId(owner.id, row.id) === model) ?? false;
};

// Agent programs, under the provider "acp".

/** The one model of a program that lists none. */
export const CUSTOM_AGENT_DEFAULT_MODEL = 'default';
export const customAgentIdOfModel = (model: ModelId): string => ownerOf(model) ?? model;
export const sameCustomAgent = (one: ModelId, other: ModelId): boolean =>
  customAgentIdOfModel(one) === customAgentIdOfModel(other);
export const isCustomAgentDefaultModel = (model: ModelId): boolean =>
  model === `${customAgentIdOfModel(model)}/${CUSTOM_AGENT_DEFAULT_MODEL}`;

// Programs that list each reasoning effort as a model of its own.

const EFFORT_ENDING = new RegExp(`[-:/](${REASONING_EFFORTS.join('|')})$`);
const splitEffort = (model: ModelId) => {
  const ending = EFFORT_ENDING.exec(model);
  return { base: ending ? model.slice(0, ending.index) : model, effort: (ending?.[1] ?? null) as ReasoningEffort | null };
};

/** The listed model that is this one in another effort. */
export const effortVariant = <M extends Pick<AgentModelOption, 'id' | 'supportedReasoningEfforts' | 'defaultReasoningEffort'>>(
  listed: readonly M[],
  model: ModelId,
): { model: M; effort: ReasoningEffort } | undefined => {
  const wanted = splitEffort(model);
  for (const option of listed) {
    const { base, effort } = splitEffort(option.id);
    if (base !== wanted.base || option.id === model) continue;
    if (effort) return { model: option, effort };
    const kept = wanted.effort && option.supportedReasoningEfforts.includes(wanted.effort);
    return { model: option, effort: kept ? wanted.effort! : option.defaultReasoningEffort };
  }
  return undefined;
};
