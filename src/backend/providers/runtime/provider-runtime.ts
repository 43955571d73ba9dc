/**
 * The one owner of all agent programs. Every turn gets its client here. Most agents share their provider's program
 * (`SharedProvider`), some have one of their own (`AgentProcesses`); nobody else starts, replaces or stops either.
 */

import { isDeepStrictEqual } from 'node:util';
import { agentProviderName } from '@tevu/contracts/agent-providers';
import { DEFAULT_PROVIDER_ACCOUNT, type ProviderAccountId, type ProviderId } from '@tevu/contracts/agents';
import type { AgentProviderStatus, AgentStatus } from '@tevu/contracts/provider-status';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger, redactText } from '../../core/logger.ts';
import { isCodexCredentialFallbackDiagnostic } from '../clients/codex/codex-diagnostics.ts';
import type { AgentProviderClient } from '../clients/contract.ts';
import type { Confinement, ProviderClientContext, ProviderDriver } from '../clients/drivers/driver.ts';
import { BUILT_IN_PROVIDER_DRIVERS } from '../clients/drivers/table.ts';
import type { LocatedProgram, ProgramProvider } from '../clients/program-detection.ts';
import { shortenDiagnostic } from '../clients/provider-diagnostics.ts';
import type { ProviderProcesses } from '../clients/provider-processes.ts';
import { AgentProcesses } from './agent-processes.ts';
import { BackgroundWork } from './background.ts';
import { ignoredSettingsNotice, readableProviderFailure } from './failure-reports.ts';
import {
  type AddedAccounts,
  guardedHooks,
  type ProviderFailureReport,
  ProviderOperationFailed,
  type ProviderRuntimeEvent,
  type ProviderRuntimeHooks,
  type ProviderSignIns,
  type RuntimeAgent,
} from './hooks.ts';
import { hasInternetRoute } from './internet-route.ts';
import { ProviderAdministration, STARTS_AT_ONCE } from './provider-administration.ts';
import { ProviderModels } from './provider-models.ts';
import { notReady, ProviderTable } from './provider-table.ts';
import { ProviderUsage } from './provider-usage.ts';
import type { ProviderUseSettingsStore } from './provider-use-settings.ts';
import { runtimeStatus } from './runtime-status.ts';
import { PROVIDER_TIMING, type ProviderTiming } from './runtime-timing.ts';
import { SharedProvider } from './shared-provider.ts';
import { SignInWatch } from './sign-in-watch.ts';

export { connectClient } from './client-start.ts';
export { ProviderOperationFailed } from './hooks.ts';

const logger = createTevuLogger('provider-runtime');

export interface ProviderRuntimeOptions {
  /** Finds a program on this computer. */
  readonly locate: (program: ProgramProvider) => Effect.Effect<LocatedProgram, Error>;
  readonly useSettings: Pick<ProviderUseSettingsStore, 'off' | 'set'>;
  readonly processes: ProviderProcesses;
  readonly hooks: ProviderRuntimeHooks;
  readonly emit: (event: ProviderRuntimeEvent) => void;
  readonly reportFailure: (report: ProviderFailureReport) => void;
  readonly clientContext: Omit<ProviderClientContext, 'processes' | 'accountEnvironment'>;
  readonly accounts: AddedAccounts | null;
  readonly signIns: ProviderSignIns | null;
  readonly drivers?: readonly ProviderDriver[];
  readonly timing?: Partial<ProviderTiming>;
}

interface ClientNeeds {
  readonly confinement?: Confinement | null;
  readonly accountId?: ProviderAccountId | null;
}

const failed = (cause: unknown): ProviderOperationFailed => new ProviderOperationFailed({ cause });
const orFail = <Value>(read: () => Value): Effect.Effect<Value, ProviderOperationFailed> =>
  Effect.try({ try: read, catch: failed });

export class ProviderRuntime {
  readonly administration: ProviderAdministration;
  readonly models: ProviderModels;
  readonly usage: ProviderUsage;
  readonly #options: ProviderRuntimeOptions;
  readonly #hooks: ProviderRuntimeHooks;
  readonly #timing: ProviderTiming;
  readonly #background = new BackgroundWork();
  readonly #providers: ProviderTable;
  readonly #agents: AgentProcesses;
  readonly #signInWatch: SignInWatch;
  readonly #toldNotices = new Set<string>();
  #preferred: ProviderId = 'codex';
  #life: 'idle' | 'running' | 'stopped' = 'idle';
  #idleCheck: NodeJS.Timeout | undefined;
  #isChangePending = false;
  #toldStatus: AgentStatus | null = null;

  constructor(options: ProviderRuntimeOptions) {
    const { accounts, drivers = BUILT_IN_PROVIDER_DRIVERS, locate, signIns, useSettings } = options;
    this.#options = options;
    this.#timing = { ...PROVIDER_TIMING, ...options.timing };
    this.#hooks = guardedHooks(options.hooks);
    const around = {
      hooks: { ...this.#hooks, onProviderReady: (provider: ProviderId) => this.#providerReady(provider) },
      timing: this.#timing,
      background: this.#background,
      accounts,
      signIns,
      useSettings,
      locate,
      makeClient: this.#makeClient,
      predecessorsEnded: (provider: ProviderId) => Effect.promise(() => options.processes.ended(provider)),
      report: this.#report,
      isSigningIn: (provider: ProviderId) => signIns?.isRunning(provider) ?? false,
      signedOut: (provider: ProviderId) => this.#agents.stopThoseOn(provider, null),
      status: () => this.status(),
      changed: this.#changed,
    };
    this.#agents = new AgentProcesses(around);
    this.#providers = new ProviderTable(drivers.map((driver) => new SharedProvider(driver, around)));
    const { all } = this.#providers;
    this.administration = new ProviderAdministration({ ...around, providers: this.#providers, agents: this.#agents });
    this.models = new ProviderModels(all, this.#timing.modelListTimeoutMs);
    this.usage = new ProviderUsage(this.#providers, this.#timing.usageReadTimeoutMs, (usage) =>
      options.emit({ type: 'usage-changed', usage }),
    );
    this.#signInWatch = new SignInWatch(all, this.#timing.signInFilePollMs, ({ start }) => this.#background.run(start));
  }

  // Life.

  /** Ends when every provider that is on had its try. One that does not start is no failure: its row tells. */
  readonly start: Effect.Effect<void> = Effect.suspend(() => {
    this.#life = 'running';
    this.#background.open();
    this.#idleCheck ??= setInterval(() => this.#releaseIdle(), this.#timing.idleCheckMs).unref();
    const off = this.#options.useSettings.off();
    for (const provider of this.#providers.all) if (off.includes(provider.id)) provider.setOff();
    const preferred = this.#providers.find(this.#preferred);
    return Effect.promise(() => this.#signInWatch.begin()).pipe(
      // The first turn can begin while the others still start.
      Effect.andThen(preferred?.ensure ?? Effect.void),
      Effect.andThen(Effect.forEach(this.#providers.all, ({ ensure }) => ensure, { concurrency: STARTS_AT_ONCE, discard: true })),
    );
  });

  /** Ends every program with everything that it started. `start` may follow. */
  readonly stop: Effect.Effect<void> = Effect.suspend(() => {
    this.#life = 'stopped';
    clearInterval(this.#idleCheck);
    this.#idleCheck = undefined;
    this.#signInWatch.stop();
    // Again after the starts were ended: one of them may have handed over its program in that very moment.
    return Effect.all([this.#background.close, this.#stopClients], { concurrency: 'unbounded' }).pipe(
      Effect.andThen(this.#stopClients),
      Effect.andThen(Effect.promise(() => this.#options.processes.endAll())),
      Effect.andThen(Effect.sync(this.#changed)),
    );
  }).pipe(Effect.uninterruptible);

  readonly #stopClients = Effect.suspend(() => {
    const clients = [...this.#providers.all.map((provider) => provider.dispose()), ...this.#agents.dispose()];
    return Effect.forEach(clients, (client) => client?.stop() ?? Effect.void, { concurrency: 'unbounded', discard: true });
  });

  #releaseIdle(): void {
    const now = Date.now();
    for (const provider of this.#providers.all) provider.releaseIfIdle(now);
    this.#agents.releaseIdle(now);
  }

  // Status.

  status(): AgentStatus {
    const status = runtimeStatus(this.#providers.all, this.#preferred, this.#life);
    const { accounts } = this.#options;
    if (!accounts) return status;
    const providers = status.providers?.map((row) => {
      const provider = this.#providers.require(row.id);
      const state = provider.isConnected ? 'connected' : 'signed-out';
      return { ...row, accounts: accounts.rows(provider.id, { email: row.email ?? null, state }) };
    });
    return { ...status, ...(providers && { providers }) };
  }

  /** True while any provider can answer. One that was let go because nobody used it counts. */
  isReady(): boolean {
    return this.#life === 'running' && this.#providers.all.some(({ canAnswer }) => canAnswer);
  }

  preferredProvider(): ProviderId {
    return this.#preferred;
  }

  /** It starts first, and the status shows its account. */
  prefer(provider: ProviderId): void {
    this.#preferred = provider;
    this.#changed();
  }

  /** Changes of one moment are told together. */
  readonly #changed = (): void => {
    if (this.#isChangePending) return;
    this.#isChangePending = true;
    queueMicrotask(() => {
      this.#isChangePending = false;
      if (this.#life === 'running') this.#signInWatch.update();
      const status = this.status();
      if (isDeepStrictEqual(status, this.#toldStatus)) return;
      this.#logChanges(status.providers ?? []);
      this.#toldStatus = status;
      this.#options.emit({ type: 'status', status });
    });
  };

  #logChanges(rows: readonly AgentProviderStatus[]): void {
    for (const { id, state, connectionState = null, version, message } of rows) {
      const before = this.#toldStatus?.providers?.find((row) => row.id === id);
      if (before?.state === state && (before.connectionState ?? null) === connectionState) continue;
      const change = { provider: id, from: before?.state ?? null, to: state, connectionState, version, message };
      logger.info('A provider changed state.', change);
    }
  }

  // Clients of providers.

  #requireOn(id: string): SharedProvider {
    const provider = this.#providers.require(id);
    if (provider.isOff) throw new Error(notReady(id));
    return provider;
  }
  requireProviderOn(id: ProviderId): void {
    this.#requireOn(id);
  }

  /** Starts the provider when it has no client. It can still be without one afterwards: `status` tells why. */
  ensureProvider(id: ProviderId): Effect.Effect<void, ProviderOperationFailed> {
    return Effect.flatMap(
      orFail(() => this.#providers.require(id)),
      ({ ensure }) => ensure,
    );
  }

  clientFor(id: string): AgentProviderClient | null {
    return this.#providers.find(id)?.client ?? null;
  }

  requireReadyClient(id: string): AgentProviderClient {
    const provider = this.#providers.require(id);
    if (!provider.client) throw new Error(provider.message ?? notReady(id));
    provider.noteUse();
    return provider.client;
  }

  /** News of the provider comes by itself: `onProviderReady` or `onProviderUnavailable`. */
  isRecovering(id: string): boolean {
    return this.#providers.find(id)?.isRecovering ?? false;
  }

  /** Nothing may begin on the provider, because its program is about to be another one. */
  isReplacingCli(id: string): boolean {
    return this.#providers.find(id)?.isReplacing ?? false;
  }

  modelRecoveryPaused(id: string): boolean {
    return this.#providers.find(id)?.isRecoveryPaused ?? false;
  }

  /** A program without an account has models of the person's own, which may run on this computer: it counts as online. */
  networkState(id: string): Effect.Effect<'online' | 'offline'> {
    if (!this.#providers.find(id)?.account) return Effect.succeed('online');
    return Effect.promise(async () => ((await hasInternetRoute()) ? 'online' : 'offline'));
  }

  /** A turn found out that this computer is offline, or that it no longer is. */
  modelUnreachable(id: string): void {
    this.#providers.find(id)?.setOffline(true);
  }
  modelReachable(id: string): void {
    this.#providers.find(id)?.setOffline(false);
  }

  // Clients of agents.

  /** The client of the agent's next turn, started when needed. */
  ensureClientForAgent(agent: RuntimeAgent): Effect.Effect<AgentProviderClient, ProviderOperationFailed> {
    return Effect.gen({ self: this }, function* () {
      const provider = yield* orFail(() => this.#requireOn(agent.provider));
      yield* provider.ensure;
      const hasAccount = Boolean(this.#agents.needs(agent, provider.id)?.accountId);
      if (!hasAccount && this.#options.accounts?.isDefaultHidden(provider.id)) {
        const name = { provider: agentProviderName(provider.id) };
        return yield* Effect.fail(failed(new Error(sourceText('error.provider.noAccount', name))));
      }
      const own = yield* this.#agents.ensure(agent, provider);
      return own ?? (yield* orFail(() => this.requireReadyClient(provider.id)));
    });
  }

  /** The client that runs the agent's turns now; starts nothing. A turn that began on the shared program ends there. */
  clientForAgent(agent: RuntimeAgent): AgentProviderClient | null {
    const provider = this.#providers.find(agent.provider);
    if (!provider) return null;
    const own = this.#agents.get(agent.id);
    if (own) return own;
    return this.#agents.needs(agent, provider.id) && !this.#hooks.isAgentBusy(agent.id) ? null : provider.client;
  }

  requireReadyClientForAgent(agent: RuntimeAgent): AgentProviderClient {
    const client = this.clientForAgent(agent);
    if (client) return client;
    const { id } = this.#providers.require(agent.provider);
    if (!this.#agents.needs(agent, id)) return this.requireReadyClient(id);
    throw new Error(sourceText('error.provider.noAgentProcess', { provider: agentProviderName(id) }));
  }

  /** The client that reads the agent's saved sessions: those of an added account lie in a folder of its own. */
  historyClientForAgent(agent: RuntimeAgent): AgentProviderClient | null {
    const provider = this.#providers.find(agent.provider);
    const accountId = provider && this.#agents.needs(agent, provider.id)?.accountId;
    return accountId ? this.#agents.ofAccount(agent.id, accountId) : (provider?.client ?? null);
  }

  runsOnOwnProcess(agentId: string): boolean {
    return this.#agents.get(agentId) !== null;
  }

  /** Whether the agent's next turn runs where its turns run now. */
  agentClientCurrent(agent: RuntimeAgent): boolean {
    const provider = this.#providers.find(agent.provider);
    return !provider || this.#agents.isCurrent(agent, provider.id);
  }

  stopAgentProcess(agentId: string): Effect.Effect<void> {
    return this.#agents.stop(agentId);
  }

  /** Ends the processes that are signed in to an account which may no longer be used. */
  stopAccountProcesses(provider: ProviderId, accountId: ProviderAccountId): Effect.Effect<void> {
    return this.#agents.stopThoseOn(provider, accountId);
  }

  /** Providers at work, which a restart of the application would cut off. */
  activeProcessCount(): number {
    // An agent with a process of its own works on when the shared one is gone.
    const isAtWork = ({ id, isChanging }: SharedProvider) => isChanging || this.#hooks.isProviderBusy(id);
    return this.#providers.all.filter(isAtWork).length;
  }

  hasProviderAccount(id: ProviderId, accountId: ProviderAccountId): boolean {
    return accountId === DEFAULT_PROVIDER_ACCOUNT || (this.#options.accounts?.has(id, accountId) ?? false);
  }

  /** A client for one generation without tools, which the caller starts (`connectClient`) and stops. */
  createProfileClient(id: ProviderId, accountId: ProviderAccountId = DEFAULT_PROVIDER_ACCOUNT): AgentProviderClient {
    const { client, driver, program } = this.#requireOn(id);
    const isOwnSignIn = accountId === DEFAULT_PROVIDER_ACCOUNT;
    if (!isOwnSignIn && !this.#options.accounts?.supports(id))
      throw new Error(sourceText('error.provider.accountsUnsupported', { provider: agentProviderName(id) }));
    if (!program || !client) throw new Error(sourceText('error.provider.connectBeforeProfile'));
    const context = this.#clientContext(id, isOwnSignIn ? null : accountId);
    return (driver.createProfileClient ?? driver.createClient)(program, this.#timing.requestTimeoutMs, context);
  }

  #clientContext(id: ProviderId, accountId: ProviderAccountId | null): ProviderClientContext {
    const { accounts, clientContext, processes } = this.#options;
    const accountEnvironment = accountId === null ? undefined : accounts?.environment(id, accountId);
    return { ...clientContext, processes, ...(accountEnvironment && { accountEnvironment }) };
  }

  readonly #makeClient = (
    driver: ProviderDriver,
    program: LocatedProgram,
    { confinement, accountId = null }: ClientNeeds = {},
  ): AgentProviderClient => {
    const context = this.#clientContext(driver.id, accountId);
    const client = driver.createClient(program, this.#timing.requestTimeoutMs, context, confinement ?? undefined);
    client.on('exit', (failure) => {
      if (!this.#agents.lost(client, failure)) this.#providers.require(driver.id).lost(client, failure);
    });
    client.on('notification', ({ method, params }) => {
      // Processes of single agents can be signed in to other accounts.
      if (method === 'account/rateLimits/updated' && this.clientFor(driver.id) === client) this.usage.push(driver.id, params);
      if (method === 'other:configWarning') this.#tellConfigWarning(driver.id, params);
    });
    client.on('diagnostic', (line) => {
      if (isCodexCredentialFallbackDiagnostic(line)) logger.debug(line);
      else logger.info('An agent program wrote to its log.', { provider: driver.id, line });
    });
    this.#hooks.bindClient(client);
    return client;
  };

  #providerReady(id: ProviderId): void {
    this.#background.run(this.models.readOf(this.#providers.require(id)));
    this.#hooks.onProviderReady(id);
  }

  // Failures.

  readonly #report = (provider: ProviderId, kind: string, failure: Error, agentId?: string): void => {
    const readable = readableProviderFailure(provider, failure);
    const about = { provider, ...(agentId !== undefined && { agentId }) };
    logger.warn('A provider failed.', { ...about, kind, message: readable.message });
    this.#providers.require(provider).noteError(readable.message);
    this.#options.reportFailure({ ...about, code: `${provider}_${kind}`, failure: readable });
    this.#changed();
  };

  #tellConfigWarning(provider: ProviderId, params: unknown): void {
    const summary = isDynamicRecord(params) && isString(params.summary) ? redactText(params.summary) : '';
    const notice = ignoredSettingsNotice(summary);
    if (notice === null) return;
    logger.warn('A provider ignores settings of its configuration.', { provider, summary: shortenDiagnostic(summary) });
    if (this.#toldNotices.has(summary)) return;
    this.#toldNotices.add(summary);
    this.#options.reportFailure({ code: `${provider}_config_ignored`, provider, failure: new Error(notice) });
  }
}
