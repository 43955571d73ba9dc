/*
 * Administers the model providers: switching, connecting, restarting, usage resets, accounts and
 * keys. All requests are 'plain' and there is no event here. The entries for account sign-in, code
 * login and API keys name no decoders.
 */
import {
  decodeModelRecoveryControl,
  decodeModelRecoveryResult,
  decodeProviderAccountChoice,
  decodeProviderChoice,
  decodeProviderRefresh,
  decodeProviderUsageResets,
  decodeUsageResetOutcome,
  parseProviderUseInput,
} from '../provider-administration.ts';
import { decodeAgentStatus } from '../provider-status.ts';
import { request } from './endpoint.ts';

/**
 * One object shared by restart, cancelled restart and connect, so an edit here alters all three at
 * once.
 */
const change = { payload: decodeProviderChoice, answer: decodeAgentStatus };

/**
 * setProviderOn and refreshAgentProviders take payloads of their own but answer with
 * decodeAgentStatus like the shared pair. The usage calls differ: listing the resets takes a
 * provider choice, while performing one takes an account choice.
 */
export const providersEndpoints = {
  restartProvider: request('plain', 'any', change),
  cancelProviderRestart: request('plain', 'any', change),
  controlModelRecovery: request('plain', 'any', { payload: decodeModelRecoveryControl, answer: decodeModelRecoveryResult }),
  setProviderOn: request('plain', 'any', { payload: parseProviderUseInput, answer: decodeAgentStatus }),
  connectProvider: request('plain', 'any', change),
  refreshAgentProviders: request('plain', 'any', { payload: decodeProviderRefresh, answer: decodeAgentStatus }),
  connectProviderAccount: request('plain', 'any'),
  cancelProviderAccountSignIn: request('plain', 'any'),
  renameProviderAccount: request('plain', 'any'),
  removeProviderAccount: request('plain', 'any'),
  providerUsageResets: request('plain', 'any', { payload: decodeProviderChoice, answer: decodeProviderUsageResets }),
  resetProviderUsage: request('plain', 'any', { payload: decodeProviderAccountChoice, answer: decodeUsageResetOutcome }),
  startProviderCodeLogin: request('plain', 'any'),
  cancelProviderCodeLogin: request('plain', 'any'),
  getProviderApiKeyState: request('plain', 'any'),
  setProviderApiKey: request('plain', 'any'),
  clearProviderApiKey: request('plain', 'any'),
} as const;
