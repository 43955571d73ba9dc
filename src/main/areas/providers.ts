import { join } from 'node:path';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { runCauseEffect } from '../../backend/effect-boundary.ts';
import { noAgents, type ProviderRuntimeHooks } from '../../backend/provider-runtime/hooks.ts';
import { createProviderServices, type ProviderServices } from '../../backend/provider-runtime/provider-services.ts';
import { readSetupState } from '../../backend/setup-state.ts';
import type { Application } from '../application.ts';
import { providerHandlers } from '../ipc/provider-handlers.ts';

/** What the agents on them make of the news of providers. */
export const buildProviderHooks = ({ folders }: Application): ProviderRuntimeHooks => noAgents(folders.home);

export const buildProviders = ({ events, folders, services, teardown }: Application): ProviderServices => {
  const providers = createProviderServices({
    userDataPath: folders.userData,
    hooks: services.providerHooks,
    emit: (event) => events.send('agent', 'scopedEvent', { serverId: LOCAL_SERVER_ID, event }),
    reportFailure: ({ code, provider, failure, agentId }) => {
      const event = {
        type: 'error',
        code,
        provider,
        message: failure.message,
        ...(agentId !== undefined && { agentId }),
      } as const;
      events.send('agent', 'scopedEvent', { serverId: LOCAL_SERVER_ID, event });
    },
  });
  teardown.push('programs', 'the agent programs', () => runCauseEffect(providers.runtime.stop));
  return providers;
};

export const registerProviders = ({ door, folders, services, whenStarted }: Application): void => {
  const { runtime, start } = services.providers;
  door.register('providers', providerHandlers(runtime));
  whenStarted(async () => {
    const { preferredProvider } = await runCauseEffect(readSetupState(join(folders.userData, 'setup.json')));
    if (preferredProvider) runtime.prefer(preferredProvider);
    await runCauseEffect(start);
  });
};
