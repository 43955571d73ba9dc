/** What the provider runtime asks of the rest of the application, and tells it. All of it is synchronous. */
import type { AgentSummary, ProviderAccountId, ProviderId } from '@tevu/contracts/agents';
import type { AccountUsage, AgentStatus, ProviderAccountStatus } from '@tevu/contracts/provider-status';
import type { Effect } from 'effect';
import { wrappingFailure } from '../../core/effect-boundary.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentProviderClient } from '../clients/contract.ts';

/** Its message is for the person. */
export class ProviderOperationFailed extends wrappingFailure('ProviderOperationFailed') {}

export type RuntimeAgent = Pick<AgentSummary, 'id' | 'provider' | 'access' | 'workspacePath' | 'providerAccountId'>;

export interface ProviderRuntimeHooks {
  /** Whether any agent uses the provider. */
  isProviderAssigned(provider: ProviderId): boolean;
  /** Whether a turn, a task or a started delivery of an agent on the provider is under way. */
  isProviderBusy(provider: ProviderId): boolean;
  isAgentBusy(agentId: string): boolean;
  /** The folder that all agents share. */
  sharedRoot(): string;

  /** Subscribes to notifications and requests of a client, before its program starts. */
  bindClient(client: AgentProviderClient): void;
  /** The provider's shared client works, for the first time or again. */
  onProviderReady(provider: ProviderId): void;
  /** The provider has no client, and none comes by itself. */
  onProviderUnavailable(provider: ProviderId): void;
  /** A shared program is gone, with whatever ran on it. */
  onProviderLost(client: AgentProviderClient): void;
  /** The runtime stopped a shared client on which nothing ran. */
  onClientStopped(client: AgentProviderClient): void;
  /** The provider's program is no longer being replaced. */
  onProviderResumed(provider: ProviderId): void;
  /** The process of one agent is gone, with whatever ran on it. */
  onAgentClientLost(agentId: string, client: AgentProviderClient): void;
}

const logger = createTevuLogger('provider-runtime');

/** The same hooks, of which one that fails is logged: an agent program must not suffer from what others make of its news. */
export const guardedHooks = (hooks: ProviderRuntimeHooks): ProviderRuntimeHooks => {
  const tell =
    <Arguments extends unknown[]>(hook: (...values: Arguments) => void) =>
    (...values: Arguments): void => {
      try {
        hook.apply(hooks, values);
      } catch (failure) {
        logger.error('News of an agent program was not handled.', failure);
      }
    };
  return {
    isProviderAssigned: (provider) => hooks.isProviderAssigned(provider),
    isProviderBusy: (provider) => hooks.isProviderBusy(provider),
    isAgentBusy: (agentId) => hooks.isAgentBusy(agentId),
    sharedRoot: () => hooks.sharedRoot(),
    bindClient: (client) => hooks.bindClient(client),
    onProviderReady: tell(hooks.onProviderReady),
    onProviderUnavailable: tell(hooks.onProviderUnavailable),
    onProviderLost: tell(hooks.onProviderLost),
    onClientStopped: tell(hooks.onClientStopped),
    onProviderResumed: tell(hooks.onProviderResumed),
    onAgentClientLost: tell(hooks.onAgentClientLost),
  };
};

export type ProviderRuntimeEvent =
  { readonly type: 'status'; readonly status: AgentStatus } | { readonly type: 'usage-changed'; readonly usage: AccountUsage };

export interface ProviderFailureReport {
  /** The provider's id, an underscore and what happened. */
  readonly code: string;
  readonly provider: ProviderId;
  readonly failure: Error;
  readonly agentId?: string;
}

/** Accounts beside the provider's own sign-in. Without it every provider has that one alone. */
export interface AddedAccounts {
  supports(provider: ProviderId): boolean;
  /** Whether the account exists. An id that names none any more sends its agent to the provider's own sign-in. */
  has(provider: ProviderId, accountId: ProviderAccountId): boolean;
  /** The person removed the provider's own sign-in. */
  isDefaultHidden(provider: ProviderId): boolean;
  showDefault(provider: ProviderId): void;
  /** Points a program at the account. */
  environment(provider: ProviderId, accountId: ProviderAccountId): Readonly<Record<string, string>>;
  rows(provider: ProviderId, own: Pick<ProviderAccountStatus, 'email' | 'state'>): ProviderAccountStatus[] | undefined;
}

/** Sign-ins that a person began in the application. */
export interface ProviderSignIns {
  isRunning(provider: ProviderId): boolean;
  /** Ends a sign-in that the person no longer waits for. */
  settle(provider: ProviderId): Effect.Effect<void>;
}
