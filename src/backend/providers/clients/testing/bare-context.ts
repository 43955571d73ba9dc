import type { ProviderClientContext } from '../drivers/driver.ts';

const refuse = (): never => {
  throw new Error('This test gives its programs no such thing.');
};

/** What the application gives to clients, with nothing in it. */
export const bareContext: Omit<ProviderClientContext, 'processes' | 'accountEnvironment'> = {
  agentEnvironment: () => ({}),
  closedPlaces: () => [],
  serverReads: () => null,
  toolBridge: { register: async () => refuse() },
  turnContext: { memories: () => null, teammates: () => null, isBlock: () => false },
  historyFolder: refuse,
  apiKey: () => null,
  discoveryFolder: refuse,
  privateFile: refuse,
  confine: refuse,
  customAgents: { list: () => [], resolve: async () => null, launchEnvironment: () => ({}) },
  modelEndpoints: () => [],
};
