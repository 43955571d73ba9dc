import { request } from './endpoint.ts';

export const providersEndpoints = {
  restartProvider: request('plain', 'any'),
  cancelProviderRestart: request('plain', 'any'),
  controlModelRecovery: request('plain', 'any'),
  setProviderOn: request('plain', 'any'),
  connectProvider: request('plain', 'any'),
  refreshAgentProviders: request('plain', 'any'),
  connectProviderAccount: request('plain', 'any'),
  cancelProviderAccountSignIn: request('plain', 'any'),
  renameProviderAccount: request('plain', 'any'),
  removeProviderAccount: request('plain', 'any'),
  providerUsageResets: request('plain', 'any'),
  resetProviderUsage: request('plain', 'any'),
  startProviderCodeLogin: request('plain', 'any'),
  cancelProviderCodeLogin: request('plain', 'any'),
  getProviderApiKeyState: request('plain', 'any'),
  setProviderApiKey: request('plain', 'any'),
  clearProviderApiKey: request('plain', 'any'),
} as const;
