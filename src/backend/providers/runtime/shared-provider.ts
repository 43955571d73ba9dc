/** The one program of a provider on which most of its agents run: started when needed, restarted when it ends, let go when idle. */
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import type { AgentProviderStatus } from '@tevu/contracts/provider-status';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Result, Semaphore } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentProviderClient } from '../clients/contract.ts';
import type { ProviderAccount, ProviderDriver } from '../clients/drivers/driver.ts';
import type { LocatedProgram, ProgramProvider } from '../clients/program-detection.ts';
import { isProviderTimeout, isSignInError } from '../clients/provider-diagnostics.ts';
import { AgentProcessExitError } from '../clients/provider-failures.ts';
import { type BackgroundWork, SharedRun } from './background.ts';
import { readAccount, signedInClient } from './client-start.ts';
import { ProviderOperationFailed, type ProviderRuntimeHooks } from './hooks.ts';
import { ModelLink } from './model-link.ts';
import { PlannedRestart } from './planned-restart.ts';
import { RestartSchedule } from './restart-schedule.ts';
import type { ProviderTiming } from './runtime-timing.ts';
import { type StartFailure, startFailure } from './start-failure.ts';

const logger = createTevuLogger('provider-runtime');

/** What the runtime gives to each of its providers. */
export interface ProviderSurroundings {
  readonly hooks: ProviderRuntimeHooks;
  readonly timing: ProviderTiming;
  readonly background: BackgroundWork;
  readonly locate: (program: ProgramProvider) => Effect.Effect<LocatedProgram, Error>;
  /** A client whose events are heard, and which is not started. */
  readonly makeClient: (driver: ProviderDriver, program: LocatedProgram) => AgentProviderClient;
  /** What is left of an earlier program holds the sessions that the next one must load. */
  readonly predecessorsEnded: (provider: ProviderId) => Effect.Effect<void>;
  readonly isSigningIn: (provider: ProviderId) => boolean;
  readonly report: (provider: ProviderId, kind: string, failure: Error) => void;
  /** The provider's own sign-in is gone, so processes of single agents that use it must end too. */
  readonly signedOut: (provider: ProviderId) => Effect.Effect<void>;
  readonly changed: () => void;
}

interface RunningProgram {
  readonly client: AgentProviderClient;
  readonly program: LocatedProgram;
  readonly startedAt: number;
  account: ProviderAccount;
}

/** Of the programs that a person added: each has a file of its own. */
const NO_PROGRAM: LocatedProgram = { executable: '', version: '', source: 'system' };

const asError = (failure: unknown): Error => (failure instanceof Error ? failure : new Error(String(failure)));

export class SharedProvider {
  readonly driver: ProviderDriver;
  readonly link: ModelLink;
  readonly #around: ProviderSurroundings;
  /** Whatever replaces or checks the program does so alone. */
  readonly #commands = Semaphore.makeUnsafe(1);
  readonly #starts: SharedRun<void, never>;
  readonly #restarts: RestartSchedule;
  readonly #plannedRestart: PlannedRestart;
  #running: RunningProgram | null = null;
  #program: LocatedProgram | null = null;
  #problem: StartFailure | null = null;
  #checkError: string | null = null;
  #lastError: { readonly message: string; readonly at: number } | null = null;
  #commandsAtWork = 0;
  #isOff = false;
  #isReleased = false;
  #isReplacing = false;
  #isChecking = false;
  #isOffline = false;
  /** It once took longer to start than expected. */
  #isSlow = false;
  #lastUsedAt = 0;

  constructor(driver: ProviderDriver, around: ProviderSurroundings) {
    this.driver = driver;
    this.#around = around;
    this.#starts = new SharedRun(around.background);
    this.link = new ModelLink(driver.id, around.changed);
    this.#restarts = new RestartSchedule({
      provider: driver.id,
      link: this.link,
      timing: around.timing,
      restart: () => around.background.run(this.start),
    });
    this.#plannedRestart = new PlannedRestart({
      pollMs: around.timing.restartPollMs,
      isBusy: () => around.hooks.isProviderBusy(driver.id) || this.isChanging,
      restart: (finish) => {
        const restart = this.#running ? this.replace() : this.start;
        around.background.run(Effect.match(restart, { onSuccess: () => finish(true), onFailure: () => finish(false) }));
      },
      changed: around.changed,
    });
  }

  get id(): ProviderId {
    return this.driver.id;
  }
  get #name(): { readonly provider: string } {
    return { provider: agentProviderName(this.id) };
  }
  get client(): AgentProviderClient | null {
    return this.#isOff ? null : (this.#running?.client ?? null);
  }
  get program(): LocatedProgram | null {
    return this.#program;
  }
  get account(): ProviderAccount {
    return this.#running?.account ?? null;
  }
  get isOff(): boolean {
    return this.#isOff;
  }
  /** A program that was let go counts too: the next turn starts it. */
  get isConnected(): boolean {
    return !this.#isOff && (this.#running !== null || this.#isReleased);
  }
  get canAnswer(): boolean {
    return this.isConnected && this.#running?.client.isEmpty !== true;
  }
  get isReplacing(): boolean {
    return this.#isReplacing;
  }
  get isRecoveryPaused(): boolean {
    return this.#restarts.isPaused;
  }
  get isStarting(): boolean {
    return this.#starts.isRunning;
  }
  /** A start runs or is due, so there is news without anybody's doing. */
  get isRecovering(): boolean {
    return this.isStarting || this.#isReplacing || this.#restarts.isDue;
  }
  get hasFailed(): boolean {
    return this.#restarts.hasFailed;
  }
  get isChanging(): boolean {
    return this.#commandsAtWork > 0 || this.isStarting || this.#around.isSigningIn(this.id);
  }
  /** How long a start may take, also one of an agent's own process. */
  get startTimeoutMs(): number {
    const { startTimeoutMs, longStartTimeoutMs } = this.#around.timing;
    return this.#isSlow ? longStartTimeoutMs : startTimeoutMs;
  }
  /** Why there is no client. */
  get message(): string | null {
    if (this.#isOff) return null;
    if (this.isRecovering) return this.#problem?.messageMeanwhile ?? null;
    return this.#problem && this.#restarts.isExhausted
      ? sourceText('error.provider.startsStopped', this.#name)
      : (this.#problem?.message ?? null);
  }

  get row(): AgentProviderStatus {
    const account = this.#running?.account;
    const ownState = this.isConnected ? 'available' : this.isRecovering ? 'checking' : (this.#problem?.state ?? 'not-started');
    return {
      id: this.id,
      state: this.#isOff ? 'not-started' : this.#isChecking ? 'checking' : ownState,
      version: this.#program?.version ?? null,
      message: this.message,
      ...(account && { email: account.email ?? null }),
      ...(this.isRecovering && { connectionState: 'connecting' }),
      ...(this.#checkError !== null && { checkError: this.#checkError }),
      ...(this.#program && { cliSource: this.#program.source }),
      ...(this.#isOff && { off: true }),
      ...(this.#plannedRestart.isWanted && { restartPending: true }),
      ...(this.#lastError && { lastError: this.#lastError.message, lastErrorAt: this.#lastError.at }),
      ...(this.link.state.phase !== 'ok' && { modelLink: this.link.state }),
    };
  }

  noteUse(): void {
    this.#lastUsedAt = Date.now();
  }

  noteError(message: string): void {
    this.#lastError = { message, at: Date.now() };
  }

  // Starting.

  /** Starts the program when it sleeps or never ran. After failures it waits for its own next try, or for a person. */
  readonly ensure: Effect.Effect<void> = Effect.suspend(() => {
    this.noteUse();
    const { isPaused, isDue, isExhausted } = this.#restarts;
    const mayStart = !this.#isOff && !isPaused && !isDue && !isExhausted;
    return this.#running || !mayStart ? Effect.void : this.start;
  });

  /** Whatever went wrong before. Everybody who asks meanwhile waits for the same start; how it went is seen in the client. */
  readonly start: Effect.Effect<void> = Effect.suspend(() => this.#starts.join(this.#command(this.#startIfNone)));

  readonly #startIfNone = Effect.suspend(() => {
    if (this.#running || this.#isOff) return Effect.void;
    this.#restarts.cancel();
    this.#around.changed();
    return Effect.match(this.#newProgram(this.startTimeoutMs), {
      onSuccess: (started) => this.#use(started),
      onFailure: (failure) => this.#startFailed(failure),
    });
  });

  #newProgram(startTimeoutMs: number, located?: LocatedProgram): Effect.Effect<RunningProgram, Error> {
    const { locate, makeClient, predecessorsEnded } = this.#around;
    return Effect.gen({ self: this }, function* () {
      const program = located ?? (this.driver.program === null ? NO_PROGRAM : yield* locate(this.driver.program));
      this.#program = program;
      yield* predecessorsEnded(this.id);
      const client = yield* Effect.try({ try: () => makeClient(this.driver, program), catch: asError });
      const account = yield* signedInClient(client, this.driver, startTimeoutMs);
      if (!client.running)
        return yield* Effect.fail(new AgentProcessExitError(`${agentProviderName(this.id)} ended at its start.`));
      return { client, program, account, startedAt: Date.now() };
    });
  }

  #use(started: RunningProgram): void {
    this.#restarts.cancel();
    this.#running = started;
    this.#program = started.program;
    this.#problem = null;
    this.#checkError = null;
    this.#isReleased = false;
    this.noteUse();
    if (!this.#isOffline) this.link.recovered();
    this.#around.changed();
    this.#around.hooks.onProviderReady(this.id);
  }

  #startFailed(failure: Error): void {
    this.#isReleased = false;
    this.#problem = startFailure(this.id, failure);
    if (isProviderTimeout(failure)) {
      this.#isSlow = true;
      this.noteError(this.#problem.message);
    }
    if (this.#problem.isPassing) this.#restarts.failed(failure);
    else if (this.link.state.phase !== 'ok') this.link.stopped(failure);
    this.#around.changed();
    this.#tellIfUnavailable();
  }

  #tellIfUnavailable(): void {
    if (!this.isConnected && !this.#restarts.isDue) this.#around.hooks.onProviderUnavailable(this.id);
  }

  // Ending.

  /** The program ended by itself. False when it was not the shared one. */
  lost(client: AgentProviderClient, failure: Error): boolean {
    const { hooks, timing, report, changed } = this.#around;
    if (this.#running?.client !== client) return false;
    if (Date.now() - this.#running.startedAt >= timing.soundRunMs) this.#restarts.forgetFailures();
    this.#running = null;
    this.#problem = startFailure(this.id, failure);
    this.#restarts.failed(failure);
    report(this.id, 'exited', failure);
    hooks.onProviderLost(client);
    changed();
    this.#tellIfUnavailable();
    return true;
  }

  /** Lets a program go that nobody used for a while. */
  releaseIfIdle(now: number): void {
    const { hooks, timing, background, changed } = this.#around;
    if (!this.#running) return;
    const { client } = this.#running;
    if (client.canReleaseProcess === false || hooks.isProviderBusy(this.id) || this.isChanging) {
      this.#lastUsedAt = now;
      return;
    }
    const limit = hooks.isProviderAssigned(this.id) ? timing.idleReleaseMs : timing.unassignedReleaseMs;
    if (now - this.#lastUsedAt < limit) return;
    this.#running = null;
    this.#isReleased = true;
    this.#restarts.forgetFailures();
    logger.info('An idle provider was stopped.', { provider: this.id });
    hooks.onClientStopped(client);
    background.run(client.stop());
    changed();
  }

  /** Forgets the program, and hands it over to be stopped. */
  dispose(): AgentProviderClient | null {
    const client = this.#running?.client ?? null;
    this.#running = null;
    this.#isReleased = false;
    this.#restarts.forgetFailures();
    this.#plannedRestart.cancel();
    this.link.forget();
    return client;
  }

  // Commands of a person and checks, one at a time.

  #command<Value, Failure>(work: Effect.Effect<Value, Failure>): Effect.Effect<Value, Failure> {
    return Effect.suspend(() => {
      this.#commandsAtWork += 1;
      const done = Effect.sync(() => {
        this.#commandsAtWork -= 1;
      });
      return Effect.ensuring(this.#commands.withPermit(work), done);
    });
  }

  /** Marks the row before a refresh, so that all rows change together. */
  beginCheck(): void {
    this.#isChecking = this.#running !== null;
  }

  /** Reads the account of the running program again. A failure to do so costs nobody the connection. */
  readonly recheck: Effect.Effect<void> = this.#command(
    Effect.suspend(() => {
      const running = this.#running;
      if (!running) return Effect.void;
      const { accountCheckTimeoutMs } = this.#around.timing;
      return Effect.flatMap(Effect.result(readAccount(running.client, this.driver, accountCheckTimeoutMs)), (outcome) => {
        // The program ended meanwhile, which was told already.
        if (this.#running !== running) return Effect.void;
        if (Result.isFailure(outcome) && isSignInError(outcome.failure)) return this.#signOut(running, outcome.failure.cause);
        if (Result.isSuccess(outcome)) running.account = outcome.success;
        this.#checkError = Result.isFailure(outcome) ? sourceText('error.provider.accountUnverified', this.#name) : null;
        return Effect.void;
      });
    }),
  ).pipe(
    Effect.ensuring(
      Effect.sync(() => {
        this.#isChecking = false;
        this.#around.changed();
      }),
    ),
  );

  #signOut({ client }: RunningProgram, failure: Error): Effect.Effect<void> {
    this.#running = null;
    this.#problem = startFailure(this.id, failure);
    this.#around.hooks.onProviderLost(client);
    this.#tellIfUnavailable();
    return Effect.andThen(client.stop(), this.#around.signedOut(this.id));
  }

  /** A person wants another try, whatever failed before. */
  allowStarts(): void {
    this.#restarts.forgetFailures();
  }

  /**
   * Starts a program in place of the running one, which goes on until the other is ready. Refused while anything runs on it, also
   * when that began meanwhile.
   */
  replace(located?: LocatedProgram): Effect.Effect<void, Error> {
    const { hooks, timing, changed } = this.#around;
    const failIfBusy = Effect.suspend(() =>
      this.#running && hooks.isProviderBusy(this.id)
        ? Effect.fail(new Error(sourceText('error.provider.cliBusyReconnect', this.#name)))
        : Effect.void,
    );
    const swap = Effect.gen({ self: this }, function* () {
      yield* failIfBusy;
      this.#isReplacing = true;
      changed();
      const next = yield* this.#newProgram(timing.longStartTimeoutMs, located);
      yield* Effect.onError(failIfBusy, () => next.client.stop());
      const previous = this.client;
      if (previous) hooks.onClientStopped(previous);
      // Its sessions are free once it is gone.
      this.#running = null;
      yield* previous?.stop() ?? Effect.void;
      this.#use(next);
    });
    return this.#command(Effect.ensuring(swap, this.#resume));
  }

  readonly #resume = Effect.sync(() => {
    if (!this.#isReplacing) return;
    this.#isReplacing = false;
    this.#around.changed();
    this.#around.hooks.onProviderResumed(this.id);
  });

  /** Looks for the program anew and connects it in place of the running one. That somebody must sign in is an answer. */
  readonly reconnect: Effect.Effect<void, ProviderOperationFailed> = Effect.suspend(() => {
    this.allowStarts();
    const fail = (cause: unknown) => Effect.fail(new ProviderOperationFailed({ cause }));
    if (!this.#running) {
      const outcome = () =>
        this.isConnected || this.#problem?.state === 'sign-in-required' ? Effect.void : fail(new Error(this.#problem?.message));
      return Effect.flatMap(this.start, outcome);
    }
    return Effect.catch(this.replace(), (failure) => {
      const running = this.#running;
      return running && isSignInError(failure) ? this.#signOut(running, failure) : fail(failure);
    });
  });

  /** Restarts the program as soon as nothing runs on it; one that does not run is started at once. */
  restartWhenIdle(): void {
    this.#restarts.resume();
    this.#plannedRestart.request();
  }
  cancelRestart(): void {
    this.#plannedRestart.cancel();
  }

  /** Runs an operation for which the program must not run, such as the removal of its files. */
  withoutProgram<Value, Failure>(operation: Effect.Effect<Value, Failure>): Effect.Effect<Value, Failure> {
    const { hooks, changed } = this.#around;
    const stopFirst = Effect.suspend(() => {
      this.#isReplacing = true;
      const client = this.dispose();
      changed();
      if (client) hooks.onClientStopped(client);
      return Effect.andThen(client?.stop() ?? Effect.void, operation);
    });
    return this.#command(Effect.ensuring(stopFirst, this.#resume));
  }

  /** Off from this moment on: nothing starts it, and nobody gets its client. */
  setOff(): void {
    this.#isOff = true;
    this.#around.changed();
  }
  setOn(): void {
    this.#isOff = false;
    this.#around.changed();
  }

  /** Ends the program of a provider that was turned off, and forgets what was known of it. */
  readonly shutDown: Effect.Effect<void> = Effect.suspend(() => {
    const client = this.dispose();
    this.#program = null;
    this.#problem = null;
    this.#checkError = null;
    this.#lastError = null;
    if (client) this.#around.hooks.onClientStopped(client);
    this.#around.changed();
    return client?.stop() ?? Effect.void;
  });

  // Automatic recovery, which a person can pause.

  /** False while something is under way that cannot be paused. */
  pauseRecovery(): boolean {
    if (this.isChanging || this.#plannedRestart.isWanted) return false;
    if (this.#restarts.isPaused) return true;
    const wasDue = this.#restarts.isDue;
    this.#restarts.pause();
    if (this.link.state.phase !== 'ok') this.link.stopped(new Error('Automatic recovery paused'));
    if (wasDue) this.#tellIfUnavailable();
    return true;
  }

  resumeRecovery(): boolean {
    if (this.isStarting) return false;
    if (!this.#restarts.isPaused) return true;
    this.#restarts.resume();
    if (this.#isOffline) this.link.unreachable();
    else if (this.isConnected) this.link.recovered();
    else {
      this.link.restarting(new Error('Model recovery requested'), 1, this.#around.timing.retryDelaysMs.length, 0);
      this.#around.background.run(this.start);
    }
    return true;
  }

  /** Whether this computer is offline, as a turn found out. */
  setOffline(isOffline: boolean): void {
    this.#isOffline = isOffline;
    if (isOffline) this.link.unreachable();
    else this.link.recovered();
  }
}
