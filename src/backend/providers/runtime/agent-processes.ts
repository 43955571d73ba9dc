/**
 * Processes of single agents: an agent that may write in its workspace only can need a whole process that is kept to it, and one on
 * an added account needs a process that is signed in to that account. All others share their provider's program.
 */
import { agentProviderDescriptor, agentProviderName } from '@tevu/contracts/agent-providers';
import { DEFAULT_PROVIDER_ACCOUNT, type ProviderAccountId, type ProviderId } from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import { workspaceAccessEnforced, workspaceWritableRoots } from '../clients/codex/codex-turn-settings.ts';
import type { AgentProviderClient } from '../clients/contract.ts';
import type { Confinement, ProviderDriver } from '../clients/drivers/driver.ts';
import type { LocatedProgram } from '../clients/program-detection.ts';
import { type BackgroundWork, SharedRun } from './background.ts';
import { signedInClient } from './client-start.ts';
import { type AddedAccounts, ProviderOperationFailed, type ProviderRuntimeHooks, type RuntimeAgent } from './hooks.ts';
import type { ProviderTiming } from './runtime-timing.ts';
import type { SharedProvider } from './shared-provider.ts';

const logger = createTevuLogger('provider-runtime');

/** What a process of its own must be started with. */
interface OwnNeeds {
  readonly confinement: Confinement | null;
  readonly accountId: ProviderAccountId | null;
}
interface AgentProcess extends OwnNeeds {
  readonly client: AgentProviderClient;
  readonly provider: ProviderId;
  readonly key: string;
  lastUsedAt: number;
}

interface Surroundings {
  readonly hooks: ProviderRuntimeHooks;
  readonly timing: ProviderTiming;
  readonly background: BackgroundWork;
  readonly accounts: AddedAccounts | null;
  readonly makeClient: (driver: ProviderDriver, program: LocatedProgram, needs: OwnNeeds) => AgentProviderClient;
  readonly predecessorsEnded: (provider: ProviderId) => Effect.Effect<void>;
  readonly report: (provider: ProviderId, kind: string, failure: Error, agentId: string) => void;
}

const failure = (text: string) => new ProviderOperationFailed({ cause: new Error(text) });

export class AgentProcesses {
  readonly #around: Surroundings;
  readonly #running = new Map<string, AgentProcess>();
  readonly #starts = new Map<
    string,
    { readonly key: string; readonly run: SharedRun<AgentProviderClient, ProviderOperationFailed> }
  >();

  constructor(around: Surroundings) {
    this.#around = around;
  }

  get clients(): AgentProviderClient[] {
    return [...this.#running.values()].map(({ client }) => client);
  }

  /** Null for an agent that shares its provider's program. */
  needs(agent: RuntimeAgent, provider: ProviderId): OwnNeeds | null {
    const { accounts, hooks } = this.#around;
    const isConfined =
      workspaceAccessEnforced(agent) && agentProviderDescriptor(provider).workspaceEnforcement === 'confined-process';
    const { providerAccountId: account = DEFAULT_PROVIDER_ACCOUNT } = agent;
    const accountId = account !== DEFAULT_PROVIDER_ACCOUNT && accounts?.has(provider, account) ? account : null;
    if (!isConfined && accountId === null && !agentProviderDescriptor(provider).ownProcess) return null;
    return { confinement: isConfined ? { writableRoots: workspaceWritableRoots(agent, hooks.sharedRoot()) } : null, accountId };
  }

  get(agentId: string): AgentProviderClient | null {
    return this.#running.get(agentId)?.client ?? null;
  }

  /** The process that reads the sessions of an account, which lie in a folder of that account alone. */
  ofAccount(agentId: string, accountId: ProviderAccountId): AgentProviderClient | null {
    const own = this.#running.get(agentId);
    return own?.accountId === accountId ? own.client : null;
  }

  /** Whether the agent's next turn runs where its turns run now. */
  isCurrent(agent: RuntimeAgent, provider: ProviderId): boolean {
    const key = keyOf(provider, this.needs(agent, provider));
    const now = this.#starts.get(agent.id) ?? this.#running.get(agent.id);
    if (now) return now.key === key;
    return key === null || !this.#around.hooks.isAgentBusy(agent.id);
  }

  /** The agent's own process, started when needed; null for an agent that needs none. */
  ensure(agent: RuntimeAgent, shared: SharedProvider): Effect.Effect<AgentProviderClient | null, ProviderOperationFailed> {
    return Effect.gen({ self: this }, function* () {
      const { id: provider } = shared;
      const needs = this.needs(agent, provider);
      const key = keyOf(provider, needs);
      const starting = this.#starts.get(agent.id);
      // One that other settings asked for is of no use; once it is there, the next steps replace it.
      if (starting && starting.key !== key) yield* starting.run.settled;
      const own = this.#running.get(agent.id);
      if (own?.key === key) {
        own.lastUsedAt = Date.now();
        return own.client;
      }
      if (own) yield* this.stop(agent.id);
      return needs === null || key === null ? null : yield* this.#start(agent.id, shared, needs, key);
    });
  }

  #start(agentId: string, shared: SharedProvider, needs: OwnNeeds, key: string) {
    let start = this.#starts.get(agentId);
    if (!start?.run.isRunning) {
      start = { key, run: new SharedRun(this.#around.background) };
      this.#starts.set(agentId, start);
    }
    const begun = start;
    const forget = Effect.sync(() => {
      if (this.#starts.get(agentId) === begun) this.#starts.delete(agentId);
    });
    const closing = failure(sourceText('error.provider.stoppedBeforeAgentProcess', { provider: agentProviderName(shared.id) }));
    return Effect.flatMap(begun.run.join(Effect.ensuring(this.#newProcess(agentId, shared, needs, key), forget)), (client) =>
      client ? Effect.succeed(client) : Effect.fail(closing),
    );
  }

  #newProcess(agentId: string, { id: provider, driver, program, startTimeoutMs }: SharedProvider, needs: OwnNeeds, key: string) {
    return Effect.gen({ self: this }, function* () {
      if (!program)
        return yield* Effect.fail(failure(sourceText('error.provider.cliNotReady', { provider: agentProviderName(provider) })));
      yield* this.#around.predecessorsEnded(provider);
      const client = this.#around.makeClient(driver, program, needs);
      yield* Effect.mapError(signedInClient(client, driver, startTimeoutMs), (cause) => new ProviderOperationFailed({ cause }));
      if (!client.running)
        return yield* Effect.fail(
          failure(sourceText('error.provider.noAgentProcess', { provider: agentProviderName(provider) })),
        );
      this.#running.set(agentId, { client, provider, key, ...needs, lastUsedAt: Date.now() });
      logger.info('An agent got a provider process of its own.', {
        provider,
        agentId,
        isConfined: needs.confinement !== null,
        hasAccount: needs.accountId !== null,
      });
      return client;
    });
  }

  /** The program ended by itself. Its agent's next turn starts another. False when it was no agent's own. */
  lost(client: AgentProviderClient, reason: Error): boolean {
    const found = [...this.#running].find(([, own]) => own.client === client);
    if (!found) return false;
    const [agentId, { provider }] = found;
    this.#running.delete(agentId);
    this.#around.report(provider, 'exited', reason, agentId);
    this.#around.hooks.onAgentClientLost(agentId, client);
    return true;
  }

  releaseIdle(now: number): void {
    const { hooks, timing, background } = this.#around;
    for (const [agentId, own] of this.#running) {
      if (own.client.canReleaseProcess === false || hooks.isAgentBusy(agentId)) own.lastUsedAt = now;
      if (now - own.lastUsedAt < timing.idleReleaseMs) continue;
      logger.info('An idle process of an agent was stopped.', { provider: own.provider, agentId });
      background.run(this.stop(agentId));
    }
  }

  stop(agentId: string): Effect.Effect<void> {
    return Effect.suspend(() => {
      const own = this.#running.get(agentId);
      if (!own) return Effect.void;
      this.#running.delete(agentId);
      if (this.#around.hooks.isAgentBusy(agentId)) this.#around.hooks.onAgentClientLost(agentId, own.client);
      return own.client.stop();
    });
  }

  /** Ends those that use the provider's own sign-in, or one account. Processes on other accounts are signed in still. */
  stopThoseOn(provider: ProviderId, accountId: ProviderAccountId | null): Effect.Effect<void> {
    return this.#stopWhere((own) => own.provider === provider && own.accountId === accountId);
  }

  stopAllOf(provider: ProviderId): Effect.Effect<void> {
    return this.#stopWhere((own) => own.provider === provider);
  }

  #stopWhere(matches: (own: AgentProcess) => boolean): Effect.Effect<void> {
    return Effect.suspend(() => {
      const agentIds = [...this.#running].filter(([, own]) => matches(own)).map(([agentId]) => agentId);
      return Effect.forEach(agentIds, (agentId) => this.stop(agentId), { concurrency: 'unbounded', discard: true });
    });
  }

  /** Forgets all of them, and hands them over to be stopped. */
  dispose(): AgentProviderClient[] {
    const { clients } = this;
    this.#running.clear();
    return clients;
  }
}

const keyOf = (provider: ProviderId, needs: OwnNeeds | null): string | null =>
  needs && JSON.stringify([provider, needs.confinement?.writableRoots ?? null, needs.accountId]);
