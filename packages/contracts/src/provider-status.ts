/** What the pages and team members know of the agent programs, their accounts and their usage limits. */
import { type ProviderAccountId, type ProviderId, providerAccountId, providerId } from './agents.ts';
import {
  boolean,
  count,
  type Decoder,
  decoder,
  filled,
  finite,
  list,
  listing,
  literal,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  spare,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { modelLinkState } from './link-state.ts';

/**
 * Wrapped in `optional`, as for `checkError` and `lastError`, a field may be absent, null or a
 * text; used bare, the key must be there even when there is nothing to say.
 */
const message = nullable(text(INPUT_LIMITS.messageText));
/**
 * States are held to this open rule instead of a closed list, so a state that this build has never
 * heard of still passes. Code that reads one needs a branch for unfamiliar words.
 */
const word = text(INPUT_LIMITS.identifier);

/**
 * Counts the accounts of one provider, not of a whole host. The same cap applies to a provider's
 * status here and to both readers of a host's account list, so a change moves them together.
 */
export const PROVIDER_ACCOUNTS_LIMIT = 10;
const account = record({
  id: providerAccountId,
  label: nullable(text(60)),
  email: nullable(text(INPUT_LIMITS.email)),
  /** One of checking, connecting, connected, signed-out and error; newer hosts may know more. */
  state: word,
  message,
});
export interface ProviderAccountStatus extends TypeOf<typeof account> {}
export const providerAccountStatus: Rule<ProviderAccountStatus> = account;
export const isProviderAccountStatus: Predicate<ProviderAccountStatus> = account.is;

/**
 * `id`, `state`, `version` and `message` are the fields that a row can't leave out. `id` is a
 * plain word rather than a `ProviderId`, so a row may name a provider that this build lacks;
 * narrow it before using it as a key.
 */
const provider = record({
  id: word,
  /** One of not-started, checking, available, sign-in-required, not-installed, outdated and error. */
  state: word,
  displayName: optional(text(INPUT_LIMITS.agentName)),
  version: nullable(text(160)),
  message,
  email: optional(nullable(text(INPUT_LIMITS.email))),
  connectionState: optional(word),
  checkError: optional(message),
  cliSource: optional(word),
  off: optional(boolean),
  restartPending: optional(boolean),
  apiKeyInUse: optional(boolean),
  lastError: optional(message),
  lastErrorAt: optional(finite),
  accounts: optional(list(providerAccountStatus, PROVIDER_ACCOUNTS_LIMIT)),
  /** The way to the provider's models, for the notice in its chats; absent while nothing is wrong. */
  modelLink: spare(modelLinkState, 'model link'),
});
export interface AgentProviderStatus extends TypeOf<typeof provider> {}
export const agentProviderStatus: Rule<AgentProviderStatus> = provider;
export const isAgentProviderStatus: Predicate<AgentProviderStatus> = provider.is;

/**
 * Unlike a provider's state this is a closed list: a phase outside it makes the whole agent status
 * invalid, so a new phase must be known to the reader before a host sends it.
 */
export const AGENT_PHASES = ['idle', 'starting', 'ready', 'restarting', 'blocked', 'stopped'] as const;
export type AgentPhase = (typeof AGENT_PHASES)[number];
export const CAPABILITY_STATES = ['ready', 'unavailable'] as const;
const capability = oneOf(CAPABILITY_STATES);

const auth = record({
  /** "unknown", "signed-out" and "unsupported", else the kind of the account in use. */
  kind: word,
  accountType: optional(text(160)),
  email: optional(nullable(text(INPUT_LIMITS.email))),
});
/**
 * `fullAccess` has one lawful value, and a status that says false or leaves it out is refused. All
 * three capabilities must be given, each as ready or unavailable.
 */
const status = record({
  phase: oneOf(AGENT_PHASES),
  cliVersion: nullable(text(160)),
  auth,
  capabilities: record({ chat: capability, browser: capability, computerUse: capability }),
  providers: optional(listing(agentProviderStatus, 'provider status')),
  message,
  fullAccess: literal(true),
});
export interface AgentStatus extends TypeOf<typeof status> {}
export const agentStatus: Rule<AgentStatus> = status;
export const isAgentStatus: Predicate<AgentStatus> = status.is;
export const decodeAgentStatus: Decoder<AgentStatus> = decoder(agentStatus, 'Invalid agent status.');

/**
 * Both nullable fields must be present: null says that the length or the reset time is not known,
 * which differs from a window that is null as a whole in the records below.
 */
const usageWindow = record({ usedPercent: finite, windowDurationMins: nullable(count), resetsAt: nullable(finite) });
/** 100 percent and more is spent; `resetsAt` counts seconds. */
export interface UsageWindow extends TypeOf<typeof usageWindow> {}
export const accountUsageWindow: Rule<UsageWindow> = usageWindow;
export const isAccountUsageWindow: Predicate<UsageWindow> = usageWindow.is;

/**
 * `models` holds the names that `usageGroupForModel` compares with a model. A group with an empty
 * list is valid but can't be picked there.
 */
const usageGroup = record({
  name: word,
  models: list(word, 16),
  primary: nullable(accountUsageWindow),
  secondary: nullable(accountUsageWindow),
});
export interface UsageGroup extends TypeOf<typeof usageGroup> {}
export const isAccountUsageGroup: Predicate<UsageGroup> = usageGroup.is;

/**
 * Both windows may be null at once, so a limit can exist without any figure to show. `groups`
 * splits the quota further by model names, at most 16 of them.
 */
const usageLimit = record({
  id: word,
  accountId: optional(providerAccountId),
  primary: nullable(accountUsageWindow),
  secondary: nullable(accountUsageWindow),
  groups: optional(list(usageGroup as Rule<UsageGroup>, 16)),
  sharedQuotaWith: optional(providerId),
});
export interface UsageLimit extends TypeOf<typeof usageLimit> {}
const usage = record({ limits: listing(usageLimit as Rule<UsageLimit>, 'usage limit') });
export interface AccountUsage extends TypeOf<typeof usage> {}
export const accountUsage: Rule<AccountUsage> = usage;
export const isAccountUsage: Predicate<AccountUsage> = usage.is;
export const decodeAccountUsage: Decoder<AccountUsage> = decoder(accountUsage, 'Invalid account usage.');

export interface HostProviderAccounts {
  providers: { provider: ProviderId; accounts: ProviderAccountStatus[] }[];
  agents: { agentId: string; accountId: ProviderAccountId }[];
}
/**
 * Stricter than `decodeHostProviderAccounts`, which takes any text as provider and then leaves out
 * the rows it doesn't know. Here each row has to satisfy `providerId` for the answer to pass.
 */
export const hostProviderAccounts: Rule<HostProviderAccounts> = record({
  providers: list(record({ provider: providerId, accounts: list(providerAccountStatus, PROVIDER_ACCOUNTS_LIMIT) })),
  agents: list(record({ agentId: filled(INPUT_LIMITS.identifier), accountId: providerAccountId })),
});

/**
 * The dot counts as part of a word, so a version stays whole: "Nova Pro-4.5 (beta)" becomes nova,
 * pro, 4.5, beta. The filter drops the empty string that the closing bracket leaves at the end.
 */
const modelWords = (name: string): string[] =>
  name
    .toLowerCase()
    .split(/[^a-z0-9.]+/)
    .filter(Boolean);

/** The quota group whose listed name shares most words with the model: a provider names groups after model families. */
export const usageGroupForModel = (groups: readonly UsageGroup[], model: string): UsageGroup | undefined => {
  // A set, because neither the order nor the repetition of words in the model's name matters for a
  // match.
  const words = new Set(modelWords(model));
  let best: { group: UsageGroup; length: number } | undefined;
  for (const group of groups) {
    for (const name of group.models) {
      const named = modelWords(name);
      // Every word of the listed name must occur in the model, and only a longer name replaces the
      // best so far, so the first of two equals stays. For "nova-pro-4.5", "Nova" matches with 1
      // word, "Nova Pro" replaces it with 2, and "Nova Mini" fails on mini. A name without words
      // would pass `every`, but its length 0 never exceeds the starting 0.
      if (named.length > (best?.length ?? 0) && named.every((word) => words.has(word))) best = { group, length: named.length };
    }
  }
  // Undefined when no listed name is wholly contained in the model's name; the caller then has no
  // group to show.
  return best?.group;
};
