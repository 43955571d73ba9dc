/** What a program answers about its models and its settings, in the application's words. Every answer is read as it may be wrong. */
import type { ReasoningEffort, SessionSettingChoice, SessionSettingOption } from '@tevu/contracts/agents';
import { type DynamicRecord, isBoolean, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

/**
 * modelsFromConfig and modelsFromSessionSetup both build these so that supportedReasoningEfforts
 * has at least one entry and defaultReasoningEffort is one of them.
 */
export interface AcpModel {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly defaultReasoningEffort: ReasoningEffort;
  readonly supportedReasoningEfforts: readonly ReasoningEffort[];
  readonly reasoningEffortConfigurable: boolean;
  /** The program's own value for each effort. */
  readonly reasoningEffortWireValues: ReadonlyMap<ReasoningEffort, string>;
  /** Null: the program did not say whether the model takes an effort. */
  readonly usesModelReasoningEffort: boolean | null;
  /** The program runs it without listing it, with these settings of the session. */
  readonly unlisted?: { readonly config: Readonly<Record<string, string>> };
}

export interface AcpChoice {
  readonly value: string;
  readonly name: string;
  readonly description?: string;
  readonly group?: string;
}
interface OptionFields {
  readonly id: string;
  readonly name: string;
  readonly description?: string;
  readonly category?: string;
}
export type AcpConfigOption =
  | (OptionFields & { readonly type: 'boolean'; readonly currentValue: boolean })
  | (OptionFields & {
      readonly type: 'select';
      readonly currentValue: string;
      readonly choices: readonly AcpChoice[];
      /**
       * Set when at least one entry of the option held a nested list. modelsFromSessionSetup reads
       * it to prefer these choices to the separate model list.
       */
      readonly isGrouped: boolean;
    });
export type AcpSelect = Extract<AcpConfigOption, { type: 'select' }>;

const NO_DESCRIPTION = 'Model discovered from ACP CLI through ACP.';

/**
 * Blank text counts as missing, so callers can fall back with ??, and what remains is trimmed.
 */
const filledText = (value: unknown): string | undefined => (isString(value) && value.trim() !== '' ? value.trim() : undefined);
const recordsIn = (value: unknown): DynamicRecord[] => (Array.isArray(value) ? value.filter(isDynamicRecord) : []);
/**
 * Leaves the key out instead of setting it to undefined, so spreading the result adds no empty
 * field. An empty string is still a string and is kept.
 */
const withText = <Key extends string>(key: Key, value: unknown): { readonly [Name in Key]?: string } =>
  (isString(value) ? { [key]: value } : {}) as { readonly [Name in Key]?: string };

// Settings.

const choiceOf = ({ value, name, description }: DynamicRecord, group?: string): AcpChoice[] =>
  isString(value)
    ? [{ value, name: isString(name) ? name : value, ...withText('description', description), ...(group && { group }) }]
    : [];

/** Of the answer to a new session, or of an update. */
export const readConfigOptions = (value: unknown): AcpConfigOption[] =>
  recordsIn(value).flatMap((option): AcpConfigOption[] => {
    const { id, name, type, currentValue } = option;
    // An option without an id is dropped, while one without a name is shown under its id.
    if (!isString(id)) return [];
    const fields = {
      id,
      name: isString(name) ? name : id,
      ...withText('description', option.description),
      ...withText('category', option.category),
    };
    // The type must match the value: a boolean option whose current value is the string "true" is
    // dropped.
    if (type === 'boolean') return isBoolean(currentValue) ? [{ ...fields, type, currentValue }] : [];
    // The current value must be a string, but it is not compared with the choices, so a select may
    // hold a value that its own list lacks.
    if (type !== 'select' || !isString(currentValue)) return [];
    const entries = recordsIn(option.options);
    const isGrouped = entries.some((entry) => Array.isArray(entry.options));
    // Flattens groups into one list in the program's order. An entry with its own options array is
    // a group and lends its name to the choices inside; another entry is a choice itself. { name:
    // 'Fast', options: [{ value: 'a' }] } gives { value: 'a', name: 'a', group: 'Fast' }.
    const choices = entries.flatMap((entry) =>
      Array.isArray(entry.options)
        ? recordsIn(entry.options).flatMap((choice) => choiceOf(choice, isString(entry.name) ? entry.name : undefined))
        : choiceOf(entry),
    );
    return [{ ...fields, type, currentValue, choices, isGrouped }];
  });

/**
 * The first select of the category wins. A boolean option with the same category is passed over.
 */
const selectOf = (options: readonly AcpConfigOption[], category: string): AcpSelect | undefined =>
  options.find((option): option is AcpSelect => option.type === 'select' && option.category === category);
export const modelOptionOf = (options: readonly AcpConfigOption[]): AcpSelect | undefined => selectOf(options, 'model');
export const effortOptionOf = (options: readonly AcpConfigOption[]): AcpSelect | undefined => selectOf(options, 'thought_level');

const OWN_SETTINGS = ['model', 'thought_level', 'mode'];
/** What grants rights or holds a secret is never a plain setting. */
const RESTRICTED =
  /permission|approv|access|sandbox|security|credential|password|secret|token|api.?key|auth|bypass|unrestricted|yolo|trust|auto.?execut|allow.?all|\bmode\b/i;
/**
 * Names are split into words before the test, because \bmode\b needs word borders: agentMode
 * becomes "agent Mode" and agent_mode becomes "agent mode", and both match, while "model" does
 * not. Missing texts are dropped before joining.
 */
const isRestricted = (...texts: readonly (string | undefined)[]): boolean =>
  RESTRICTED.test(
    texts
      .filter(isString)
      .join(' ')
      .replace(/([a-z])([A-Z])/g, '$1 $2')
      .replace(/[_-]/g, ' '),
  );

/** Whether a person may change the option in the settings of the session. */
export const isAdditionalSetting = (option: AcpConfigOption): boolean => {
  const { id, name, description, category } = option;
  // Both id and category are compared, as a program may give the model option an id of 'model' and
  // no category at all.
  if (OWN_SETTINGS.includes(id.toLowerCase()) || OWN_SETTINGS.includes(category?.toLowerCase() ?? '')) return false;
  if (isRestricted(id, name, description, category)) return false;
  if (option.type === 'boolean') return true;
  // One restricted choice holds back the whole select, not just that choice: a list of "Ask" and
  // "Bypass" is not offered at all.
  return !option.choices.some(
    (choice) => isRestricted(choice.group) || isRestricted(choice.value, choice.name, choice.description),
  );
};

export const sessionSettingsSnapshot = (options: readonly AcpConfigOption[]): { readonly options: SessionSettingOption[] } => ({
  options: options.filter(isAdditionalSetting).map((option): SessionSettingOption => {
    if (option.type === 'boolean') return { ...option };
    // The contract calls the list options, so choices is renamed. isGrouped is left out, since
    // each choice carries its own group.
    const { choices, isGrouped: _isGrouped, ...fields } = option;
    return { ...fields, options: choices.map((choice): SessionSettingChoice => ({ ...choice })) };
  }),
});

// Reasoning efforts.

const EFFORTS: Readonly<Record<string, ReasoningEffort>> = {
  ...{ low: 'low', medium: 'medium', high: 'high', xhigh: 'xhigh', max: 'max' },
  ...{ minimal: 'low', none: 'low', off: 'low', thinking: 'high', extra_high: 'xhigh', very_high: 'xhigh' },
};
/**
 * Case and hyphens do not matter: "Extra-High" becomes extra_high and then xhigh. An unknown word
 * gives null, and callers choose the fallback.
 */
export const normalizeEffort = (text: string): ReasoningEffort | null => {
  const key = text.toLowerCase().replaceAll('-', '_');
  // The own-property test keeps a program's word such as "constructor" from finding something
  // inherited from Object.prototype.
  return Object.hasOwn(EFFORTS, key) ? (EFFORTS[key] ?? null) : null;
};

/** Of two values for one effort, the one that has its name counts. */
const wireValues = (values: readonly string[]): Map<ReasoningEffort, string> => {
  const known = new Map<ReasoningEffort, string>();
  for (const value of values) {
    const effort = normalizeEffort(value);
    // ['minimal', 'low'] first maps low to "minimal" and then replaces it with "low"; ['none',
    // 'minimal'] keeps "none", the first. The map keeps the place of the first insertion, so the
    // efforts stay in the program's order.
    if (effort !== null && (!known.has(effort) || value.toLowerCase() === effort)) known.set(effort, value);
  }
  return known;
};

type Reasoning = Pick<
  AcpModel,
  'defaultReasoningEffort' | 'supportedReasoningEfforts' | 'reasoningEffortConfigurable' | 'reasoningEffortWireValues'
>;

/** Of the model that is selected now. */
export const reasoningFromConfig = (options: readonly AcpConfigOption[]): Reasoning => {
  const option = effortOptionOf(options);
  // Without an effort option the list is just medium. An option whose choices are all unknown
  // words gives an empty map instead, which the fallbacks in the returned object turn into medium
  // as well.
  const wire = wireValues(option?.choices.map(({ value }) => value) ?? ['medium']);
  const supported = [...wire.keys()];
  // An unknown current value counts as medium. With the choices low and high and the current value
  // "auto", medium is not supported, so the default becomes low, the first one.
  const current = (option && normalizeEffort(option.currentValue)) ?? 'medium';
  return {
    defaultReasoningEffort: supported.includes(current) ? current : (supported[0] ?? 'medium'),
    supportedReasoningEfforts: supported.length > 0 ? supported : ['medium'],
    reasoningEffortConfigurable: option !== undefined && supported.length > 0,
    reasoningEffortWireValues: wire.size > 0 ? wire : new Map([['medium', 'medium']]),
  };
};

// Models.

interface ListedModel {
  readonly id: string;
  readonly name: string;
  readonly description?: string;
  /**
   * Null when the program named no default or used a word that normalizeEffort does not know.
   */
  readonly defaultEffort: ReasoningEffort | null;
  /**
   * Null means that the program listed no usable efforts for this model; modelsFromSessionSetup
   * then takes those of the session's settings.
   */
  readonly efforts: readonly ReasoningEffort[] | null;
  readonly wire: ReadonlyMap<ReasoningEffort, string>;
  readonly usesEffort: boolean | null;
}

/** The list that some programs give beside their settings. */
export const availableModels = (answer: unknown): ListedModel[] => {
  // An answer of another shape is read as an empty state, which leads to an empty list and not to
  // an exception.
  const state = isDynamicRecord(answer) && isDynamicRecord(answer.models) ? answer.models : {};
  const seen = new Set<string>();
  return recordsIn(state.availableModels).flatMap((model): ListedModel[] => {
    const id = filledText(model.modelId);
    // Ids are compared after trimming, and the first model with an id wins.
    if (id === undefined || seen.has(id)) return [];
    seen.add(id);
    const meta = isDynamicRecord(model._meta) ? model._meta : {};
    const wire = wireValues(recordsIn(meta.reasoningEfforts).flatMap(({ value }) => (isString(value) ? [value] : [])));
    const { supportsReasoningEffort: supports } = meta;
    const own = wire.size > 0 ? [...wire.keys()] : null;
    // An explicit false beats listed efforts: the model gets medium alone and usesEffort false.
    // Without a flag, a list with at least one known effort counts as true, and neither flag nor
    // list leaves null, so that "not said" stays apart from "no".
    return [
      {
        id,
        name: filledText(model.name) ?? id,
        ...withText('description', filledText(model.description)),
        defaultEffort: isString(meta.reasoningEffort) ? normalizeEffort(meta.reasoningEffort) : null,
        efforts: supports === false ? ['medium'] : own,
        wire,
        usesEffort: supports === false ? false : supports === true || own !== null ? true : null,
      },
    ];
  });
};
/**
 * Null when the id is missing or blank. It is not checked against the list from availableModels.
 */
export const currentListedModel = (answer: unknown): string | null => {
  const state = isDynamicRecord(answer) && isDynamicRecord(answer.models) ? answer.models : {};
  return filledText(state.currentModelId) ?? null;
};

/**
 * The settings describe the efforts of the selected model only, so the models here share one set,
 * and usesModelReasoningEffort stays null.
 */
export const modelsFromConfig = (options: readonly AcpConfigOption[]): AcpModel[] => {
  const reasoning = reasoningFromConfig(options);
  return (modelOptionOf(options)?.choices ?? []).map(({ value, name, description }) => ({
    ...{ id: value, name, description: description ?? NO_DESCRIPTION },
    ...reasoning,
    usesModelReasoningEffort: null,
  }));
};

/** Of the answer to a new session. */
export const modelsFromSessionSetup = (answer: unknown): AcpModel[] => {
  const options = readConfigOptions(isDynamicRecord(answer) ? answer.configOptions : []);
  const listed = availableModels(answer);
  // The separate list is used only when it has entries and the model setting is not grouped.
  // Otherwise the choices of the setting are the models, which may be none.
  if (listed.length === 0 || modelOptionOf(options)?.isGrouped) return modelsFromConfig(options);
  const shared = reasoningFromConfig(options);
  return listed.map(({ id, name, description, defaultEffort, efforts, wire, usesEffort }) => {
    // The model's own efforts come first, and the shared ones fill in when it told none.
    const supported = efforts ?? shared.supportedReasoningEfforts;
    // The first default that the model supports wins, its own before the shared one. With low and
    // high supported, an own default of max and a shared one of medium, neither fits and the model
    // starts at low.
    const fitting = [defaultEffort, shared.defaultReasoningEffort].find(
      (effort) => effort !== null && supported.includes(effort),
    );
    return {
      ...{ id, name, description: description ?? NO_DESCRIPTION },
      defaultReasoningEffort: fitting ?? supported[0] ?? 'medium',
      supportedReasoningEfforts: supported,
      reasoningEffortConfigurable: usesEffort ?? (efforts !== null || shared.reasoningEffortConfigurable),
      reasoningEffortWireValues: wire.size > 0 ? wire : shared.reasoningEffortWireValues,
      usesModelReasoningEffort: usesEffort,
    };
  });
};
