/** What an agent may ask a person to allow, and which of it the application allows by itself. */
import {
  boolean,
  type Decoder,
  decodeRecord,
  decoder,
  finite,
  identifier,
  integer,
  list,
  literal,
  mapOf,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  requestId,
  requiredString,
  type TypeOf,
  text,
  time,
  where,
} from './decoder-kit.ts';
import { fileChanges } from './file-changes.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { isBoolean, isString, ownValue } from './runtime-values.ts';

const path = text(INPUT_LIMITS.path);
const longText = text(INPUT_LIMITS.messageText);
/**
 * The number of paths borrows the limit on agents, so a change to that limit also changes how many
 * paths a permission request may list.
 */
const paths = list(path, INPUT_LIMITS.agents);

const permissions = record({ fileSystem: record({ read: paths, write: paths }), network: boolean });
export interface ApprovalPermissions extends TypeOf<typeof permissions> {}
export const approvalPermissions: Rule<ApprovalPermissions> = permissions;
export const isAgentApprovalPermissions: Predicate<ApprovalPermissions> = permissions.is;

export const DELEGATION_BUDGET_STATUSES = ['pending', 'committing', 'sent', 'declined', 'cancelled', 'failed'] as const;
/** How far a chain of handoffs may go. */
export const DELEGATION_DEPTH_LIMIT = 4;
const recipient = record({ agentId: identifier, name: text(INPUT_LIMITS.agentName) });
/**
 * A depth of 0 to 4 passes, both ends included. `automaticUsed` has a lower bound only. Recipients
 * are distinct by agent ID, so two agents may share a name.
 */
const delegation = record({
  rootMessageId: identifier,
  recipients: list(recipient, INPUT_LIMITS.messageRecipients, { minimum: 1, distinct: (agent) => agent.agentId }),
  text: longText,
  attachments: list(record({ name: text(INPUT_LIMITS.attachmentName) }), INPUT_LIMITS.attachments),
  depth: integer(0, DELEGATION_DEPTH_LIMIT),
  automaticUsed: integer(0),
  /** The recipients that do what they are told without asking a person, while the sender must ask. */
  unasked: optional(list(identifier, INPUT_LIMITS.messageRecipients)),
  status: oneOf(DELEGATION_BUDGET_STATUSES),
  createdAt: time,
  updatedAt: time,
  failureReason: optional(oneOf(['recipient', 'file'])),
  failureName: optional(path),
});
/** A send to further agents that goes beyond the automatic budget. */
export interface DelegationBudgetApproval extends TypeOf<typeof delegation> {}
export const delegationBudgetApproval: Rule<DelegationBudgetApproval> = delegation;
export const isDelegationBudgetApproval: Predicate<DelegationBudgetApproval> = delegation.is;

export const MEDIA_PROVIDER_IDS = ['higgsfield', 'google', 'openai'] as const;
export type MediaProviderId = (typeof MEDIA_PROVIDER_IDS)[number];
export const MEDIA_COST_REASONS = ['unknown-price', 'video', 'above-threshold', 'daily-cap'] as const;
/**
 * Zero is a valid amount; negative numbers, NaN and the infinities are not. `boundedUsd` builds on
 * this rule and adds an upper bound.
 */
const amount = where(finite, (dollars) => dollars >= 0);
/**
 * Only the estimate may be null, for a price that isn't known; today's spending, the cap and the
 * threshold must be numbers.
 */
const cost = record({
  provider: oneOf(MEDIA_PROVIDER_IDS),
  utility: text(200),
  model: text(200),
  options: list(record({ name: text(80), value: text(200) }), 20),
  estimateUsd: nullable(amount),
  priceCheckedAt: text(40),
  priceSourceUrl: where(text(500), (address) => address.startsWith('https://')),
  agentTodayUsd: amount,
  dailyCapUsd: amount,
  askAboveUsd: amount,
  reason: oneOf(MEDIA_COST_REASONS),
});
export interface MediaCost extends TypeOf<typeof cost> {}
export const mediaCost: Rule<MediaCost> = cost;
export const isMediaCost: Predicate<MediaCost> = cost.is;

export const APPROVAL_KINDS = ['command', 'file-change', 'permissions', 'delegation-budget'] as const;
export type ApprovalKind = (typeof APPROVAL_KINDS)[number];
const approval = record({
  requestId,
  agentId: identifier,
  threadId: identifier,
  turnId: identifier,
  kind: oneOf(APPROVAL_KINDS),
  command: nullable(longText),
  cwd: nullable(path),
  reason: nullable(longText),
  grantRoot: nullable(path),
  permissions: nullable(approvalPermissions),
  delegation: optional(delegationBudgetApproval),
  mediaCost: optional(mediaCost),
  changes: optional(fileChanges),
});
export interface AgentApproval extends TypeOf<typeof approval> {}
/**
 * Adds the rules that tie fields to the kind, which the plain record can't express. Code that
 * holds an `AgentApproval` checked only by its fields can't rely on them, so check with this rule
 * or `isAgentApproval`.
 */
export const agentApproval: Rule<AgentApproval> = where(approval as Rule<AgentApproval>, (asked) => {
  // Comes before the branch on kind, so that a media cost is refused for delegation budgets too.
  if (asked.mediaCost && asked.kind !== 'permissions') return false;
  // For the other three kinds this is the last check: a `command` that carries a `delegation` is
  // refused.
  if (asked.kind !== 'delegation-budget') return asked.delegation === undefined;
  const { command, cwd, reason, grantRoot } = asked;
  // A delegation budget must carry its `delegation` and a string request ID, and the fields of the
  // other kinds must be null. A `cwd` of "/tmp" is thus enough to refuse it.
  return (
    asked.delegation !== undefined &&
    isString(asked.requestId) &&
    [command, cwd, reason, grantRoot, asked.permissions].every((part) => part === null)
  );
});
export const isAgentApproval: Predicate<AgentApproval> = agentApproval.is;

/** In growing trust: nothing, edits within reach, what the program's reviewer allows too, everything within reach. */
export const APPROVAL_MODES = ['ask', 'auto-edits', 'approve-for-me', 'full'] as const;
export type ApprovalMode = (typeof APPROVAL_MODES)[number];
export const approvalMode: Rule<ApprovalMode> = oneOf(APPROVAL_MODES);
/**
 * The overrides map agent IDs to modes and hold at most as many entries as there may be agents.
 */
const automation = record({ defaultApprovalMode: approvalMode, approvalModeOverrides: mapOf(approvalMode, INPUT_LIMITS.agents) });
export interface ApprovalAutomationPreference extends TypeOf<typeof automation> {}
export const approvalAutomationPreference: Rule<ApprovalAutomationPreference> = automation;
export const isApprovalAutomationPreference: Predicate<ApprovalAutomationPreference> = automation.is;
export const decodeApprovalAutomationPreference: Decoder<ApprovalAutomationPreference> = decoder(
  approvalAutomationPreference,
  'Invalid approval settings.',
);
/** Without an agent the level is for all who have none of their own. */
export const parseSetApprovalMode: Decoder<{ agentId: string | null; approvalMode: ApprovalMode }> = decoder(
  record({ agentId: nullable(identifier), approvalMode }),
  'Invalid approval level.',
);
/** Whoever never chose is asked. */
export const DEFAULT_APPROVAL_AUTOMATION_PREFERENCE: ApprovalAutomationPreference = {
  defaultApprovalMode: 'ask',
  approvalModeOverrides: {},
};

/**
 * The shape with booleans in place of modes. Its required fields have other names than those of
 * `ApprovalAutomationPreference`, so a stored value in one shape fails the predicate of the other,
 * and a reader can tell them apart.
 */
const legacyAutomation = record({ defaultAutoApprove: boolean, autoApproveOverrides: mapOf(boolean, INPUT_LIMITS.agents) });
export interface LegacyApprovalAutomationPreference extends TypeOf<typeof legacyAutomation> {}
export const isLegacyApprovalAutomationPreference: Predicate<LegacyApprovalAutomationPreference> = legacyAutomation.is;

/**
 * An agent's own mode wins, even when it is stricter than the default. With the default "ask" and
 * the overrides `{ a1: 'full' }`, a1 gets "full" and a2 gets "ask".
 */
export const agentApprovalMode = (preference: ApprovalAutomationPreference, agentId: string): ApprovalMode =>
  ownValue(preference.approvalModeOverrides, agentId) ?? preference.defaultApprovalMode;

/**
 * `autoApproveLocked` must be present and false; true makes the whole record fail. `approvalMode`
 * may be absent, so readers need to handle settings that tell only `autoApprove`.
 */
const adminSettings = record({
  access: oneOf(['workspace', 'full']),
  autoApprove: boolean,
  autoApproveLocked: literal(false),
  approvalMode: optional(approvalMode),
});
export interface AgentAdminSettings extends TypeOf<typeof adminSettings> {}
export const isAgentAdminSettings: Predicate<AgentAdminSettings> = adminSettings.is;
/**
 * `read` gives back a symbol in place of the settings when the value doesn't fit. It has to be
 * ruled out before the result is used, which also narrows the type.
 */
export const decodeAgentAdminSettings: Decoder<AgentAdminSettings> = (value) => {
  const settings = adminSettings.read(value);
  if (typeof settings === 'symbol') throw new Error('Invalid agent settings response.');
  return settings;
};
/**
 * `agentId` is required and counts as one key, so more than one key means that something is to
 * change: `{ agentId }` alone is refused. `autoApprove` and `approvalMode` set the same thing in
 * two ways and may not come together, while `access` may join either.
 */
const adminUpdate = where(
  record({
    agentId: identifier,
    access: optional(oneOf(['workspace', 'full'])),
    autoApprove: optional(boolean),
    approvalMode: optional(approvalMode),
  }),
  (update) => Object.keys(update).length > 1 && (update.autoApprove === undefined || update.approvalMode === undefined),
);
export type UpdateAgentAdminSettings = TypeOf<typeof adminUpdate>;
export const parseUpdateAgentAdminSettingsInput: Decoder<UpdateAgentAdminSettings> = (value) => {
  const update = adminUpdate.read(value);
  if (typeof update === 'symbol') throw new Error('Invalid agent settings update.');
  return update;
};

// Keys and limits of paid media generation.

export const MEDIA_AGENT_LIST_MAX = 100;
const MEDIA_USD_MAXIMUM = 10_000;
/**
 * The ID ends at the first colon, as it can't hold one itself, but the secret may hold more:
 * "ab:cd:ef" fits. Whitespace is refused in both parts.
 */
const KEY_ID_AND_SECRET = /^[^\s:]+:\S+$/;

/**
 * Returns the trimmed key, and the length of 8 to 2000 is measured after trimming. A value that
 * isn't a string becomes empty text and fails on length. Control characters inside the key, such
 * as a tab or a line break, are refused. Without a provider the Higgsfield form applies:
 * "abcdefgh" passes for "openai" but not by default.
 */
export const mediaKeyText = (value: unknown, provider: MediaProviderId = 'higgsfield'): string => {
  const key = isString(value) ? value.trim() : '';
  if (key.length < 8 || key.length > 2000 || [...key].some((character) => character.charCodeAt(0) <= 31))
    throw new Error('Invalid key.');
  if (provider === 'higgsfield' && !KEY_ID_AND_SECRET.test(key)) {
    throw new Error('Enter the Higgsfield key as the key ID, a colon, and the secret.');
  }
  return key;
};

/**
 * Repeated IDs are merged, not refused, and keep the order of first appearance: a, b, a becomes a,
 * b. The limit applies before merging, so 101 entries fail even if they all name one agent.
 */
export const agentIdList = (value: unknown): string[] => {
  const ids = list(text(200, 1), MEDIA_AGENT_LIST_MAX);
  if (!ids.is(value)) throw new Error('Invalid agent list.');
  return [...new Set(value)];
};

/**
 * Both ends pass, 0 and 10,000, and 10,000.01 fails. The amount is returned unrounded, and `field`
 * only names the setting in the error.
 */
export const boundedUsd = (value: unknown, field: string): number => {
  if (!amount.is(value) || value > MEDIA_USD_MAXIMUM) throw new Error(`Invalid ${field}.`);
  return value;
};

export interface MediaSpendSettings {
  askAboveUsd: number;
  dailyCapUsd: number;
  alwaysAskVideo: boolean;
  agentsNotAskedBelowCap: string[];
}
/**
 * A missing or null `agentsNotAskedBelowCap` reads as an empty list, so no agent is exempt from
 * being asked. The other three settings have no fallback and must be present. The threshold and
 * the cap are checked separately, not against each other.
 */
export const decodeMediaSpendSettings: Decoder<MediaSpendSettings> = (value) => {
  const settings = decodeRecord(value, 'media spend settings');
  if (!isBoolean(settings.alwaysAskVideo)) throw new Error('Invalid alwaysAskVideo.');
  return {
    askAboveUsd: boundedUsd(settings.askAboveUsd, 'askAboveUsd'),
    dailyCapUsd: boundedUsd(settings.dailyCapUsd, 'dailyCapUsd'),
    alwaysAskVideo: settings.alwaysAskVideo,
    agentsNotAskedBelowCap: agentIdList(settings.agentsNotAskedBelowCap ?? []),
  };
};

/**
 * Sets the exemption of one agent. Its ID has the same upper length of 200 as those in
 * `agentIdList`, so an ID accepted here isn't too long for the stored list.
 */
export const decodeMediaAgentAskInput: Decoder<{ agentId: string; askAboveThreshold: boolean }> = (value) => {
  const input = decodeRecord(value, 'media agent ask');
  const agentId = requiredString(input, 'agentId');
  if (agentId.length > 200) throw new Error('Invalid agentId.');
  if (!isBoolean(input.askAboveThreshold)) throw new Error('Invalid askAboveThreshold.');
  return { agentId, askAboveThreshold: input.askAboveThreshold };
};
