/** What a person does to providers: turns them on and off, checks, connects and restarts them, and stops their recovery. */
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import type { ModelRecoveryResult } from '@tevu/contracts/provider-administration';
import type { AgentStatus } from '@tevu/contracts/provider-status';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import type { LocatedProgram } from '../clients/program-detection.ts';
import type { AgentProcesses } from './agent-processes.ts';
import type { BackgroundWork } from './background.ts';
import { type AddedAccounts, ProviderOperationFailed, type ProviderRuntimeHooks, type ProviderSignIns } from './hooks.ts';
import type { ProviderTable } from './provider-table.ts';
import type { ProviderUseSettingsStore } from './provider-use-settings.ts';
import type { SharedProvider } from './shared-provider.ts';

/** Programs that start at once. More would slow each other down. */
export const STARTS_AT_ONCE = 2;

interface Surroundings {
  readonly providers: ProviderTable;
  readonly agents: AgentProcesses;
  readonly hooks: ProviderRuntimeHooks;
  readonly background: BackgroundWork;
  readonly useSettings: Pick<ProviderUseSettingsStore, 'set'>;
  readonly accounts: AddedAccounts | null;
  readonly signIns: ProviderSignIns | null;
  /**
   * A function, so that each command reads the status after its work and not before.
   */
  readonly status: () => AgentStatus;
  readonly changed: () => void;
}

type StatusOperation = Effect.Effect<AgentStatus, ProviderOperationFailed>;

const failed = (cause: unknown): ProviderOperationFailed => new ProviderOperationFailed({ cause });
const refuse = (text: string) => Effect.fail(failed(new Error(text)));

export class ProviderAdministration {
  readonly #around: Surroundings;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /** Goes on to its end when the person leaves the page, and answers the status afterwards. */
  #command(id: ProviderId, run: (provider: SharedProvider) => Effect.Effect<unknown, ProviderOperationFailed>): StatusOperation {
    // The lookup runs inside the effect, so an id that the table refuses becomes a
    // ProviderOperationFailed and not a throw. The status is read only when the run succeeded; a
    // failure goes to the caller in its place.
    const { providers, background, status } = this.#around;
    const provider = Effect.try({ try: () => providers.require(id), catch: failed });
    return background.complete(Effect.flatMap(provider, run)).pipe(Effect.map(status));
  }

  setProviderOn(id: ProviderId, isOn: boolean): StatusOperation {
    return this.#command(id, (provider) => {
      if (id === 'acp') return refuse('Invalid built-in provider.');
      // isOff differs from isOn exactly when the provider is already as asked: for isOn true and
      // isOff false there is nothing to do, and neither a save nor a start follows.
      if (provider.isOff !== isOn) return Effect.void;
      return isOn ? this.#turnOn(provider) : this.#turnOff(provider);
    });
  }

  /**
   * Saves the choice. On a failed save it first runs undo, which puts the provider's switch back,
   * and then passes the failure on.
   */
  #save(provider: SharedProvider, isOn: boolean, undo: () => void) {
    return this.#around.useSettings.set(provider.id, isOn).pipe(
      Effect.mapError(({ cause }) => failed(cause)),
      Effect.tapError(() => Effect.sync(undo)),
    );
  }

  #turnOn(provider: SharedProvider): Effect.Effect<void, ProviderOperationFailed> {
    // Switched on before the save, and off again if that fails. The start waits for the save, so a
    // choice that was not stored starts no program. Showing the provider's own sign-in comes
    // before the start.
    provider.setOn();
    const save = this.#save(provider, true, () => provider.setOff());
    return Effect.andThen(save, () => {
      this.#around.accounts?.showDefault(provider.id);
      return provider.start;
    });
  }

  #turnOff(provider: SharedProvider): Effect.Effect<void, ProviderOperationFailed> {
    const { hooks } = this.#around;
    // These checks and setOff below run in one synchronous stretch, so no other work can slip in
    // between them.
    if (hooks.isProviderAssigned(provider.id) || hooks.isProviderBusy(provider.id))
      return refuse(sourceText('error.provider.inUse', { provider: agentProviderName(provider.id) }));
    if (provider.isChanging) return refuse(sourceText('error.provider.useBusy'));
    // From now on, so that nothing begins on it while the setting is saved.
    provider.setOff();
    // The program is shut down only after the save succeeded. A failed save turns the provider on
    // again and leaves its program alone.
    return Effect.andThen(
      this.#save(provider, false, () => provider.setOn()),
      provider.shutDown,
    );
  }

  /**
   * Reads the accounts of the programs that run, and starts the others. One that the application asks for by itself leaves a
   * provider alone that failed too often.
   */
  refreshProviders({ automatic = false }: { readonly automatic?: boolean } = {}): StatusOperation {
    const { providers, background, status } = this.#around;
    return background.complete(this.#refresh(providers.all, automatic)).pipe(Effect.map(status));
  }

  refreshProvider(id: ProviderId): StatusOperation {
    return this.#command(id, (provider) => this.#refresh([provider], false));
  }

  /**
   * Settles open sign-ins, marks the providers as being checked, rechecks them together and then
   * starts those that have no client. Providers that are off are left out from the beginning.
   */
  #refresh(chosen: readonly SharedProvider[], isAutomatic: boolean): Effect.Effect<void> {
    const { signIns, changed } = this.#around;
    return Effect.gen(function* () {
      const providers = chosen.filter(({ isOff }) => !isOff);
      if (signIns) yield* Effect.forEach(providers, ({ id }) => signIns.settle(id), { concurrency: 'unbounded', discard: true });
      for (const provider of providers) provider.beginCheck();
      // Announced before the slow part, so that the check shows while it is still under way.
      changed();
      yield* Effect.forEach(providers, ({ recheck }) => recheck, { concurrency: 'unbounded', discard: true });
      // Worked out after the recheck, so it goes by the clients that exist then. Providers whose
      // recovery is paused are not started, even when a person asked for the refresh.
      const missing = providers.filter(({ client, isRecoveryPaused }) => !client && !isRecoveryPaused);
      // Only a refresh that a person asked for lifts the limit on starts; an automatic one calls
      // ensure with that limit still in place.
      if (!isAutomatic) for (const provider of missing) provider.allowStarts();
      yield* Effect.forEach(missing, ({ ensure }) => ensure, { concurrency: STARTS_AT_ONCE, discard: true });
    });
  }

  reconnectProvider(id: ProviderId): StatusOperation {
    return this.#command(id, ({ reconnect }) => reconnect);
  }

  restartProvider(id: ProviderId): StatusOperation {
    // Answers as soon as the request is made, without waiting for the restart itself.
    return this.#command(id, (provider) => Effect.sync(() => provider.restartWhenIdle()));
  }

  cancelProviderRestart(id: ProviderId): StatusOperation {
    return this.#command(id, (provider) => Effect.sync(() => provider.cancelRestart()));
  }

  /** Changes a key of the provider and puts it to use. */
  changeProviderCredential(id: ProviderId, change: Effect.Effect<void, ProviderOperationFailed>): StatusOperation {
    // The change runs only when nothing is busy or changing, and the reconnect only after the
    // change succeeded. A provider that is off gets the change without a reconnect.
    return this.#command(id, (provider) =>
      this.#around.hooks.isProviderBusy(id) || provider.isChanging
        ? refuse(sourceText('error.provider.cliBusyRetry', { provider: agentProviderName(id) }))
        : Effect.andThen(change, provider.isOff ? Effect.void : provider.reconnect),
    );
  }

  /** Puts a newly installed program to use, in place of the one that runs. */
  activateInstalledCli(id: ProviderId, program: LocatedProgram, isFirstInstall: boolean): StatusOperation {
    return this.#command(id, (provider) => {
      provider.allowStarts();
      // A provider with a client has it replaced, and a failure there is wrapped for the person.
      // Without one, the outcome of the start is read from the provider's row.
      if (provider.client) return Effect.mapError(provider.replace(program), failed);
      return Effect.flatMap(provider.start, () => {
        const { state, message } = provider.row;
        // A first install whose start is still being retried counts as done: with isFirstInstall
        // and isRecovering both true the command succeeds whatever the state. After an update, the
        // same state is refused with the row's message.
        const isTriedAgain = isFirstInstall && provider.isRecovering;
        return state === 'available' || state === 'sign-in-required' || isTriedAgain
          ? Effect.void
          : refuse(message ?? sourceText('error.provider.cliActivateFailed'));
      });
    });
  }

  /** Runs an operation while no program of a provider runs or starts, such as the removal of its files. */
  withoutPrograms(id: ProviderId, operation: Effect.Effect<void, ProviderOperationFailed>): StatusOperation {
    const { agents, hooks } = this.#around;
    // The agents' own processes are stopped inside withoutProgram and before the operation, which
    // does not run if that stopping fails.
    return this.#command(id, (provider) =>
      hooks.isProviderBusy(id)
        ? refuse(sourceText('error.provider.registryRemoveBusy'))
        : provider.withoutProgram(Effect.andThen(agents.stopAllOf(id), operation)),
    );
  }

  /**
   * Runs at once and not as an effect, so a throw from the lookup reaches the caller directly.
   * Listeners are told even when the answer is "busy", and paused is read after the attempt.
   */
  controlModelRecovery(id: ProviderId, action: 'stop' | 'resume'): ModelRecoveryResult {
    const provider = this.#around.providers.require(id);
    const isApplied = action === 'stop' ? provider.pauseRecovery() : provider.resumeRecovery();
    this.#around.changed();
    return {
      serverId: 'local',
      provider: id,
      action,
      outcome: isApplied ? 'applied' : 'busy',
      paused: provider.isRecoveryPaused,
    };
  }
}
