import {
  type AgentBackupModels,
  type AgentModelChoice,
  type AgentModelOption,
  BACKUP_MODELS_LIMIT,
  DEFAULT_PROVIDER_ACCOUNT,
  isProviderId,
  sameAgentModelChoice,
} from '@tevu/contracts/agents';
import type { AgentProviderStatus, ProviderAccountStatus } from '@tevu/contracts/provider-status';

export interface BackupModelSource {
  readonly modelOptions: readonly AgentModelOption[];
  readonly providers: readonly AgentProviderStatus[];
  /** Models whose usage is spent for now. */
  readonly limited: readonly AgentModelChoice[];
}

/** A model that an agent can go on with when its own one cannot answer. */
export interface BackupModelOption {
  readonly key: string;
  readonly choice: AgentModelChoice;
  /** Its id when the host no longer lists it. */
  readonly model: string;
  /** Null while the provider has no other account, which needs no name then. */
  readonly account: { readonly status: ProviderAccountStatus; readonly number: number } | null;
  readonly state: 'ready' | 'limited' | 'unavailable';
}

export const backupModelOption = (choice: AgentModelChoice, source: BackupModelSource): BackupModelOption => {
  const accountId = choice.providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT;
  const provider = source.providers.find(({ id }) => id === choice.provider);
  const accounts = provider?.accounts;
  const index = accounts?.findIndex(({ id }) => id === accountId) ?? -1;
  const account = accounts?.[index];
  const listed = source.modelOptions.find(({ provider: owner, id }) => owner === choice.provider && id === choice.model);
  const isConnected = accounts ? account?.state === 'connected' : accountId === DEFAULT_PROVIDER_ACCOUNT;
  const isUsable = provider?.state === 'available' && !provider.off && isConnected && listed !== undefined;
  const isLimited = source.limited.some((spent) => sameAgentModelChoice(spent, choice));
  return {
    key: JSON.stringify([choice.provider, accountId, choice.model]),
    choice,
    model: listed?.name ?? choice.model,
    account: accounts && accounts.length > 1 && account ? { status: account, number: index + 1 } : null,
    state: !isUsable ? 'unavailable' : isLimited ? 'limited' : 'ready',
  };
};

/** Every model with every account of this host, but those that are taken already. */
export const backupModelOptions = (source: BackupModelSource, taken: readonly AgentModelChoice[]): readonly BackupModelOption[] =>
  source.modelOptions.flatMap(({ provider, id: model }) => {
    if (!isProviderId(provider)) return [];
    const accounts = source.providers.find(({ id }) => id === provider)?.accounts ?? [{ id: DEFAULT_PROVIDER_ACCOUNT }];
    return accounts
      .map(({ id }) => ({ provider, model, ...(id !== DEFAULT_PROVIDER_ACCOUNT && { providerAccountId: id }) }))
      .filter((choice) => !taken.some((other) => sameAgentModelChoice(other, choice)))
      .map((choice) => backupModelOption(choice, source));
  });

/** Null: the agent asks, and has no model that it would propose first. */
export const storedBackupModels = (models: AgentBackupModels): AgentBackupModels | null =>
  models.automatic || models.order.length > 0 ? models : null;

/** What an agent can go on with at once: first what was chosen for that. */
export const readyBackupModels = (
  own: AgentModelChoice,
  order: readonly AgentModelChoice[],
  source: BackupModelSource,
): readonly BackupModelOption[] =>
  [
    ...order.filter((choice) => !sameAgentModelChoice(choice, own)).map((choice) => backupModelOption(choice, source)),
    ...backupModelOptions(source, [own, ...order]),
  ].filter(({ state }) => state === 'ready');

/** From now on the agent goes on with it by itself. */
export const rememberedBackupModels = (
  choice: AgentModelChoice,
  models: AgentBackupModels | null | undefined,
): AgentBackupModels => {
  const others = (models?.order ?? []).filter((other) => !sameAgentModelChoice(other, choice));
  return { automatic: true, order: [choice, ...others].slice(0, BACKUP_MODELS_LIMIT) };
};
