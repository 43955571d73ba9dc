/** Agents and their settings, as the store, the pages and team members see them. */
import {
  boolean,
  count,
  type Decoder,
  decoder,
  either,
  type Fields,
  filled,
  identifier,
  integer,
  list,
  literal,
  mapOf,
  matching,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  strictRecord,
  type TypeOf,
  text,
  time,
  when,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { isString } from './runtime-values.ts';

/**
 * The one list of providers: the type `ProviderId` and the rule `providerId` both derive from it,
 * so a new entry widens both at once. Keep entries in lower case with a letter first, or
 * `providerRef` would refuse what `providerId` accepts.
 */
export const AGENT_PROVIDERS = [
  'codex',
  'claude',
  'grok',
  'opencode',
  'antigravity',
  'cursor',
  'cline',
  'pi',
  'muse',
  'inception',
  'deepseek',
  'openrouter',
  'acp',
] as const;
export type ProviderId = (typeof AGENT_PROVIDERS)[number];
/** A provider of this build, or the id of one that only a newer host knows. */
export type ProviderRef = string;
/**
 * The strict rule: an id outside the list is refused. Model choices use it, so a choice can't name
 * a provider that this build doesn't know.
 */
export const providerId: Rule<ProviderId> = oneOf(AGENT_PROVIDERS);
/**
 * The loose rule checks the form alone: a lower-case letter, then up to 63 lower-case letters,
 * digits or hyphens. `newcomer-2` passes though no list holds it; `Codex` and `2fast` don't.
 */
export const providerRef: Rule<ProviderRef> = matching(/^[a-z][a-z0-9-]{0,63}$/);
export const isProviderId: Predicate<ProviderId> = providerId.is;
export const isAgentProviderRef: Predicate<ProviderRef> = providerRef.is;

/** The provider's own sign-in, or an added account. */
export const DEFAULT_PROVIDER_ACCOUNT = 'default';
export type ProviderAccountId = string;
/**
 * Either the word `default`, or an `a` followed by exactly 16 lower-case hex digits. Neither form
 * can hold a space, on which the key of the backup models relies.
 */
export const providerAccountId: Rule<ProviderAccountId> = matching(/^(?:default|a[0-9a-f]{16})$/);
export const isProviderAccountId: Predicate<ProviderAccountId> = providerAccountId.is;

/** A model of a provider; of a custom endpoint or agent its own id, a slash and the model's id. */
export type ModelId = string;
/**
 * One to 160 characters, with a letter or digit first. Slashes, dots and colons may follow, so
 * `endpoint/model:1.5` passes; a space or an underscore doesn't.
 */
export const modelId: Rule<ModelId> = matching(/^[A-Za-z0-9][A-Za-z0-9.:/-]{0,159}$/);
export const isAgentModel: Predicate<ModelId> = modelId.is;

export const REASONING_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'] as const;
export type ReasoningEffort = (typeof REASONING_EFFORTS)[number];
export const reasoningEffort: Rule<ReasoningEffort> = oneOf(REASONING_EFFORTS);
export const isReasoningEffort: Predicate<ReasoningEffort> = reasoningEffort.is;

export const AGENT_ACCESS = ['workspace', 'full'] as const;
export type AgentAccess = (typeof AGENT_ACCESS)[number];
export const agentAccess: Rule<AgentAccess> = oneOf(AGENT_ACCESS);
export const isAgentAccess: Predicate<AgentAccess> = agentAccess.is;

/** What happens to a message that is sent while its agent works. */
export const BUSY_MESSAGE_MODES = ['queue', 'steer'] as const;
export type BusyMessageMode = (typeof BUSY_MESSAGE_MODES)[number];
export const busyMessageMode: Rule<BusyMessageMode> = oneOf(BUSY_MESSAGE_MODES);
export const isBusyMessageMode: Predicate<BusyMessageMode> = busyMessageMode.is;
/**
 * Typed as a `BusyMessageMode`, so the compiler objects if the mode is ever dropped from the list
 * above.
 */
export const DEFAULT_BUSY_MESSAGE_MODE: BusyMessageMode = 'queue';

export type AgentId = string;
/** The id is also the default seed of the agent's face, so it keeps to the letters of a seed. */
export const newAgentId = (randomUuid: string): AgentId => `agent-${randomUuid}`;

export type AvatarSeed = string;
/**
 * An agent id has to pass here to serve as a seed: `agent-` and a lower-case UUID make 42
 * characters, well within 128. A UUID in capitals would fail.
 */
export const avatarSeed: Rule<AvatarSeed> = matching(/^[a-z0-9:-]{1,128}$/);
export const isAvatarSeed: Predicate<AvatarSeed> = avatarSeed.is;
/**
 * A closed list, not a range: 30 and 55 are accepted, 40 is not. Zero is a real hue, so code must
 * test for null or undefined and never for truthiness.
 */
export const AVATAR_HUES = [0, 30, 55, 100, 150, 185, 215, 245, 280, 320] as const;
export type AvatarHue = (typeof AVATAR_HUES)[number];
export const avatarHue: Rule<AvatarHue> = oneOf(AVATAR_HUES);
export const isAvatarHue: Predicate<AvatarHue> = avatarHue.is;

export const STARTER_PROMPT_LIMITS = { prompts: 6, text: 200 } as const;
/**
 * Two bounds apply: 6 on the number of prompts and 200 on each text. Both come from the exported
 * limits, so a form that reads those stays in step with this rule.
 */
export const starterPrompts: Rule<string[]> = list(filled(STARTER_PROMPT_LIMITS.text), STARTER_PROMPT_LIMITS.prompts);
export const agentTemplateId: Rule<string> = matching(/^[a-z0-9-]{1,64}$/);

/**
 * Spread into the plain choice, the pending runtime and the return after a usage limit. A field
 * added here reaches all three, and with them the saved agents that hold such records.
 */
const modelChoiceFields = { provider: providerId, model: modelId, providerAccountId: optional(providerAccountId) };
/**
 * The record is built without an annotation so that `TypeOf` can derive the interface from it; the
 * exported rule then carries the interface's name. The other records here follow the same steps,
 * so change the fields and the type follows.
 */
const modelChoice = record(modelChoiceFields);
export interface AgentModelChoice extends TypeOf<typeof modelChoice> {}
export const agentModelChoice: Rule<AgentModelChoice> = modelChoice;

/** A choice without an account names the provider's own sign-in. */
export const sameAgentModelChoice = (one: AgentModelChoice, other: AgentModelChoice): boolean =>
  one.provider === other.provider &&
  one.model === other.model &&
  (one.providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT) === (other.providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT);

/**
 * Bounds the order of backup models, not the models that a provider may offer.
 */
export const BACKUP_MODELS_LIMIT = 20;
const backupModels = record({
  automatic: boolean,
  order: list(agentModelChoice, BACKUP_MODELS_LIMIT, {
    // The key under which two entries count as the same. None of the three parts can hold a space,
    // so joined keys can't run together. A missing account is written out: `codex` with model `m`
    // gives `codex m default`, just as it does with the account `default`, which agrees with
    // `sameAgentModelChoice`.
    distinct: (choice) => [choice.provider, choice.model, choice.providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT].join(' '),
  }),
});
export interface AgentBackupModels extends TypeOf<typeof backupModels> {}
export const agentBackupModels: Rule<AgentBackupModels> = backupModels;
export const decodeBackupModels: Decoder<AgentBackupModels> = decoder(agentBackupModels, 'Invalid backup models.');

/**
 * Effort is required here, unlike in a plain choice, so a waiting change names provider, model and
 * effort together and nothing has to be filled in from the agent's present state.
 */
const pendingRuntime = record({ ...modelChoiceFields, reasoningEffort });
/** A change of provider, model or effort that waits until the agent is idle. */
export interface AgentPendingRuntime extends TypeOf<typeof pendingRuntime> {}
export const agentPendingRuntime: Rule<AgentPendingRuntime> = pendingRuntime;

/**
 * `cause` is either absent or exactly `provider-error`; a further cause needs its own literal here
 * before a record that carries it can pass.
 */
const usageLimitReturn = record({ ...modelChoiceFields, reasoningEffort, cause: optional(literal('provider-error')) });
/** The choice to which an agent goes back once its own model answers again. */
export interface AgentUsageLimitReturn extends TypeOf<typeof usageLimitReturn> {}
export const agentUsageLimitReturn: Rule<AgentUsageLimitReturn> = usageLimitReturn;

/**
 * The lower bound of `version` is the least safe integer, so zero and negative versions pass as
 * well.
 */
const marketplaceSource = record({
  listingId: identifier,
  versionId: identifier,
  version: integer(Number.MIN_SAFE_INTEGER),
  skillIds: list(identifier, INPUT_LIMITS.agents),
  routineIds: list(identifier, INPUT_LIMITS.agentRoutines),
});
export interface AgentMarketplaceSource extends TypeOf<typeof marketplaceSource> {}
export const agentMarketplaceSource: Rule<AgentMarketplaceSource> = marketplaceSource;
export const isAgentMarketplaceSource: Predicate<AgentMarketplaceSource> = marketplaceSource.is;

// Session settings: options that an agent program offers for one session, and the person's choices among them.

export const SESSION_SETTING_LIMITS = { identities: 32, identity: 160, settings: 64, id: 256, text: 4096, long: 16_384 } as const;
export type SessionSettingValue = boolean | string;
/**
 * A value doesn't tell which kind of setting it belongs to: the text `true` and the boolean true
 * are different values, and both pass.
 */
export const sessionSettingValue: Rule<SessionSettingValue> = either(boolean, text(SESSION_SETTING_LIMITS.text));
const settingId = filled(SESSION_SETTING_LIMITS.id);
/**
 * The choices for one identity, keyed by setting id. It serves as the inner level of the saved
 * overrides and, alone, as `overrides` in the settings of a session.
 */
const settingValues = mapOf(sessionSettingValue, SESSION_SETTING_LIMITS.settings, settingId);
/** Saved choices by the identity of the provider session that they belong to. */
export type SessionSettingOverrides = Record<string, Record<string, SessionSettingValue>>;
/**
 * Two levels of keys: the provider identity outside, the setting id inside, as in `{ identity: {
 * verbose: true } }`. Choices saved under one identity therefore stay apart from those of another,
 * even where setting ids coincide.
 */
export const sessionSettingOverrides: Rule<SessionSettingOverrides> = mapOf(
  settingValues,
  SESSION_SETTING_LIMITS.identities,
  filled(SESSION_SETTING_LIMITS.identity),
);
export const isAgentSessionSettingOverrides: Predicate<SessionSettingOverrides> = sessionSettingOverrides.is;

const settingChoice = record({
  value: text(SESSION_SETTING_LIMITS.text),
  name: text(SESSION_SETTING_LIMITS.text),
  description: optional(text(SESSION_SETTING_LIMITS.long)),
  group: optional(text(SESSION_SETTING_LIMITS.text)),
});
export interface SessionSettingChoice extends TypeOf<typeof settingChoice> {}
/**
 * Common to both kinds of option. The kinds add `type` and `currentValue` themselves, because
 * these differ between them.
 */
const settingOptionFields = {
  id: settingId,
  name: text(SESSION_SETTING_LIMITS.text),
  description: optional(text(SESSION_SETTING_LIMITS.long)),
  category: optional(text(256)),
};
const booleanOption = record({ ...settingOptionFields, type: literal('boolean'), currentValue: boolean });
/**
 * `currentValue` is checked as a text alone and not against `options`, so a reader has to cope
 * with a current value that no choice lists.
 */
const selectOption = record({
  ...settingOptionFields,
  type: literal('select'),
  currentValue: text(SESSION_SETTING_LIMITS.text),
  options: list(settingChoice as Rule<SessionSettingChoice>, 4096),
});
/**
 * Test `type` first: it tells the two kinds apart, and only after `select` does the compiler let
 * code read `options`.
 */
export type SessionSettingOption = TypeOf<typeof booleanOption> | TypeOf<typeof selectOption>;
export const sessionSettingOption: Rule<SessionSettingOption> = either(booleanOption, selectOption);

/**
 * A view of one agent under one provider identity: `options` is what can be set, and `overrides`
 * is the inner map of saved choices for that identity, not the whole two-level map.
 */
const sessionSettings = record({
  agentId: identifier,
  providerIdentity: filled(SESSION_SETTING_LIMITS.identity),
  pending: boolean,
  options: list(sessionSettingOption, SESSION_SETTING_LIMITS.settings),
  overrides: settingValues,
});
/** `pending`: saved, and not yet applied to the open session. */
export interface AgentSessionSettings extends TypeOf<typeof sessionSettings> {}
export const agentSessionSettings: Rule<AgentSessionSettings> = sessionSettings;
export const isAgentSessionSettings: Predicate<AgentSessionSettings> = sessionSettings.is;

export const decodeAgentSessionSettings: Decoder<AgentSessionSettings> = decoder(sessionSettings, 'Invalid session settings.');

/**
 * Checks only the form of the request. Whether the agent offers this setting, and whether a
 * boolean or a text suits it, has to be checked against the options of its session.
 */
export const parseSetAgentSessionSetting: Decoder<{ agentId: string; settingId: string; value: SessionSettingValue }> = decoder(
  strictRecord({ agentId: identifier, settingId, value: sessionSettingValue }),
  'Invalid session setting request.',
);
/**
 * Carries no value: a reset names the setting alone, so it can't be mistaken for setting an empty
 * text or false.
 */
export const parseResetAgentSessionSetting: Decoder<{ agentId: string; settingId: string }> = decoder(
  strictRecord({ agentId: identifier, settingId }),
  'Invalid session setting reset.',
);

/** Tasks of one agent that may run a turn at once. */
export const AGENT_TASK_LIMIT = { default: 3, maximum: 10 } as const;
/**
 * Accepts whole numbers from 1 to 10, so zero can't be used to stop an agent's tasks. The default
 * of 3 isn't filled in here; code that finds no limit has to apply it.
 */
export const agentTaskLimit: Rule<number> = integer(1, AGENT_TASK_LIMIT.maximum);

/**
 * Two kinds of absence: a `nullable` field such as `threadId` is there and holds null, while an
 * `optional` one such as `access` may be missing. `provider` is left out because it is added with
 * the looser rule below. `satisfies` checks the shape yet keeps each field's exact type, from
 * which `AgentSummary` is derived.
 */
const summaryFields = {
  id: identifier,
  name: text(INPUT_LIMITS.agentName),
  title: text(INPUT_LIMITS.agentTitle),
  description: text(INPUT_LIMITS.agentDescription),
  notifications: boolean,
  model: modelId,
  reasoningEffort,
  threadId: nullable(identifier),
  workspacePath: text(INPUT_LIMITS.path),
  preview: text(INPUT_LIMITS.messageText),
  updatedAt: nullable(time),
  avatarSeed,
  avatarHue: nullable(avatarHue),
  avatarUrl: nullable(text(INPUT_LIMITS.avatarUrl)),
  access: optional(agentAccess),
  computerUse: optional(boolean),
  allowAutomation: optional(boolean),
  allowNewChat: optional(boolean),
  quickAcknowledgement: optional(boolean),
  ownBrowserSession: optional(boolean),
  browserProfileId: optional(identifier),
  fastMode: optional(boolean),
  busyMessageMode: optional(busyMessageMode),
  taskLimit: optional(agentTaskLimit),
  providerAccountId: optional(providerAccountId),
  backupModels: optional(agentBackupModels),
  usageLimitReturn: optional(agentUsageLimitReturn),
  pendingRuntime: optional(agentPendingRuntime),
  sessionSettingOverrides: optional(sessionSettingOverrides),
  sessionSettingResets: optional(list(filled(SESSION_SETTING_LIMITS.identity), SESSION_SETTING_LIMITS.identities)),
  hiddenAt: optional(time),
  marketplaceSource: optional(agentMarketplaceSource),
  templateId: optional(agentTemplateId),
  starterPrompts: optional(starterPrompts),
} satisfies Fields;

/**
 * Takes `providerRef`, not `providerId`, so that one agent with an unfamiliar provider doesn't
 * make its summary unreadable.
 */
const summary = record({ provider: providerRef, ...summaryFields });
/** Absent switches take the application's defaults; an absent account is the provider's own sign-in. */
export interface AgentSummary extends TypeOf<typeof summary> {}
export const agentSummary: Rule<AgentSummary> = summary;
/** The rule of each field, for a reader that must save what it can of a damaged record. */
export const agentSummaryFields: Fields = summary.fields;
/** Also agents of newer hosts, whose provider this build may not know. */
export const isClientAgentSummary: Predicate<AgentSummary> = summary.is;
/**
 * The strict counterpart: an agent whose provider is `newcomer` passes `isClientAgentSummary` and
 * fails here.
 */
const ownSummary = where(agentSummary, (agent) => isProviderId(agent.provider));
/**
 * Narrows to the same `AgentSummary` as the loose check, so `provider` remains a plain string for
 * the compiler. Code that needs a `ProviderId` has to call `isProviderId` itself.
 */
export const isAgentSummary: Predicate<AgentSummary> = ownSummary.is;
export const providerForAgent = (agent: Pick<AgentSummary, 'provider'>): ProviderRef => agent.provider;

/**
 * The default effort and the supported efforts are checked separately, so nothing here ensures
 * that the list is filled or that it holds the default.
 */
const modelOption = record({
  provider: providerRef,
  id: modelId,
  name: text(INPUT_LIMITS.modelName),
  description: text(INPUT_LIMITS.agentDescription),
  defaultReasoningEffort: reasoningEffort,
  supportedReasoningEfforts: list(reasoningEffort),
  reasoningEffortConfigurable: optional(boolean),
  fastServiceTier: optional(text(INPUT_LIMITS.serviceTier)),
});
export interface AgentModelOption extends TypeOf<typeof modelOption> {}
export const agentModelOption: Rule<AgentModelOption> = modelOption;
export const isClientAgentModelOption: Predicate<AgentModelOption> = modelOption.is;
/**
 * Makes the same split as for summaries: the client check accepts any well-formed provider id,
 * this one only those in `AGENT_PROVIDERS`.
 */
export const isAgentModelOption: Predicate<AgentModelOption> = where(agentModelOption, (model) =>
  isProviderId(model.provider),
).is;

const hiddenAgentRecord = record({ agentId: identifier, hiddenAt: time });
export interface HiddenAgent extends TypeOf<typeof hiddenAgentRecord> {}
export const hiddenAgent: Rule<HiddenAgent> = hiddenAgentRecord;
export const isHiddenAgent: Predicate<HiddenAgent> = hiddenAgentRecord.is;
/**
 * The request says whether to hide, not when. The time in `HiddenAgent` therefore has to come from
 * the side that handles the request.
 */
export const parseSetAgentHiddenInput: Decoder<{ agentId: string; hidden: boolean }> = decoder(
  strictRecord({ agentId: identifier, hidden: boolean }),
  'Invalid hidden agent request.',
);

/**
 * `taskLimit` has to be given, if only as null, which means that the agent has no limit of its
 * own. Zero is refused and can't stand in for null.
 */
const taskLimitSettings = record({ taskLimit: nullable(agentTaskLimit) });
export interface AgentTaskLimitSettings extends TypeOf<typeof taskLimitSettings> {}
export const decodeAgentTaskLimitSettings: Decoder<AgentTaskLimitSettings> = decoder(taskLimitSettings, 'Invalid task limit.');
/** Null returns the agent to the application's limit. */
export const parseUpdateAgentTaskLimit: Decoder<AgentTaskLimitSettings & { agentId: string }> = decoder(
  record({ agentId: identifier, taskLimit: nullable(agentTaskLimit) }),
  'Invalid task limit.',
);

/**
 * Holds the agent's own mode and the application's side by side: with null and `steer`, the agent
 * steers, and a page can still show that it merely follows the default.
 */
const hostSettings = record({
  computerUse: boolean,
  allowAutomation: boolean,
  busyMessageMode: nullable(busyMessageMode),
  defaultBusyMessageMode: busyMessageMode,
});
export interface AgentHostSettings extends TypeOf<typeof hostSettings> {}
export const decodeAgentHostSettings: Decoder<AgentHostSettings> = decoder(hostSettings, 'Invalid agent settings response.');

/**
 * `busyMessageMode` has three states: absent asks for no change, null drops the agent's own mode,
 * and a mode sets it. Merging absent and null would lose one of them.
 */
export interface UpdateAgentHostSettings {
  agentId: string;
  computerUse?: boolean;
  allowAutomation?: boolean;
  /** Null returns the agent to the application's default. */
  busyMessageMode?: BusyMessageMode | null;
}
/**
 * An update has to name something besides the agent. `{ agentId }` has one key and is refused; `{
 * agentId, computerUse: false }` has two and passes. Keys are counted, not truthy values, so false
 * and null are changes too.
 */
export const parseUpdateAgentHostSettingsInput: Decoder<UpdateAgentHostSettings> = decoder(
  where(
    record({
      agentId: identifier,
      computerUse: optional(boolean),
      allowAutomation: optional(boolean),
      busyMessageMode: optional(nullable(busyMessageMode)),
    }),
    (input) => Object.keys(input).length > 1,
  ),
  'Invalid agent settings update.',
);

const backupModelSettings = record({
  backupModels: nullable(agentBackupModels),
  usageLimitReturn: nullable(agentPendingRuntime),
});
export interface AgentBackupModelSettings extends TypeOf<typeof backupModelSettings> {}
export const decodeAgentBackupModelSettings: Decoder<AgentBackupModelSettings> = decoder(
  backupModelSettings,
  'Invalid backup models.',
);

/**
 * Null and an empty `order` are different answers: the first gives no backup settings at all, the
 * second still carries the `automatic` switch.
 */
export const parseUpdateAgentBackupModels: Decoder<{ agentId: string; backupModels: AgentBackupModels | null }> = decoder(
  record({ agentId: identifier, backupModels: nullable(agentBackupModels) }),
  'Invalid backup models.',
);

// Switches that an agent may leave to the application.

const defaults = record({ allowAutomation: boolean, allowNewChat: boolean, quickAcknowledgement: boolean });
export interface AgentDefaults extends TypeOf<typeof defaults> {}
export const agentDefaults: Rule<AgentDefaults> = defaults;
export const DEFAULT_AGENT_DEFAULTS: AgentDefaults = { allowAutomation: false, allowNewChat: false, quickAcknowledgement: true };

/**
 * A partial type, so that a whole `AgentSummary` can be passed as it is; its fields of these names
 * are optional as well.
 */
type Switches = Partial<AgentDefaults>;
export const agentAutomationAllowed = (agent: Switches, fallback: AgentDefaults): boolean =>
  agent.allowAutomation ?? fallback.allowAutomation;
export const agentNewChatAllowed = (agent: Switches, fallback: AgentDefaults): boolean =>
  agent.allowNewChat ?? fallback.allowNewChat;
/**
 * `??` falls back only when the switch is absent. An agent with false under a default of true
 * stays at false; `||` would turn it on again.
 */
export const agentQuickAcknowledgementEnabled = (agent: Switches, fallback: AgentDefaults): boolean =>
  agent.quickAcknowledgement ?? fallback.quickAcknowledgement;
/**
 * Takes no fallback, since `AgentDefaults` has no such switch: an absent value means on, and only
 * an explicit false turns it off.
 */
export const agentComputerUseEnabled = (agent: { computerUse?: boolean }): boolean => agent.computerUse ?? true;

// Browser profiles of agents.

const profileName = where(when(isString), (name) => name.trim().length > 0 && name.trim().length <= INPUT_LIMITS.agentName);
/** The cleaned name, or nothing for a text that can't name a profile. */
export const browserProfileName = (value: unknown): string | null => (profileName.is(value) ? value.trim() : null);
export const isBrowserProfileId: Predicate<string> = identifier.is;
/**
 * `profileName` measures the trimmed name but doesn't trim it, so a name that passes can still
 * have spaces around it. The decoders below remove them.
 */
const profileSummary = record({ id: identifier, name: profileName, hue: avatarHue, agentIds: list(identifier), tabCount: count });
export interface BrowserProfileSummary extends TypeOf<typeof profileSummary> {}
/**
 * Validation comes first, because `trim` needs a text. A name given as `  Work ` passes and is
 * returned as `Work`.
 */
export const decodeBrowserProfileSummary: Decoder<BrowserProfileSummary> = (value) => {
  const profile = decoder<BrowserProfileSummary>(profileSummary, 'Invalid browser profile.')(value);
  return { ...profile, name: profile.name.trim() };
};
/**
 * Checks the whole answer first, with at most 100 profiles, then sends each profile through the
 * single decoder for its trimmed name. One bad profile refuses the entire list.
 */
export const decodeBrowserProfileList: Decoder<{ profiles: BrowserProfileSummary[]; sharedAgentIds: string[] }> = (value) => {
  const answer = decoder(
    record({ profiles: list(profileSummary as Rule<BrowserProfileSummary>, 100), sharedAgentIds: list(identifier) }),
    'Invalid browser profiles.',
  )(value);
  return { ...answer, profiles: answer.profiles.map(decodeBrowserProfileSummary) };
};
/**
 * Name and hue are both set or both null, so a test of either one settles the other for the
 * compiler.
 */
export type BrowserTabProfile = { tabId: string; name: string; hue: AvatarHue } | { tabId: string; name: null; hue: null };
export const decodeBrowserTabProfiles: Decoder<BrowserTabProfile[]> = (value) => {
  // Needed before `map`, which another kind of value may not have.
  if (!Array.isArray(value)) throw new Error('Invalid browser tab profiles.');
  // Two whole records rather than two nullable fields: a null name with hue 30 fits neither and is
  // refused.
  const entry = either(
    record({ tabId: identifier, name: literal(null), hue: literal(null) }),
    record({ tabId: identifier, name: profileName, hue: avatarHue }),
  );
  return value.map(decoder(entry, 'Invalid browser tab profile.'));
};
/**
 * Needs at least one change. The comparison is with undefined because hue 0 is a valid choice that
 * a truthiness test would reject.
 */
export const parseUpdateBrowserProfileInput: Decoder<{ profileId: string; name?: string; hue?: AvatarHue }> = (value) => {
  const input = decoder(
    where(
      record({ profileId: identifier, name: optional(profileName), hue: optional(avatarHue) }),
      (given) => given.name !== undefined || given.hue !== undefined,
    ),
    'Invalid browser profile.',
  )(value);
  // Without a name the input goes back untouched: there is nothing to trim, and no `name` key
  // appears that could read as a change.
  return input.name === undefined ? input : { ...input, name: input.name.trim() };
};
