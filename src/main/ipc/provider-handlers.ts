import { DEFAULT_PROVIDER_ACCOUNT } from '@tevu/contracts/agents';
import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { Effect } from 'effect';
import type { ProviderRuntime } from '../../backend/providers/runtime/provider-runtime.ts';
import type { GroupHandlers } from './requests.ts';

export const providerHandlers = ({
  administration,
  usage,
}: Pick<ProviderRuntime, 'administration' | 'usage'>): GroupHandlers<IpcEndpoints['providers']> => ({
  restartProvider: (provider) => administration.restartProvider(provider),
  cancelProviderRestart: (provider) => administration.cancelProviderRestart(provider),
  connectProvider: (provider) => administration.reconnectProvider(provider),
  setProviderOn: ({ provider, on }) => administration.setProviderOn(provider, on),
  refreshAgentProviders: (options) => administration.refreshProviders(options),
  // A joined server restarts its own providers.
  controlModelRecovery: (control) =>
    control.serverId === LOCAL_SERVER_ID
      ? administration.controlModelRecovery(control.provider, control.action)
      : { ...control, outcome: 'unsupported', paused: false },
  providerUsageResets: (provider) =>
    Effect.map(usage.resetsLeft(provider), (available) => [{ provider, accountId: DEFAULT_PROVIDER_ACCOUNT, available }]),
  resetProviderUsage: ({ provider }) => usage.reset(provider),
});
