import { isKeyOnlyProvider, PICKER_PROVIDERS } from '@tevu/contracts/agent-providers';
import {
  type AgentModelOption,
  DEFAULT_PROVIDER_ACCOUNT,
  isProviderId,
  type ProviderAccountId,
  type ProviderId,
  type ProviderRef,
} from '@tevu/contracts/agents';
import type { ProviderRuntimeStatus } from '@tevu/contracts/provider-administration';
import type { AgentProviderStatus, AgentStatus, ProviderAccountStatus } from '@tevu/contracts/provider-status';

/** Own endpoints, which run on OpenCode, and own agent programs stand together. No provider's id begins like this. */
export const CUSTOM_RAIL = '+custom';
export type PickerRail = ProviderId | typeof CUSTOM_RAIL;

/** What the host tells about its providers, and the choice that is made now. */
export interface PickerSource {
  readonly provider: ProviderRef;
  readonly model: string;
  readonly providerAccountId?: ProviderAccountId | null | undefined;
  readonly modelOptions: readonly AgentModelOption[];
  readonly agentStatus: AgentStatus | null;
  /** Whether a person may choose among several accounts of one provider. */
  readonly accountChoice?: boolean | undefined;
  /** Programs that the application downloads itself. */
  readonly runtimeStatuses?: Readonly<Partial<Record<ProviderId, ProviderRuntimeStatus>>> | undefined;
  /** Ids of the own endpoints: their models begin with them. */
  readonly customProviders?: readonly string[] | undefined;
}

/** One place of the rail: a provider, or one account of it. */
export interface PickerEntry {
  readonly key: string;
  readonly rail: PickerRail;
  readonly account: ProviderAccountStatus | null;
  /** Its place among the accounts, from 1; 0 when the provider has one place only. */
  readonly number: number;
}

const ownPrefix = (model: string): string => model.slice(0, model.indexOf('/'));

export const railOfModel = (
  { provider, id }: Pick<AgentModelOption, 'provider' | 'id'>,
  source: PickerSource,
): PickerRail | null => {
  if (provider === 'acp') return CUSTOM_RAIL;
  if (provider === 'opencode' && source.customProviders?.includes(ownPrefix(id))) return CUSTOM_RAIL;
  return isProviderId(provider) ? provider : null;
};

export const modelsOfRail = (rail: PickerRail, source: PickerSource): AgentModelOption[] =>
  source.modelOptions.filter((option) => railOfModel(option, source) === rail);

const hasOwn = (source: PickerSource): boolean =>
  Boolean(source.customProviders?.length) || modelsOfRail(CUSTOM_RAIL, source).length > 0;

const rowOf = (provider: ProviderId, { agentStatus }: PickerSource): AgentProviderStatus | undefined =>
  agentStatus?.providers?.find(({ id }) => id === provider);

/** What is known of a provider, also when its host does not list it. */
export const providerAvailability = (provider: ProviderId, source: PickerSource): AgentProviderStatus => {
  const row = rowOf(provider, source);
  if (row) return row;
  const isStarting = source.agentStatus === null || ['starting', 'restarting'].includes(source.agentStatus.phase);
  const hasModels = source.modelOptions.some((option) => option.provider === provider);
  return { id: provider, state: isStarting ? 'checking' : hasModels ? 'available' : 'error', version: null, message: null };
};

const railStatus = (rail: PickerRail, source: PickerSource): AgentProviderStatus => {
  if (rail !== CUSTOM_RAIL) return providerAvailability(rail, source);
  const endpoints = providerAvailability('opencode', source);
  if (!source.modelOptions.some(({ provider }) => provider === 'acp')) return endpoints;
  const programs = providerAvailability('acp', source);
  if (!source.customProviders?.length) return programs;
  return endpoints.state === 'available' || programs.state !== 'available' ? endpoints : programs;
};

/** An added account is signed in or not by itself. Claude judges its own sign-in like any other. */
export const entryStatus = ({ rail, account }: PickerEntry, source: PickerSource): AgentProviderStatus => {
  const status = railStatus(rail, source);
  if (!account || account.state === 'connected') return status;
  if (account.id === DEFAULT_PROVIDER_ACCOUNT && rail !== 'claude') return status;
  const { connectionState: _connectionState, ...rest } = status;
  const state = ['checking', 'connecting'].includes(account.state) ? 'checking' : 'sign-in-required';
  return { ...rest, state, message: account.message };
};

const ownEntry = (rail: PickerRail): PickerEntry => ({ key: rail, rail, account: null, number: 0 });

const entriesOf = (rail: ProviderId, source: PickerSource): PickerEntry[] => {
  const accounts = rowOf(rail, source)?.accounts ?? [];
  if (!source.accountChoice || accounts.length < 2) return [ownEntry(rail)];
  return accounts.map((account, index) => {
    const key = account.id === DEFAULT_PROVIDER_ACCOUNT ? rail : `${rail} ${account.id}`;
    return { key, rail, account, number: index + 1 };
  });
};

/** In the order of the rail: what this host can run, what the person has added, and what is chosen now. */
export const pickerEntries = (source: PickerSource, mayAddOwn: boolean): PickerEntry[] => {
  const isOffered = (provider: ProviderId): boolean =>
    rowOf(provider, source)?.off !== true &&
    (provider === source.provider ||
      modelsOfRail(provider, source).length > 0 ||
      (rowOf(provider, source) !== undefined && !isKeyOnlyProvider(provider)));
  return [
    ...PICKER_PROVIDERS.filter(isOffered).flatMap((provider) => entriesOf(provider, source)),
    ...(hasOwn(source) || mayAddOwn ? [ownEntry(CUSTOM_RAIL)] : []),
  ];
};

/** The place of the choice that is made now. */
export const chosenEntry = (entries: readonly PickerEntry[], source: PickerSource): PickerEntry | undefined => {
  const rail = railOfModel({ provider: source.provider, id: source.model }, source);
  const own = entries.filter((entry) => entry.rail === rail);
  return own.find(({ account }) => account?.id === (source.providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT)) ?? own[0];
};

const runtimeOf = ({ rail }: PickerEntry, source: PickerSource): ProviderRuntimeStatus | undefined =>
  rail === CUSTOM_RAIL ? undefined : source.runtimeStatuses?.[rail];
const isDownloading = (runtime: ProviderRuntimeStatus | undefined): boolean =>
  runtime?.phase === 'downloading' || runtime?.phase === 'finishing';

export interface EntryState {
  readonly status: AgentProviderStatus;
  readonly isAvailable: boolean;
  /** Whether agents can be put on it, now or in a moment. */
  readonly isUsable: boolean;
  readonly isConnecting: boolean;
  readonly runtime: ProviderRuntimeStatus | undefined;
  /** What brings it closer to working. */
  readonly action: 'connect' | 'download' | 'retry' | 'cancel' | null;
}

const actionOf = (
  { account }: PickerEntry,
  { status, isAvailable, isConnecting, runtime }: Omit<EntryState, 'action' | 'isUsable'>,
): EntryState['action'] => {
  if (runtime?.phase === 'downloading') return 'cancel';
  if (isAvailable || isConnecting || (account && account.id !== DEFAULT_PROVIDER_ACCOUNT)) return null;
  // A program that was found on the computer is not one to download.
  if (runtime?.phase === 'not-downloaded' && status.state !== 'sign-in-required') return 'download';
  if (runtime?.phase === 'download-error') return 'retry';
  if (runtime?.phase === 'ready' && status.state !== 'checking') return 'connect';
  // Nothing connects a program that is missing or too old.
  return ['sign-in-required', 'error'].includes(status.state) ? 'connect' : null;
};

export const entryState = (entry: PickerEntry, source: PickerSource): EntryState => {
  const status = entryStatus(entry, source);
  const runtime = runtimeOf(entry, source);
  const isConnecting = status.connectionState === 'connecting';
  const state = { status, runtime, isConnecting, isAvailable: status.state === 'available' };
  const isWorking = state.isAvailable || status.state === 'checking' || isConnecting || isDownloading(runtime);
  const isUsable = isWorking && (entry.rail !== CUSTOM_RAIL || hasOwn(source));
  return { ...state, isUsable, action: actionOf(entry, state) };
};
