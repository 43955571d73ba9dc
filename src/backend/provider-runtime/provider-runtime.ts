/**
 * The one owner of all agent programs. Every turn gets its client here. Most agents share their provider's program
 * (`SharedProvider`), some have one of their own (`AgentProcesses`); nobody else starts, replaces or stops either.
 */
import { agentProviderName } from '@tevu/contracts/agent-providers';
import { type AgentModelOption, DEFAULT_PROVIDER_ACCOUNT, type ProviderAccountId, type ProviderId } from '@tevu/contracts/agents';
import type { AccountUsage, AgentStatus } from '@tevu/contracts/provider-status';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger, redactText } from '../logger.ts';
import { isCodexCredentialFallbackDiagnostic } from '../provider-clients/codex-diagnostics.ts';
import type { AgentProviderClient } from '../provider-clients/contract.ts';
import type { Confinement, ProviderClientContext, ProviderDriver, UsageResetOutcome } from '../provider-clients/drivers/driver.ts';
import { BUILT_IN_PROVIDER_DRIVERS } from '../provider-clients/drivers/table.ts';
import type { LocatedProgram } from '../provider-clients/program-detection.ts';
import { shortenDiagnostic } from '../provider-clients/provider-diagnostics.ts';
import type { ProviderProcesses } from '../provider-clients/provider-processes.ts';
import { AgentProcesses } from './agent-processes.ts';
import { BackgroundWork } from './background.ts';
import { ignoredSettingsNotice, readableProviderFailure } from './failure-reports.ts';
import {
  type AddedAccounts,
  type ProviderFailureReport,
  ProviderOperationFailed,
  type ProviderRuntimeEvent,
  type ProviderRuntimeHooks,
  type ProviderSignIns,
  type RuntimeAgent,
} from './hooks.ts';
import { ProviderModels } from './provider-models.ts';
import { ProviderUsage } from './provider-usage.ts';
import type { ProviderUseSettingsStore } from './provider-use-settings.ts';
import { runtimeStatus } from './runtime-status.ts';
import { PROVIDER_TIMING, type ProviderTiming } from './runtime-timing.ts';
import { SharedProvider } from './shared-provider.ts';
import { SignInWatch } from './sign-in-watch.ts';

export { connectClient } from './client-start.ts';
export { ProviderOperationFailed } from './hooks.ts';

const logger = createTevuLogger('provider-runtime');

/**
 * Only the optional members have a fallback, set in the constructor: without `drivers` the
 * built-in table is used, without `accounts` null is handed on, and without `signIns` no provider
 * counts as signing in.
 */
export interface ProviderRuntimeOptions {
  readonly locate: (provider: ProviderId) => Effect.Effect<LocatedProgram, Error>;
  readonly useSettings: Pick<ProviderUseSettingsStore, 'off' | 'set'>;
  readonly preferredProvider: () => ProviderId;
  readonly processes: ProviderProcesses;
  readonly hooks: ProviderRuntimeHooks;
  readonly emit: (event: ProviderRuntimeEvent) => void;
  readonly reportFailure: (report: ProviderFailureReport) => void;
  readonly clientContext?: Omit<ProviderClientContext, 'processes' | 'accountEnvironment'>;
  readonly accounts?: AddedAccounts;
  readonly signIns?: ProviderSignIns;
  readonly drivers?: readonly ProviderDriver[];
  readonly timing?: Partial<ProviderTiming>;
}

type StatusOperation = Effect.Effect<AgentStatus, ProviderOperationFailed>;
interface ClientNeeds {
  readonly confinement?: Confinement | null;
  readonly accountId?: ProviderAccountId | null;
}

/**
 * Wraps whatever was thrown as the cause, so that the operations have a single error type.
 */
const failed = (cause: unknown): ProviderOperationFailed => new ProviderOperationFailed({ cause });
/**
 * For refusals that this class words itself: the text becomes an ordinary error first, so it is
 * wrapped like a failure that came from elsewhere.
 */
const refusal = (text: string): ProviderOperationFailed => failed(new Error(text));
/**
 * A throw inside `read` lands in the error channel of the effect as `ProviderOperationFailed`.
 * With `Effect.sync` it would be a defect, which callers that handle typed errors would not catch.
 */
const orRefuse = <Value>(read: () => Value): Effect.Effect<Value, ProviderOperationFailed> => Effect.try({ try: read, catch: failed });

export class ProviderRuntime {
  readonly #options: ProviderRuntimeOptions;
  readonly #timing: ProviderTiming;
  readonly #background = new BackgroundWork();
  readonly #providers: readonly SharedProvider[];
  readonly #agents: AgentProcesses;
  readonly #models: ProviderModels;
  readonly #usage: ProviderUsage;
  readonly #signInWatch: SignInWatch;
  readonly #toldNotices = new Set<string>();
  #life: 'idle' | 'running' | 'stopped' = 'idle';
  #idleCheck: NodeJS.Timeout | undefined;
  #isChangeTold = true;
  #isRemovingCustomAgents = false;

  constructor(options: ProviderRuntimeOptions) {
    const { accounts = null, drivers = BUILT_IN_PROVIDER_DRIVERS, hooks, locate, signIns } = options;
    this.#options = options;
    // Given timings replace the defaults one by one. Passing only `signInFilePollMs: 500` changes
    // that value and leaves the other timings as they are in `PROVIDER_TIMING`.
    this.#timing = { ...PROVIDER_TIMING, ...options.timing };
    // Both kinds of owners get the same background work, client factory and report function, so
    // they share one set of timings too.
    const shared = { timing: this.#timing, background: this.#background, makeClient: this.#makeClient, report: this.#report };
    // The later spread wins: where `#hooks` has a member of the same name, it stands in front of
    // the one from the options.
    const ownHooks = { ...hooks, ...this.#hooks };
    // Set before the shared providers are made, because their `signedOut` callback reads this
    // field.
    this.#agents = new AgentProcesses({ ...shared, hooks: ownHooks, accounts });
    const around = {
      ...shared,
      hooks: ownHooks,
      locate,
      isSigningIn: (provider: ProviderId) => signIns?.isRunning(provider) ?? false,
      // A sign-out heard by the shared program also concerns agents with a program of their own on
      // that provider, which the shared program cannot reach.
      signedOut: (provider: ProviderId) => this.#agents.stopThoseOn(provider, null),
      changed: this.#changed,
    };
    // One shared provider for each driver, in the order of the drivers. Models, usage and the
    // sign-in watch below receive this same array, so it must be filled before they are built.
    this.#providers = drivers.map((driver) => new SharedProvider(driver, around));
    this.#models = new ProviderModels(this.#providers, this.#timing.modelListTimeoutMs);
    this.#usage = new ProviderUsage(this.#providers, this.#timing.usageReadTimeoutMs, (usage) =>
      options.emit({ type: 'usage-changed', usage }),
    );
    this.#signInWatch = new SignInWatch(this.#providers, this.#timing.signInFilePollMs, ({ start }) => {
      // The watch hands over an effect and does not wait for it: `#background` runs it.
      this.#background.run(start);
    });
  }
}
