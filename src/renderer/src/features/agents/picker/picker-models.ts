import { agentProviderName } from '@tevu/contracts/agent-providers';
import {
  type AgentModelOption,
  isProviderId,
  type ModelId,
  type ProviderId,
  REASONING_EFFORTS,
  type ReasoningEffort,
} from '@tevu/contracts/agents';
import { isOneOf } from '@tevu/contracts/runtime-values';

/** One row. Some programs offer a model once for each effort: those are its variants, and the row stands for the first. */
export interface PickerModel {
  readonly option: AgentModelOption;
  readonly name: string;
  /** Who made the model, or serves it. */
  readonly service: string;
  readonly variants: readonly { readonly effort: ReasoningEffort; readonly id: ModelId }[];
}
export interface PickerModelGroup {
  readonly name: string;
  readonly models: readonly PickerModel[];
}

const MAKERS: Readonly<Record<string, string>> = {
  anthropic: 'Anthropic',
  codex: 'OpenAI',
  claude: 'Anthropic',
  deepseek: 'DeepSeek',
  google: 'Google',
  grok: 'xAI',
  mistralai: 'Mistral',
  moonshotai: 'Moonshot AI',
  openai: 'OpenAI',
  qwen: 'Qwen',
  'x-ai': 'xAI',
  xai: 'xAI',
};

/** The name of a provider or a maker; an id that nobody knows is made readable: "some-lab" is "Some Lab". */
export const providerLabel = (id: string): string => {
  const key = id.toLowerCase();
  if (MAKERS[key]) return MAKERS[key];
  if (isProviderId(key)) return agentProviderName(key);
  return id
    .split(/[-_\s]+/)
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
};

/** OpenRouter writes the maker before the name: "Meta: Llama 4". */
const madeBy = /^([^:]+): (.+)$/;

const describe = (option: AgentModelOption): Pick<PickerModel, 'name' | 'service'> => {
  const [, maker, name] = (option.provider === 'openrouter' && madeBy.exec(option.name)) || [];
  if (maker !== undefined && name !== undefined) return { name, service: maker };
  const slash = option.id.indexOf('/');
  return { name: option.name, service: providerLabel(slash > 0 ? option.id.slice(0, slash) : option.provider) };
};

const effortEnding = new RegExp(`-(${REASONING_EFFORTS.join('|')})$`);
const effortWord = new RegExp(`\\s*\\(?\\b(${REASONING_EFFORTS.join('|')})\\b\\)?$`, 'i');

/** The rows of a list of options, in its order. */
export const pickerModels = (options: readonly AgentModelOption[]): PickerModel[] => {
  const stemOf = ({ id }: AgentModelOption): string => id.replace(effortEnding, '');
  const families = Map.groupBy(options, stemOf);
  return [...families.values()].flatMap((family) => {
    const variants = family.flatMap(({ id }) => {
      const effort = effortEnding.exec(id)?.[1];
      return isOneOf(effort, REASONING_EFFORTS) ? [{ effort, id }] : [];
    });
    const isOneModel = variants.length === family.length && family.length > 1;
    if (!isOneModel) return family.map((option) => ({ option, ...describe(option), variants: [] }));
    const [option] = family as [AgentModelOption];
    const described = describe(option);
    return [{ option, ...described, name: described.name.replace(effortWord, ''), variants }];
  });
};

/** Those that hold the words, one group for each service, in the order in which the host lists them. */
export const groupPickerModels = (models: readonly PickerModel[], search: string): PickerModelGroup[] => {
  const words = search.trim().toLowerCase();
  const found = models.filter(({ name, service }) => `${service} ${name}`.toLowerCase().includes(words));
  return [...Map.groupBy(found, ({ service }) => service)].map(([name, group]) => ({ name, models: group }));
};

export const isChosenModel = ({ option, variants }: PickerModel, provider: string, model: ModelId): boolean =>
  option.provider === provider && (option.id === model || variants.some(({ id }) => id === model));

/** What a change of the model does to the effort: it stays if the new model knows it. */
export const keptEffort = (
  options: readonly AgentModelOption[],
  provider: ProviderId,
  model: ModelId,
  effort: ReasoningEffort | undefined,
): ReasoningEffort | undefined => {
  const option = options.find((candidate) => candidate.provider === provider && candidate.id === model);
  return isOneOf(effort, option?.supportedReasoningEfforts ?? []) ? effort : undefined;
};
