import { Effect } from 'effect';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import type { AgentProviderClient } from '../../backend/providers/clients/contract.ts';
import type { ProviderRuntimeHooks } from '../../backend/providers/runtime/hooks.ts';
import { createProviderServices, type ProviderServices } from '../../backend/providers/runtime/provider-services.ts';
import type { Application, Builders } from '../application.ts';
import { providerHandlers } from '../ipc/provider-handlers.ts';
import { providerClientContext } from '../provider-context.ts';

/** What the agents on them make of the notifications of providers. */
const providerHooks = ({ services }: Application): ProviderRuntimeHooks => {
  /** What only its program could answer or end. */
  const forgetWorkOf = (client: AgentProviderClient): void => {
    services.attention.clear(client);
    services.backgroundWork.clientEnded(client);
    services.compaction.clientEnded(client);
  };
  return {
    isProviderAssigned: (provider) => services.agents.store.list().some((agent) => agent.provider === provider),
    isProviderBusy: (provider) => services.turns.isProviderBusy(provider),
    isAgentBusy: (agentId) => services.turns.isAgentBusy(agentId),
    sharedRoot: () => services.agents.folders.shared,

    bindClient: (client) => {
      client.on('notification', (notification) => services.turns.lifecycle.handleNotification(notification, client));
      client.on('request', (request) => void Effect.runFork(services.tools.handle(client, request)));
    },
    onProviderReady: (provider) => {
      // Its program starts anew when somebody signs in.
      services.usageLimits.accountReset(provider, null);
      services.turns.providerReady(provider);
    },
    onProviderUnavailable: (provider) => services.turns.providerUnavailable(provider),
    onProviderResumed: (provider) => services.turns.providerResumed(provider),
    onProviderLost: (client) => {
      forgetWorkOf(client);
      services.turns.clientLost(client);
    },
    onAgentClientLost: (agentId, client) => {
      forgetWorkOf(client);
      services.turns.agentClientLost(agentId, client);
    },
    onClientStopped: (client) => services.turns.clientStopped(client),
  };
};

const createProviders = (application: Application): ProviderServices => {
  const { folders, services, teardown } = application;
  const { agentEvents } = services;
  const providers = createProviderServices({
    userDataPath: folders.userData,
    resources: null, // TODO(packaging): the folder with the programs that come with the application.
    // TODO(provider-accounts): added accounts, and signing in to them.
    accounts: null,
    signIns: null,
    clientContext: providerClientContext(application),
    hooks: providerHooks(application),
    emit: agentEvents.emit,
    reportFailure: ({ code, failure, ...subject }) => agentEvents.report(code, failure, subject),
  });
  teardown.push('programs', 'the agent programs', () => runCauseEffect(providers.stop));
  return providers;
};

declare module '../application.ts' {
  interface Services {
    readonly providers: ProviderServices;
  }
}

export const builders = { providers: createProviders } satisfies Builders;

export const register = ({ door, services }: Application): void => {
  door.register('providers', providerHandlers(services.providers.runtime));
};
