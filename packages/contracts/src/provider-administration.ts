/** Answers about sign-ins, accounts and programs of providers, from this computer or from a joined host. */
import { isProviderId, type ProviderAccountId, type ProviderId, providerAccountId, providerId } from './agents.ts';
import {
  anyRecord,
  anyText,
  boolean,
  count,
  type Decoder,
  decodeRecord,
  decoder,
  either,
  filled,
  identifier,
  list,
  literal,
  merged,
  nullable,
  number,
  oneOf,
  optional,
  type Rule,
  record,
  strictRecord,
  type TypeOf,
  text,
  when,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type HostProviderAccounts, PROVIDER_ACCOUNTS_LIMIT, providerAccountStatus } from './provider-status.ts';
import { type DynamicRecord, isDynamicRecord, isHttpsUrl, isString } from './runtime-values.ts';

/** Every address becomes a link that a person opens, so it is held to https here too. */
const link = when(isHttpsUrl);

const codeLoginStart = either(
  record({ kind: literal('connected') }),
  record({ kind: oneOf(['paste', 'link']), verificationUrl: link, expiresAt: number }),
  record({
    kind: literal('code'),
    userCode: anyText,
    verificationUrl: link,
    /** The address that carries the code already. */
    verificationUrlComplete: optional(link),
    expiresAt: number,
  }),
);
export type ProviderCodeLoginStart = TypeOf<typeof codeLoginStart>;
export const decodeProviderCodeLoginStart: Decoder<ProviderCodeLoginStart> = decoder(codeLoginStart, 'Invalid code login.');

const hostSignInStatus = record({
  /** The tab of the host's browser that shows the sign-in page. */
  tabId: nullable(text(INPUT_LIMITS.identifier)),
  /** Null while the sign-in runs; without an error it succeeded. */
  result: nullable(record({ error: nullable(text(2000)) })),
});
export interface ProviderHostSignInStatus extends TypeOf<typeof hostSignInStatus> {}
export const decodeProviderHostSignInStatus: Decoder<ProviderHostSignInStatus> = decoder(
  hostSignInStatus as Rule<ProviderHostSignInStatus>,
  'Invalid sign-in response.',
);

/** A host may know providers that this build does not: their rows must be sound too, and are then left out. */
const knownProviders = <R extends { provider: string }>(rows: R[]): (R & { provider: ProviderId })[] =>
  rows.filter((row): row is R & { provider: ProviderId } => isProviderId(row.provider));

const hostAccounts = decoder(
  record({
    providers: list(record({ provider: anyText, accounts: list(providerAccountStatus, PROVIDER_ACCOUNTS_LIMIT) })),
    agents: list(record({ agentId: identifier, accountId: providerAccountId })),
  }),
  'Invalid provider accounts.',
);
export const decodeHostProviderAccounts: Decoder<HostProviderAccounts> = (value) => {
  const { providers, agents } = hostAccounts(value);
  return { providers: knownProviders(providers), agents };
};

export interface ProviderUsageReset {
  provider: ProviderId;
  accountId: ProviderAccountId;
  /** How often the account may still start its limits anew. */
  available: number;
}
const usageResets = decoder(
  list(record({ provider: anyText, accountId: providerAccountId, available: count })),
  'Invalid provider usage resets.',
);
export const decodeProviderUsageResets: Decoder<ProviderUsageReset[]> = (value) => knownProviders(usageResets(value));

const accountOf = record({ provider: providerId, accountId: providerAccountId });
export const decodeProviderAccountChoice: Decoder<TypeOf<typeof accountOf>> = decoder(accountOf, 'Invalid provider account.');

export const USAGE_RESET_OUTCOMES = ['reset', 'nothingToReset', 'noCredit', 'alreadyRedeemed'] as const;
export type UsageResetOutcome = (typeof USAGE_RESET_OUTCOMES)[number];
export const decodeUsageResetOutcome: Decoder<UsageResetOutcome> = decoder(
  oneOf(USAGE_RESET_OUTCOMES),
  'Invalid usage reset outcome.',
);

// What a person does to the providers of this computer.

export const decodeProviderChoice: Decoder<ProviderId> = decoder(providerId, 'Invalid provider.');

const providerUse = strictRecord({ provider: providerId, on: boolean });
export const parseProviderUseInput: Decoder<TypeOf<typeof providerUse>> = decoder(providerUse, 'Invalid provider use.');

const providerRefresh = record({ automatic: boolean });
export const decodeProviderRefresh: Decoder<TypeOf<typeof providerRefresh>> = decoder(
  providerRefresh,
  'Invalid provider refresh.',
);

const recoveryControl = record({ serverId: filled(256), provider: providerId, action: oneOf(['stop', 'resume']) });
export interface ModelRecoveryControl extends TypeOf<typeof recoveryControl> {}
export const decodeModelRecoveryControl: Decoder<ModelRecoveryControl> = decoder(recoveryControl, 'Invalid model recovery.');

const recoveryResult = merged(
  recoveryControl,
  record({
    /** Only this computer restarts providers for a page. */
    outcome: oneOf(['applied', 'busy', 'unsupported']),
    paused: boolean,
  }),
);
export type ModelRecoveryResult = TypeOf<typeof recoveryResult>;
export const decodeModelRecoveryResult: Decoder<ModelRecoveryResult> = decoder(
  where(recoveryResult, ({ action, outcome, paused }) => outcome !== 'applied' || paused === (action === 'stop')),
  'Invalid model recovery result.',
);

// The agent programs that the application downloads.

export const PROVIDER_RUNTIME_PHASES = ['not-downloaded', 'downloading', 'finishing', 'ready', 'download-error'] as const;
export interface ProviderRuntimeStatus {
  phase: (typeof PROVIDER_RUNTIME_PHASES)[number];
  progress: number | null;
  message: string | null;
  version: string | null;
  /** A newer version on offer. */
  availableVersion: string | null;
}
const runtimeFields = {
  phase: oneOf(PROVIDER_RUNTIME_PHASES),
  progress: nullable(number),
  message: nullable(anyText),
  version: nullable(anyText),
};
const runtimeStatus = decoder(
  record({ ...runtimeFields, availableVersion: optional(nullable(anyText)) }),
  'Invalid provider runtime.',
);
export const decodeProviderRuntimeStatus: Decoder<ProviderRuntimeStatus> = (value) => {
  const status = runtimeStatus(value);
  return { ...status, availableVersion: status.availableVersion ?? null };
};
export const NOT_DOWNLOADED: ProviderRuntimeStatus = {
  phase: 'not-downloaded',
  progress: null,
  message: null,
  version: null,
  availableVersion: null,
};

/** Programs that the application can download; older hosts leave out those that are marked false. */
const DOWNLOADED_PROGRAMS = {
  pi: false,
  muse: false,
  codex: true,
  claude: true,
  grok: true,
  opencode: true,
  antigravity: false,
  cursor: false,
  cline: false,
} as const;
export type DownloadedProvider = keyof typeof DOWNLOADED_PROGRAMS;
export const DOWNLOADED_PROVIDERS = Object.keys(DOWNLOADED_PROGRAMS) as readonly DownloadedProvider[];

export interface ProviderRuntimeSnapshot {
  revision: number;
  providers: Record<DownloadedProvider, ProviderRuntimeStatus>;
  /** Runtimes on which tool servers may depend. */
  toolRuntimes: { bun: ProviderRuntimeStatus };
}
const runtimeSnapshot = decoder(
  record({ revision: number, providers: anyRecord, toolRuntimes: anyRecord }),
  'Invalid provider runtimes.',
);
export const decodeProviderRuntimeSnapshot: Decoder<ProviderRuntimeSnapshot> = (value) => {
  const { revision, providers, toolRuntimes } = runtimeSnapshot(value);
  const read = (id: DownloadedProvider) =>
    providers[id] === undefined && !DOWNLOADED_PROGRAMS[id] ? NOT_DOWNLOADED : decodeProviderRuntimeStatus(providers[id]);
  return {
    revision,
    providers: Object.fromEntries(DOWNLOADED_PROVIDERS.map((id) => [id, read(id)])) as ProviderRuntimeSnapshot['providers'],
    toolRuntimes: { bun: decodeProviderRuntimeStatus(toolRuntimes.bun) },
  };
};

/** Rows that name their program by `id`; one without an id can't be meant for this build. */
const rowsById = (value: unknown): DynamicRecord | undefined =>
  Array.isArray(value)
    ? Object.fromEntries(value.filter((row) => isDynamicRecord(row) && isString(row.id)).map((row) => [row.id, row]))
    : undefined;
export const decodeProviderRuntimeSnapshotV8: Decoder<ProviderRuntimeSnapshot> = (value) => {
  const { revision, providers, toolRuntimes } = decodeRecord(value, 'provider runtimes');
  return decodeProviderRuntimeSnapshot({ revision, providers: rowsById(providers), toolRuntimes: rowsById(toolRuntimes) });
};
