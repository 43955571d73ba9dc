/** Drives one program that speaks the Agent Client Protocol, in the words of the client contract. One session is one thread. */
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import type { Transform } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import { pathToFileURL } from 'node:url';
import { RequestError } from '@agentclientprotocol/sdk';
import { isReasoningEffort, type ProviderId, type SessionSettingValue } from '@tevu/contracts/agents';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { type DynamicRecord, isBoolean, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { writeFileAtomically } from '../../../core/atomic-files.ts';
import { createTevuLogger, redactText } from '../../../core/logger.ts';
import { ClientEmitter } from '../client-emitter.ts';
import {
  type AgentProviderClient,
  type HistoryFragment,
  type HistoryRequest,
  ProviderClientOperationError,
  type ProviderRequestOptions,
  RequestTimeoutError,
  type ToolResult,
} from '../contract.ts';
import { PendingServerRequests } from '../pending-server-requests.ts';
import { AUTH_REQUIRED } from '../provider-diagnostics.ts';
import { MissingProviderSessionError, ProviderSignInError } from '../provider-failures.ts';
import type { ProviderProcesses } from '../provider-processes.ts';
import {
  type BridgedCall,
  type BridgeRegistration,
  type ToolBridge,
  type ToolNamespace,
  toolNamespaces,
} from '../tool-bridge.ts';
import { AcpBackground } from './acp-background.ts';
import { AcpConfiguration, AcpTurnSetupRejectedError } from './acp-configuration.ts';
import { AcpConnection, NOT_RUNNING, type StartProcess } from './acp-connection.ts';
import { type AcpFlavor, type CustomEndpoint, isSessionNotFound, refusalText } from './acp-flavor.ts';
import { AcpHistoryReplay } from './acp-history.ts';
import { type AcpModel, readConfigOptions, sessionSettingsSnapshot } from './acp-models.ts';
import { approvalOfToolCall, elicitationAnswer, elicitationQuestions, permissionOutcome } from './acp-questions.ts';
import type { AcpThread, AcpTurn } from './acp-session.ts';
import { mergedToolCall } from './acp-tool-items.ts';
import { AcpTurns, DEFAULT_TURN_STALL_MS } from './acp-turns.ts';

const logger = createTevuLogger('acp');

const CLIENT_INFO = { name: 'tevu', title: 'Tevu', version: '0.1.0' };
/** Neither files nor terminals of the application: programs use the computer's own. */
const CLIENT_CAPABILITIES = {
  fs: { readTextFile: false, writeTextFile: false },
  terminal: false,
  session: { compaction: {}, configOptions: { boolean: {} } },
  elicitation: { form: {} },
};
/**
 * The wait before the one second attempt to restore a session, for failures that the flavor knows
 * a remedy for.
 */
const RESTORE_PAUSE_MS = 1000;

/** The part of the client that tests a program's sign-in, its account and its limits with methods of its own. */
export type AcpExtension = (request: (method: string, params: object) => Promise<unknown>) => Promise<unknown>;

/** Where a program keeps the MCP servers that a session was given: some have one list for all sessions in a folder, or for all. */
export type ToolScope = 'session' | 'folder' | 'process';

export interface AcpClientOptions {
  readonly provider: ProviderId;
  readonly executable: string;
  readonly argv: readonly string[];
  readonly requestTimeoutMs: number;
  readonly processes: ProviderProcesses;
  readonly environment: () => NodeJS.ProcessEnv;
  readonly flavor: AcpFlavor;
  readonly label: string;
  readonly signInMessage: string;
  readonly start?: StartProcess;
  readonly filter?: () => Transform;
  /** Secrets that the application gave to the program. */
  readonly redactValues?: () => readonly string[];
  /** A line of the program's standard error that asks for a sign-in in a terminal. */
  readonly interactiveSignInPrompt?: RegExp;
  /**
   * Asked only when the program refuses authentication or the model list with `AUTH_REQUIRED`. A
   * text becomes a `ProviderSignInError`; null lets `initialize` succeed with the client signed
   * out.
   */
  readonly savedKeyRefusedMessage?: () => string | null;
  /** Runs right after the program answered `initialize`. */
  readonly authenticate?: (
    request: (method: string, params: object) => Promise<unknown>,
    initialized: DynamicRecord,
  ) => Promise<void>;
  /**
   * Without it, a program that lists no models fails `initialize`.
   */
  readonly allowNoModels?: boolean;
  /**
   * The folder for sessions and history reads that name none.
   */
  readonly discoveryCwd: () => string;
  /**
   * Only the answer `false` refuses a model. Without this function every named model goes on to
   * the configuration.
   */
  readonly servesModel?: (model: string) => boolean;
  readonly customEndpoint?: (model: string) => CustomEndpoint | null;
  /** Why the endpoint of a model cannot be reached; null when it can, or has none. */
  readonly customEndpointUnreachable?: (model: string) => Promise<string | null>;
  readonly turnStallMs?: number;
  readonly providerName?: (model: string | null) => string;
  /** Null for a client that runs one generation without tools. */
  readonly toolBridge: ToolBridge | null;
  /**
   * Taken as `session` when absent. It decides in `#toolsFor` whether a session gets its own
   * registration at the bridge or shares one.
   */
  readonly toolScope?: ToolScope;
  /** The file in which the program looks for MCP servers: some take none with a session. */
  readonly serverList?: string;
  /**
   * When true, approval requests to the application carry `withinReach: true`.
   */
  readonly isConfined: boolean;
  /**
   * Called only once the client is signed in; before that `account/read` is answered without
   * asking the program.
   */
  readonly readAccount?: AcpExtension;
  readonly readRateLimits?: AcpExtension;
  /** Hands a message to the running turn. */
  readonly steer?: (
    request: (method: string, params: object) => Promise<unknown>,
    turn: { readonly sessionId: string; readonly prompt: readonly object[] },
  ) => Promise<unknown>;
}

const asError = (failure: unknown): Error => (failure instanceof Error ? failure : new Error(String(failure)));
const operationError = (failure: unknown) => new ProviderClientOperationError({ cause: asError(failure) });
/**
 * Turns anything that is not a record into an empty one. Fields can then be read without checks,
 * and what the program left out is simply undefined.
 */
const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const missingSession = (id: string) => new MissingProviderSessionError(`ACP session not found: ${id}`);

/**
 * One registration for several sessions. The promise itself is stored, so sessions that open at
 * the same moment wait for the same registration. `users` counts the sessions that still need it;
 * the last one closes it.
 */
interface SharedTools {
  readonly registration: Promise<BridgeRegistration>;
  users: number;
}

/**
 * Calls from the application enter through `request`, get their time limit in `#answer` and are
 * carried out in `#perform`. What the program says comes back through the handlers given to
 * `AcpConnection`: updates go to a history replay, a background load or the running turn, in that
 * order, and questions wait in `#requests` until `respond`. A session must be in `#threads` before
 * a turn can start, and `#initialize` must have succeeded before a session can open.
 */
export class AcpAgentClient extends ClientEmitter implements AgentProviderClient {
  readonly provider: ProviderId;
  /** The protocol has no request that compacts: a conversation that is too long goes on in a new session. */
  readonly contextCompaction = 'handoff';
  readonly #options: AcpClientOptions;
  readonly #connection: AcpConnection;
  readonly #configuration: AcpConfiguration;
  readonly #turns: AcpTurns;
  readonly #background: AcpBackground;
  readonly #requests = new PendingServerRequests((request) => this.emit('request', request));
  /**
   * By session id. A thread counts as held only while the map has this very object, since
   * restoring a session puts a new thread under the same id.
   */
  readonly #threads = new Map<string, AcpThread>();
  /**
   * Restores under way, so that a second resume of the same session joins the first.
   */
  readonly #opening = new Map<string, Promise<AcpThread>>();
  /**
   * While a session has an entry here, its updates go to the replay and reach neither the
   * background watch nor a turn.
   */
  readonly #replays = new Map<string, AcpHistoryReplay>();
  /** By folder, or by an empty text for programs that have one list of servers. */
  readonly #sharedTools = new Map<string, SharedTools>();
  /**
   * The answer to `initialize`. Capabilities are read from it, so before that answer each of them
   * looks absent.
   */
  #initialized: DynamicRecord = {};
  /**
   * Apart from `#isSignedIn`, because a program can answer `initialize` and still ask for a
   * sign-in.
   */
  #isInitialized = false;
  #isSignedIn = false;
  #models: readonly AcpModel[] = [];
  /**
   * Set only while `#initialize` authenticates and looks for models. Its presence decides what a
   * sign-in prompt on standard error means in `#hearDiagnostic`.
   */
  #signInWatch: ((isAsking: null) => void) | null = null;
  #isProbing: Promise<boolean> | null = null;

  constructor(options: AcpClientOptions) {
    super();
    const { flavor, label, provider } = options;
    this.#options = options;
    this.provider = provider;
    this.#connection = new AcpConnection({
      ...options,
      redact: (text) => this.#redact(text),
      ...(options.interactiveSignInPrompt && { privateDiagnostic: options.interactiveSignInPrompt }),
      diagnostic: (line, origin) => this.#hearDiagnostic(line, origin),
      exit: (reason) => this.#ended(reason),
      handlers: {
        permission: (params, signal) => this.#askPermission(recordOf(params), signal),
        elicitation: (params, signal) => this.#askForm(recordOf(params), signal),
        extension: (method, params, signal) => this.#askExtension(method, recordOf(params), signal),
        sessionUpdate: (params) => this.#sessionUpdate(recordOf(params)),
      },
    });
    this.#configuration = new AcpConfiguration({
      ...options,
      request: (method, params) => this.#connection.request(method, params),
      ...(flavor.stillStarting && { stillStarting: flavor.stillStarting }),
      canClose: () => isDynamicRecord(recordOf(this.#capabilities.sessionCapabilities).close),
    });
    // Compares the object and not just the id, so work begun for a replaced thread notices that it
    // is out of date.
    const isHeld = (thread: AcpThread) => this.#threads.get(thread.id) === thread;
    // Built before the background watch, which takes it as a port. The way back, `turnEnded`,
    // reads `#background` only when a turn ends, by which time it is set.
    this.#turns = new AcpTurns({
      ...{ flavor, label, isHeld },
      turnStallMs: options.turnStallMs ?? DEFAULT_TURN_STALL_MS,
      providerName: options.providerName ?? (() => label),
      customEndpoint: options.customEndpoint ?? (() => null),
      redact: (text) => this.#redact(text),
      tell: (notification) => this.emit('notification', notification),
      diagnostic: (line) => this.emit('diagnostic', line),
      prompt: (thread, prompt) => this.#connection.prompt({ sessionId: thread.id, prompt }, {}),
      cancel: (sessionId) => this.#connection.cancel(sessionId),
      answers: () => this.#checkWhetherItAnswers(),
      forget: (thread) => this.#release(thread),
      turnEnded: (thread) => this.#background.watch(thread),
    });
    this.#background = new AcpBackground({
      turns: this.#turns,
      turnStallMs: options.turnStallMs ?? DEFAULT_TURN_STALL_MS,
      isHeld,
      isOpening: (id) => this.#opening.has(id),
      // Both are needed: the session list tells when a session changed, and `session/load` brings
      // what is new.
      canReplay: () =>
        this.#capabilities.loadSession === true && recordOf(this.#capabilities.sessionCapabilities).list !== undefined,
      updatedAt: (thread) => this.#updatedAt(thread),
      // `restore` holds the folder and the tool servers that the session was opened with, so
      // loading it once more names the same tools.
      load: (thread) => this.#connection.request('session/load', { sessionId: thread.id, ...thread.restore }),
      diagnostic: (line) => this.emit('diagnostic', this.#redact(line)),
    });
  }

  get running(): boolean {
    return this.#connection.running;
  }

  readonly offersSessionSettings = true;

  /**
   * A thread that is still watched in the background blocks the release as well, because the
   * program may begin a turn by itself after the last one ended.
   */
  get canReleaseProcess(): boolean {
    return ![...this.#threads.values()].some(({ turn, backgroundUntil }) => turn !== null || backgroundUntil > 0);
  }

  start(): void {
    this.#connection.start();
  }

  stop(): Effect.Effect<void> {
    return Effect.promise(async () => {
      // Comes before the process is stopped: open questions are rejected and the threads let go
      // while the connection still exists. The background watches end too, as their threads are no
      // longer held.
      this.#forgetAll('The provider was stopped.');
      await this.#connection.stop();
    });
  }

  respond(id: RequestId, result: unknown): void {
    this.#requests.resolve(id, result);
  }

  request<T>(
    method: string,
    params: unknown,
    decode: (value: unknown) => T,
    options: ProviderRequestOptions = {},
  ): Effect.Effect<T, ProviderClientOperationError> {
    return Effect.tryPromise({
      // Decoding happens inside the `try`, so an answer of the wrong shape fails as a
      // `ProviderClientOperationError` like a refusal does.
      try: async () => decode(await this.#answer(method, recordOf(params), options)),
      catch: operationError,
    });
  }

  async #answer(method: string, params: DynamicRecord, options: ProviderRequestOptions): Promise<unknown> {
    const { timeoutMs = this.#options.requestTimeoutMs } = options;
    // Read before the work begins, so `explainEnd` gets the value from the start of this request
    // and not from the moment of its failure.
    const { ended } = this.#connection;
    const wait = new AbortController();
    const work = this.#perform(method, params, options, timeoutMs);
    work.catch(() => {});
    const late = delay(timeoutMs, null, { signal: wait.signal }).then(() => {
      throw new RequestTimeoutError(this.#options.label, method);
    });
    late.catch(() => {});
    try {
      // The time limit ends the waiting, not the work. A `session/new` that is answered late still
      // runs on through `#open` and leaves a held thread.
      return await Promise.race([work, late]);
    } catch (failure) {
      throw await this.#explained(method, params, failure, ended);
    } finally {
      // Stops the timer once the request is settled. The rejection that this causes in `late` is
      // swallowed above.
      wait.abort();
    }
  }

  async #perform(method: string, params: DynamicRecord, options: ProviderRequestOptions, timeoutMs: number): Promise<unknown> {
    const { readAccount, readRateLimits } = this.#options;
    const extension = (own: AcpExtension) => own((name, given) => this.#connection.request(name, given));
    switch (method) {
      case 'initialize':
        return this.#initialize(timeoutMs);
      case 'account/read':
        // Answered from the client's own state: asking a program that wants a sign-in would only
        // bring another refusal.
        if (!this.#isSignedIn) return { account: null, requiresOpenaiAuth: true };
        return readAccount ? extension(readAccount) : { account: null, requiresOpenaiAuth: false };
      case 'account/rateLimits/read':
        return readRateLimits ? extension(readRateLimits) : { rateLimits: null, rateLimitsByLimitId: null };
      // The list that `#initialize` found; the program is not asked again.
      case 'model/list':
        return { data: this.#models.map(listedModel) };
      case 'thread/start':
        return { thread: { id: (await this.#open(params)).id } };
      case 'thread/resume':
        return { thread: { id: (await this.#resume(params)).id } };
      case 'turn/start':
        return this.#startTurn(params, options);
      case 'turn/steer':
        return this.#steer(params, options);
      case 'turn/interrupt':
        return this.#interrupt(params, options);
      case 'tevu/sessionSettings/read':
        // A session that is not held is read as one without options, not as an error.
        return sessionSettingsSnapshot(this.#threads.get(String(params.threadId))?.configOptions ?? []);
      default:
        throw new Error(`${this.#options.label} does not support ${method}.`);
    }
  }

  /**
   * Returns the error for `#answer` to throw. A missing session is looked for first, then refusals
   * by the program are put into words, and everything else is left to the connection, which knows
   * how the process ended.
   */
  async #explained(method: string, params: DynamicRecord, failure: unknown, ended: AcpConnection['ended']): Promise<unknown> {
    // Silence on one request may mean that the whole program hangs. The probe runs on its own, and
    // the caller gets the timeout without waiting for it.
    if (failure instanceof RequestTimeoutError) void this.#checkWhetherItAnswers();
    const id = isString(params.threadId) ? params.threadId : null;
    const thread = id === null ? undefined : this.#threads.get(id);
    const mayMissSession = method === 'turn/start' || method === 'thread/resume';
    // Only for the two methods that name a session to go on with, and only while no turn runs
    // there. The thread is released, so a later resume does not find the dead session still held.
    if (id !== null && mayMissSession && !thread?.turn && isSessionNotFound(failure, id, this.#options.flavor)) {
      if (thread) this.#release(thread);
      return missingSession(id);
    }
    if (failure instanceof RequestError) {
      // The prefix is removed because the error below may add its own name: "RequestError: Bad
      // model" becomes "Bad model". Redaction comes first, so every later use of `detail` has it
      // behind it.
      const detail = this.#redact(refusalText(failure)).replace(/^RequestError:\s*/, '');
      if (failure instanceof AcpTurnSetupRejectedError) {
        const { code, data, modelId } = failure;
        const endpoint = this.#options.customEndpoint?.(modelId) ?? null;
        // The flavor explains a failure only for a model with an endpoint of its own. Without one,
        // or when the flavor answers with nothing, the `||` below falls back to the program's own
        // text.
        const explained =
          endpoint &&
          this.#options.flavor.turnFailure?.({
            ...{ error: failure, detail, model: modelId, endpoint },
            redact: (text) => this.#redact(text),
            log: (line) => logger.info(this.#redact(line)),
          });
        return new AcpTurnSetupRejectedError(code, explained || detail, data, modelId);
      }
      // Code and data are kept, so callers can still tell refusals apart by code; only the text is
      // replaced.
      return new RequestError(failure.code, detail, failure.data);
    }
    return this.#connection.explainEnd(failure, ended);
  }

  // Starting and signing in.

  get #capabilities(): DynamicRecord {
    return recordOf(this.#initialized.agentCapabilities);
  }

  /**
   * Succeeds in two states. With models found the client is signed in; when the program asks for a
   * sign-in it also returns normally, but `#isSignedIn` stays as it was and `#assertSignedIn`
   * refuses sessions later.
   */
  async #initialize(timeoutMs: number): Promise<object> {
    const { allowNoModels, authenticate, flavor, label, savedKeyRefusedMessage } = this.#options;
    const late = AbortSignal.timeout(timeoutMs);
    const answered = this.#connection.request('initialize', {
      ...{ protocolVersion: 1, clientCapabilities: CLIENT_CAPABILITIES },
      clientInfo: flavor.clientInfo ?? CLIENT_INFO,
    });
    const timedOut = new Promise<never>((_, reject) => {
      // Rounded for the message: a limit of 20000 ms is shown as 20 seconds.
      const seconds = Math.round(timeoutMs / 1000);
      const failure = new Error(sourceText('error.provider.acpStartTimedOut', { provider: label, seconds }));
      late.addEventListener('abort', () => reject(failure), { once: true });
    });
    timedOut.catch(() => {});
    this.#initialized = recordOf(await Promise.race([answered, timedOut]));
    // Set before authentication, so that a client which still needs a sign-in does not send
    // `initialize` again with the next session request.
    this.#isInitialized = true;
    // Settled by `#hearDiagnostic` when the program prompts for a sign-in in a terminal. Such a
    // program may never answer the model request, and without this promise the wait would last
    // until a timeout. A prompt during `authenticate` is remembered until the race below.
    const asked = Promise.withResolvers<null>();
    this.#signInWatch = asked.resolve;
    try {
      await authenticate?.((method, params) => this.#connection.request(method, params), this.#initialized);
      const models = await Promise.race([this.#configuration.discoverModels(timeoutMs), asked.promise]);
      // Null means that the program asked for a sign-in, which is no failure. An empty list is a
      // real answer and fails, unless the options allow it.
      if (models === null) return {};
      if (models.length === 0 && !allowNoModels) throw new Error(sourceText('error.provider.acpNoModels'));
      this.#models = models;
      this.#isSignedIn = true;
    } catch (failure) {
      // Only a refusal that asks for a sign-in is taken as a state of the client; any other
      // failure goes to the caller.
      if (!(failure instanceof RequestError && failure.code === AUTH_REQUIRED)) throw failure;
      const refused = savedKeyRefusedMessage?.() ?? null;
      if (refused !== null) throw new ProviderSignInError(refused);
    } finally {
      // From here on a sign-in prompt no longer belongs to the start, but means that a client at
      // work has lost its sign-in.
      this.#signInWatch = null;
    }
    return {};
  }

  #hearDiagnostic(line: string, origin: string): void {
    const { flavor, interactiveSignInPrompt, signInMessage } = this.#options;
    // The prompt is not emitted as a diagnostic. During the start it just settles the wait in
    // `#initialize`; afterwards the program is stopped and listeners get `exit` with the sign-in
    // message, as nobody can answer in its terminal.
    if (interactiveSignInPrompt?.test(line)) {
      if (this.#signInWatch) this.#signInWatch(null);
      else {
        this.#isSignedIn = false;
        void this.#connection.stop();
        this.#ended(new ProviderSignInError(signInMessage));
      }
      return;
    }
    const failed = flavor.sdkHarness?.failedSession(line) ?? null;
    const turn = failed === null ? null : this.#threads.get(failed)?.turn;
    // Keeps how much text the turn had at its first failure. If 120 characters were written by
    // then, it stays 120, even when more such lines follow.
    if (turn && turn.sdkFailureAt === null) turn.sdkFailureAt = turn.text.length;
    this.emit('diagnostic', line, origin);
  }

  #redact(text: string): string {
    // Empty values are filtered out because `replaceAll` with an empty text matches between all
    // characters: "ab" would become "[redacted]a[redacted]b[redacted]". The general redaction runs
    // after the known secrets are replaced.
    const values = this.#options.redactValues?.().filter((value) => value !== '') ?? [];
    return redactText(values.reduce((clean, value) => clean.replaceAll(value, '[redacted]'), text));
  }

  #ended(reason: Error): void {
    // Runs before `exit` is emitted, so listeners find no threads or open questions left.
    this.#forgetAll(reason.message);
    this.emit('exit', reason);
  }

  #forgetAll(message: string): void {
    this.#requests.rejectAll(message);
    for (const thread of [...this.#threads.values()]) {
      this.#release(thread);
      // The runtime ends the turns of a client that is gone.
      thread.turn = null;
    }
  }

  /** Any program answers a method that it does not know. One that does not is ended, and the runtime starts another. */
  #checkWhetherItAnswers(): Promise<boolean> {
    // Several timeouts share one probe. The field is cleared when it ends, so the next timeout
    // asks anew.
    this.#isProbing ??= (async () => {
      const { label, requestTimeoutMs } = this.#options;
      // A refusal is the expected answer and proves that the program still reads and writes. Any
      // other failure counts as no answer.
      const probe = this.#connection.request('_tevu/ping', {}).then(
        () => true,
        (failure) => failure instanceof RequestError,
      );
      const isAnswered = await Promise.race([probe, delay(requestTimeoutMs, false, { ref: false })]);
      // Checks `running` as well: a program that has already gone must not be reported as
      // unresponsive.
      if (!isAnswered && this.running) {
        void this.#connection.stop();
        this.#ended(new Error(sourceText('error.provider.unresponsive', { provider: label })));
      }
      return isAnswered;
    })().finally(() => {
      this.#isProbing = null;
    });
    return this.#isProbing;
  }

  // Sessions.

  #assertSignedIn(): void {
    if (!this.running) throw new Error(NOT_RUNNING);
    if (!this.#isSignedIn) throw new ProviderSignInError(this.#options.signInMessage);
  }

  async #open(params: DynamicRecord): Promise<AcpThread> {
    if (!this.#isInitialized) await this.#initialize(this.#options.requestTimeoutMs);
    this.#assertSignedIn();
    // The tools come before the session, because `session/new` carries their servers.
    const cwd = this.#cwdOf(params);
    const tools = await this.#toolsFor(cwd, params.dynamicTools);
    try {
      const answer = recordOf(await this.#connection.request('session/new', { cwd, mcpServers: tools.servers }));
      if (!isString(answer.sessionId)) throw new Error(`${this.#options.label} opened no session.`);
      // The bridge's callback reads this id at the time of a call, so from here on tool calls are
      // matched to this session and no longer searched for by folder.
      tools.id = answer.sessionId;
      const thread = this.#hold(answer.sessionId, params, cwd, tools, answer);
      await this.#applyModel(thread, params);
      return thread;
    } catch (failure) {
      // Once the thread is held, releasing it closes the tools too. When the failure came earlier,
      // there is no thread and they are closed directly. Without this the registration would
      // outlive the failed session.
      if (tools.id !== null && this.#threads.has(tools.id)) this.#release(this.#threads.get(tools.id) as AcpThread);
      else tools.close();
      throw failure;
    }
  }

  #hold(id: string, params: DynamicRecord, cwd: string, tools: SessionToolAccess, answer: DynamicRecord): AcpThread {
    const thread: AcpThread = {
      ...{ id, cwd, turn: null, needsResume: false, computerUse: params.computerUse === true },
      developerInstructions: isString(params.developerInstructions) ? params.developerInstructions : null,
      instructionsSent: null,
      configOptions: readConfigOptions(answer.configOptions),
      contextUsed: null,
      currentModelId: null,
      ownSettings: new Map(),
      restore: { cwd, mcpServers: tools.servers },
      release: tools.close,
      ...{ backgroundUntil: 0, backgroundUpdatedAt: null, backgroundReplay: null, backgroundSkipUntil: 0, shownIds: new Set() },
    };
    // The old thread lets go of its tools only after the new one is in place. With shared tools
    // the new session has already been counted, so `users` goes from 1 to 2 and back to 1, and the
    // registration in use is not closed.
    const before = this.#threads.get(id);
    this.#threads.set(id, thread);
    before?.release();
    return thread;
  }

  #cwdOf(params: DynamicRecord): string {
    return isString(params.cwd) && params.cwd !== '' ? params.cwd : this.#options.discoveryCwd();
  }

  /** Nobody may use the session's way to the tools once it is forgotten. */
  #release(thread: AcpThread): void {
    // A thread that was replaced must not remove its successor from the map.
    if (this.#threads.get(thread.id) === thread) this.#threads.delete(thread.id);
    // Ends whatever waits for this turn, such as open questions in `#whileAsked` and the wait in
    // `endThreads`.
    thread.turn?.over.abort();
    thread.release();
  }

  async #resume(params: DynamicRecord): Promise<AcpThread> {
    const id = isString(params.threadId) ? params.threadId : null;
    // A resume without a session id is a start.
    if (id === null) return this.#open(params);
    if (!this.#isInitialized) await this.#initialize(this.#options.requestTimeoutMs);
    this.#assertSignedIn();
    const held = this.#threads.get(id);
    // After a history read the program has the session without its tools, so a held thread with
    // `needsResume` is restored once more, but not in the middle of a turn.
    const isRecovering = held?.needsResume === true && held.turn === null;
    if (held && !isRecovering) {
      // The held thread is used again when a turn runs or `computerUse` is unchanged. During a
      // turn only the instructions are taken over; the model is set between turns. If
      // `computerUse` differs, the thread is released and the session restored below.
      if (held.turn !== null || held.computerUse === (params.computerUse === true)) {
        if (isString(params.developerInstructions)) held.developerInstructions = params.developerInstructions;
        if (held.turn === null) await this.#applyModel(held, params);
        return held;
      }
      this.#release(held);
    }
    const known = this.#opening.get(id);
    // A joined restore keeps the parameters of the first caller; those of this call are not
    // applied.
    if (known) return known;
    const opening = this.#restore(id, params).finally(() => {
      // Removes only its own entry, so a later restore under the same id stays known.
      if (this.#opening.get(id) === opening) this.#opening.delete(id);
    });
    this.#opening.set(id, opening);
    return opening;
  }

  async #restore(id: string, params: DynamicRecord): Promise<AcpThread> {
    const cwd = this.#cwdOf(params);
    const tools = await this.#toolsFor(cwd, params.dynamicTools);
    const { resume } = recordOf(this.#capabilities.sessionCapabilities);
    // `session/resume` is preferred where the program offers it as a record of its capabilities;
    // otherwise the session is loaded.
    const method = isDynamicRecord(resume) ? 'session/resume' : 'session/load';
    const request = () => this.#connection.request(method, { sessionId: id, cwd, mcpServers: tools.servers });
    // What the program tells of the past is known already.
    const ignored = new AcpHistoryReplay(async () => false);
    // A history read of the same session must finish first: both use the one entry for this id in
    // `#replays`.
    await this.#replays.get(id)?.done;
    // Registered before the request goes out, because updates about the past can arrive ahead of
    // the answer and would otherwise be taken for news.
    this.#replays.set(id, ignored);
    try {
      const answer = recordOf(await this.#restored(id, cwd, method, request));
      const thread = this.#hold(id, params, cwd, tools, answer);
      await this.#applyModel(thread, params);
      return thread;
    } catch (failure) {
      if (!this.#threads.has(id)) tools.close();
      throw failure;
    } finally {
      this.#replays.delete(id);
      ignored.end();
    }
  }

  /**
   * Restores with at most one second attempt, and only for failures that the flavor recognises.
   */
  async #restored(id: string, cwd: string, method: string, request: () => Promise<unknown>): Promise<unknown> {
    const { flavor } = this.#options;
    // Returns only when the flavor names a remedy. In the other cases it throws: a missing session
    // as such, anything else unchanged.
    const remedyFor = (failure: unknown) => {
      if (isSessionNotFound(failure, id, flavor)) throw missingSession(id);
      const remedy = flavor.restoreFailure?.(failure, method) ?? null;
      if (remedy === null) throw failure;
      return remedy;
    };
    try {
      return await request();
    } catch (failure) {
      const remedy = remedyFor(failure);
      // Here the failure does not tell whether the session exists, so the session list decides. An
      // id that is not listed counts as missing; a listed one is tried again after the pause.
      if (remedy === 'list-sessions' && !(await this.#isListed(id, cwd))) {
        throw new MissingProviderSessionError(`OpenCode session not found: ${id} (OpenCode service failure)`);
      }
      await delay(RESTORE_PAUSE_MS);
      return request().catch((again: unknown) => {
        // The same unclear failure twice, for a session that the list contains, points at the
        // service and gets its own message. `remedyFor` may also throw here, for instance when the
        // second answer says that the session is missing.
        if (remedy === 'list-sessions' && remedyFor(again) === 'list-sessions') {
          throw new Error(sourceText('error.provider.opencodeServiceFailure'), { cause: again });
        }
        throw again;
      });
    }
  }

  async #sessions(cwd: string): Promise<DynamicRecord[]> {
    const sessions: DynamicRecord[] = [];
    let cursor: unknown;
    do {
      const page = recordOf(await this.#connection.request('session/list', isString(cursor) ? { cwd, cursor } : { cwd }));
      if (Array.isArray(page.sessions)) sessions.push(...page.sessions.filter(isDynamicRecord));
      // A program that repeats its cursor would keep this loop going forever. If the first page
      // names "b" and page "b" names "b" again, it ends after two requests, with the entries of
      // both pages.
      if (page.nextCursor === cursor) break;
      cursor = page.nextCursor;
    } while (isString(cursor));
    return sessions;
  }
  async #isListed(id: string, cwd: string): Promise<boolean> {
    return (await this.#sessions(cwd)).some(({ sessionId }) => sessionId === id);
  }
  async #updatedAt({ id, cwd }: AcpThread): Promise<string | null> {
    const session = (await this.#sessions(cwd)).find(({ sessionId }) => sessionId === id);
    // Null when the session is not listed or has no text for the time; the background watch takes
    // that as unchanged.
    return isString(session?.updatedAt) ? session.updatedAt : null;
  }

  async #applyModel(thread: AcpThread, params: DynamicRecord): Promise<void> {
    // An empty text means that no model was chosen, and is passed on as null.
    const model = isString(params.model) && params.model !== '' ? params.model : null;
    if (model !== null && this.#options.servesModel?.(model) === false) {
      throw new Error(sourceText('error.provider.customAgentMissing'));
    }
    const effort = isReasoningEffort(params.effort) ? params.effort : null;
    // Settings come from outside as an open record, so values that are neither text nor boolean
    // are dropped without an error.
    const settings = Object.fromEntries(
      Object.entries(recordOf(params.sessionSettings)).filter(
        (entry): entry is [string, SessionSettingValue] => isString(entry[1]) || isBoolean(entry[1]),
      ),
    );
    await this.#configuration.applyConfig(thread, { model, effort, settings }, this.#models);
  }

  // Tools.

  async #toolsFor(cwd: string, dynamicTools: unknown): Promise<SessionToolAccess> {
    const { toolBridge, toolScope = 'session' } = this.#options;
    const namespaces = toolNamespaces(dynamicTools);
    // Returned as it is, with no servers and nothing to close, when the client has no bridge or
    // the session brings no tools.
    const access: SessionToolAccess = { id: null, servers: [], close: () => {} };
    if (!toolBridge || namespaces.length === 0) return access;
    if (toolScope === 'session') {
      // The callback reads `access.id` when a call comes in. It must stay this same object, which
      // is why the results are assigned into it and no copy is returned.
      const { servers, close } = await toolBridge.register(namespaces, (call) => this.#callTool(access.id, cwd, call));
      return Object.assign(access, { servers, close });
    }
    // The scope `process` uses one key for all folders. Sessions that share a key use the
    // registration made for the first of them.
    const key = toolScope === 'folder' ? cwd : '';
    const shared = this.#sharedTools.get(key) ?? {
      registration: this.#registerShared(toolBridge, namespaces, key || null),
      users: 0,
    };
    this.#sharedTools.set(key, shared);
    // Counted before the registration is awaited, so that another session which closes meanwhile
    // does not end it for this one.
    shared.users += 1;
    // Makes closing count once for each session. A second call would otherwise lower `users` again
    // and take the tools from a session that still uses them.
    let isOpen = true;
    const close = () => {
      if (!isOpen) return;
      isOpen = false;
      shared.users -= 1;
      if (shared.users > 0) return;
      // The entry goes at once, before the registration is closed, so a session that opens now
      // registers anew.
      this.#sharedTools.delete(key);
      void shared.registration.then((registration) => registration.close()).catch(() => {});
    };
    try {
      return Object.assign(access, { servers: (await shared.registration).servers, close });
    } catch (failure) {
      // Gives up this session's share. When the last share is gone the failed registration is
      // forgotten, and the next session can try again.
      close();
      throw failure;
    }
  }

  async #registerShared(
    toolBridge: ToolBridge,
    namespaces: readonly ToolNamespace[],
    cwd: string | null,
  ): Promise<BridgeRegistration> {
    const registration = await toolBridge.register(namespaces, (call) => this.#callTool(null, cwd, call));
    const { serverList } = this.#options;
    // Without a file the servers travel with the session request, as they do for tools of a single
    // session.
    if (serverList === undefined) return registration;
    const entries = registration.servers.map(({ name, url, headers }) => [
      name,
      { type: 'streamableHttp', url, headers: Object.fromEntries(headers.map((header) => [header.name, header.value])) },
    ]);
    const list = JSON.stringify({ mcpServers: Object.fromEntries(entries) });
    // `#toolsFor` waits for this, so the file is written before the session is requested and the
    // program can find its servers there.
    await Effect.runPromise(writeFileAtomically(serverList, list, { createDirectory: true }));
    // The program reads the servers from the file, so none are named in the session request.
    return { ...registration, servers: [] };
  }

  /** A call without a session comes from the one turn that runs in the folder, or in the program. */
  async #callTool(sessionId: string | null, cwd: string | null, call: BridgedCall): Promise<ToolResult> {
    // With a session id the thread is looked up directly. Without one, the first thread that has a
    // turn and matches the folder is taken; a null folder matches all.
    const thread =
      sessionId === null
        ? [...this.#threads.values()].find((one) => (cwd === null || one.cwd === cwd) && one.turn !== null)
        : this.#threads.get(sessionId);
    const turn = thread?.turn;
    if (!thread || !turn)
      return { success: false, contentItems: [{ type: 'inputText', text: 'No turn of this agent is running.' }] };
    const { namespace, tool, callId, arguments: given, signal } = call;
    const params = { threadId: thread.id, turnId: turn.id, callId, namespace, tool, arguments: given };
    return (await this.#whileAsked(turn, 'item/tool/call', params, signal)) as ToolResult;
  }

  // Turns.

  async #startTurn(params: DynamicRecord, { assertDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threads.get(String(params.threadId));
    if (!thread) throw missingSession(String(params.threadId));
    if (thread.turn) throw new Error('The session is at work.');
    // While a background load runs, updates of this session go into its buffer and reach no turn,
    // so the new turn has to wait for its end.
    await thread.backgroundReplay;
    await this.#applyModel(thread, params);
    const model = thread.currentModelId;
    // Checked before anything is sent, so an endpoint that cannot be reached fails the request
    // without beginning a turn.
    const unreachable = model === null ? null : await this.#options.customEndpointUnreachable?.(model);
    if (unreachable) throw new Error(unreachable);
    const instructions = thread.developerInstructions;
    // Instructions go along only when they differ from what this session was last sent. The first
    // turn carries them, a second one with the same text does not, and a changed text is sent
    // again. A restored thread starts with null and is told once more.
    const isTold = instructions === null || instructions === thread.instructionsSent;
    const prompt = [...(isTold ? [] : [instructionsBlock(instructions)]), ...(await promptBlocks(params.input))];
    const turnId = isString(params.clientTurnId) ? params.clientTurnId : randomUUID();
    // Two moments are kept apart: `sent` settles when the prompt has gone out, `answered` when the
    // program has finished with it. The caller waits for the first alone.
    const sent = Promise.withResolvers<AcpTurn>();
    const answered = this.#connection.prompt(
      { sessionId: thread.id, prompt },
      {
        ...(assertDispatch && { assertAllowed: assertDispatch }),
        // The turn begins only when the prompt is really sent. If `assertDispatch` refuses or the
        // connection fails before, no turn is left behind and the instructions still count as
        // unsent.
        onSent: () => {
          const turn = this.#turns.begin(thread, turnId, { unprompted: false, answerOptional: params.answerOptional === true });
          thread.instructionsSent = instructions;
          this.#turns.announce(thread, turn);
          sent.resolve(turn);
        },
      },
    );
    // Covers a failure before sending, on which `onSent` would never run and the wait below would
    // not end. After `sent` has settled this has no effect, and `run` deals with the failure.
    answered.catch(sent.reject);
    const turn = await sent.promise;
    // Both go on after this method has answered with a turn in progress.
    void this.#turns.run(thread, turn, answered);
    void this.#turns.watch(thread, turn);
    return { turn: { id: turn.id, status: 'inProgress' } };
  }

  async #steer(params: DynamicRecord, { assertDispatch }: ProviderRequestOptions): Promise<object> {
    const { steer } = this.#options;
    const thread = this.#threads.get(String(params.threadId));
    if (!steer) throw new Error(`${this.#options.label} takes no messages while it works.`);
    if (!thread?.turn || thread.turn.id !== params.expectedTurnId || thread.turn.completing)
      throw new Error('The turn has ended.');
    const prompt = await promptBlocks(params.input);
    // Called after the pictures are read, since a message may have lost its permission to go out
    // during that wait.
    assertDispatch?.();
    await steer((method, given) => this.#connection.request(method, given), { sessionId: thread.id, prompt });
    // The turn can end while the program takes the message; then the id that the caller expected
    // is returned.
    return { turnId: thread.turn?.id ?? params.expectedTurnId };
  }

  async #interrupt(params: DynamicRecord, { assertDispatch, interruptDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threads.get(String(params.threadId));
    const turn = thread?.turn;
    // A turn that has ended or been followed by another is no error: there is nothing left to
    // interrupt.
    if (!thread || !turn || turn.id !== params.turnId) return {};
    // A check meant for the interruption itself goes before the general one.
    const assertAllowed = interruptDispatch?.assertAllowed ?? assertDispatch;
    await this.#connection.cancel(thread.id, {
      ...(assertAllowed && { assertAllowed }),
      onSent: () => {
        // Marked only once the cancellation has gone out. If the check refuses it, the turn goes
        // on as an ordinary one, and its permission questions are still asked.
        turn.stopped = true;
        interruptDispatch?.onSent?.();
      },
    });
    return {};
  }

  endThreads(threadIds: readonly string[]): Effect.Effect<void, ProviderClientOperationError> {
    const end = async (id: string): Promise<void> => {
      const thread = this.#threads.get(id);
      if (!thread) return;
      const { turn } = thread;
      if (turn) {
        // Marked before cancelling, so that a permission question that arrives meanwhile is
        // answered as cancelled and not shown.
        turn.stopped = true;
        await this.#connection.cancel(id).catch(() => {});
        await new Promise<void>((resolve) => {
          // An aborted signal does not fire again, so a turn that ended during the cancellation
          // has to be noticed here. Otherwise the wait would last the full 1500 ms.
          if (turn.over.signal.aborted) return resolve();
          turn.over.signal.addEventListener('abort', () => resolve(), { once: true });
          setTimeout(resolve, END_WAIT_MS).unref();
        });
      }
      this.#release(thread);
      if (isDynamicRecord(recordOf(this.#capabilities.sessionCapabilities).close)) {
        // The thread is let go already, so closing is a courtesy to the program: failures are
        // ignored and the wait is limited to 1500 ms.
        await Promise.race([this.#connection.request('session/close', { sessionId: id }).catch(() => {}), delay(END_WAIT_MS)]);
      }
    };
    return Effect.tryPromise({
      try: async () => {
        // The sessions are ended side by side, so their waits do not add up.
        await Promise.all(threadIds.map(end));
      },
      catch: operationError,
    });
  }

  #sessionUpdate({ sessionId, update }: DynamicRecord): void {
    if (!isString(sessionId) || !isDynamicRecord(update)) return;
    const replay = this.#replays.get(sessionId);
    const thread = this.#threads.get(sessionId);
    // The replay hears an update even when the session has no thread, as in a history read. The
    // next line then keeps what was replayed or loaded again away from the running turn.
    replay?.hear(update);
    if (replay || !thread || this.#background.hear(thread, update)) return;
    const { turn } = thread;
    // Any update counts as a sign of life, also one that `sessionNews` takes for the session as a
    // whole and that never reaches `apply`.
    if (turn) turn.lastActivityAt = Date.now();
    if (!this.#turns.sessionNews(thread, update) && turn) this.#turns.apply(thread, turn, update);
  }

  // What the program asks.

  async #whileAsked(turn: AcpTurn, method: string, params: object, signal: AbortSignal): Promise<unknown> {
    // A counter and not a flag, because a turn can have several questions open: with two asked and
    // one answered it goes 0, 1, 2, 1, and the turn still waits.
    turn.waitingOnUser += 1;
    try {
      // Ends when the program withdraws its question or the turn is over, whichever comes first.
      return await this.#requests.call(method, params, AbortSignal.any([signal, turn.over.signal]));
    } finally {
      turn.waitingOnUser -= 1;
      // The time a person took to answer must not count as silence of the program.
      turn.lastActivityAt = Date.now();
    }
  }

  async #askPermission({ sessionId, toolCall, options }: DynamicRecord, signal: AbortSignal): Promise<object> {
    const thread = this.#threads.get(String(sessionId));
    const turn = thread?.turn;
    // Nobody is asked for a turn that is gone or already stopped.
    if (!thread || !turn || turn.stopped) return { outcome: { outcome: 'cancelled' } };
    const asked = recordOf(toolCall);
    const known = turn.toolItems.get(String(asked.toolCallId))?.call;
    // The question may describe the call only in part, so it is merged with what earlier updates
    // told about the same `toolCallId`.
    const call = mergedToolCall(recordOf(known), asked);
    // A call that the flavor recognises as the application's own tool is accepted here without a
    // question.
    if (this.#options.flavor.callsOwnTool?.(call)) return permissionOutcome(options, 'accept');
    const { method, params } = approvalOfToolCall(call, thread.cwd);
    const place = { threadId: thread.id, turnId: turn.id };
    const reach = this.#options.isConfined ? { withinReach: true } : {};
    try {
      const reply = recordOf(await this.#whileAsked(turn, method, { ...params, ...place, ...reach }, signal));
      // Anything other than a plain `accept` declines, including an empty or malformed reply.
      const decision = reply.decision === 'accept' ? 'accept' : 'decline';
      if (decision === 'decline') turn.refused = true;
      return permissionOutcome(options, decision);
    } catch {
      // A question that was withdrawn or rejected is cancelled, not declined, so `refused` stays
      // unset.
      return { outcome: { outcome: 'cancelled' } };
    }
  }

  async #askForm(params: DynamicRecord, signal: AbortSignal): Promise<object> {
    const reply = await this.#askPerson('session/elicitation', params, elicitationQuestions(params), signal);
    // Null from `#askPerson` means that there was no turn or no reply, and is told to the program
    // as a decline.
    return reply === null ? { action: 'decline' } : elicitationAnswer(params, reply);
  }

  async #askExtension(method: string, params: DynamicRecord, signal: AbortSignal): Promise<unknown> {
    const { questions } = params;
    // Of the methods outside the protocol only those that carry a list of questions are
    // understood. The program is told that any other does not exist.
    if (!Array.isArray(questions)) throw RequestError.methodNotFound(method);
    const reply = await this.#askPerson(method, params, questions.filter(isDynamicRecord), signal);
    return reply ?? { answers: {} };
  }

  /**
   * The common way for forms and extension questions to reach a person. It answers null instead of
   * failing, and each caller turns that into its own kind of refusal.
   */
  async #askPerson(
    sourceMethod: string,
    params: DynamicRecord,
    questions: readonly DynamicRecord[],
    signal: AbortSignal,
  ): Promise<unknown> {
    const thread = this.#threads.get(String(params.sessionId));
    const turn = thread?.turn;
    if (!thread || !turn) return null;
    const asked = { threadId: thread.id, turnId: turn.id, questions, sourceMethod };
    return this.#whileAsked(turn, 'item/tool/requestUserInput', asked, signal).catch(() => null);
  }

  // History.

  readHistory(
    { threadId, cwd }: HistoryRequest,
    consume: (fragment: HistoryFragment) => Effect.Effect<boolean, unknown>,
  ): Effect.Effect<void, ProviderClientOperationError> {
    return Effect.tryPromise({
      try: async () => {
        // Reads nothing, without an error, when the program cannot load sessions, a turn is
        // running, or another replay has the session. Loading during a turn would mix the past
        // with its updates.
        if (this.#capabilities.loadSession !== true || this.#threads.get(threadId)?.turn || this.#replays.has(threadId)) return;
        const replay = new AcpHistoryReplay((fragment) => Effect.runPromise(consume(fragment)));
        // In place before the request, so that the history goes to this replay and not to the
        // chat.
        this.#replays.set(threadId, replay);
        try {
          const params = { sessionId: threadId, cwd: cwd ?? this.#options.discoveryCwd(), mcpServers: [] };
          await this.#connection.request('session/load', params).catch((failure: unknown) => {
            throw isSessionNotFound(failure, threadId, this.#options.flavor) ? missingSession(threadId) : failure;
          });
          // The answer to the request alone is not the end: the replay is finished before its
          // entry is removed.
          await replay.finish();
        } finally {
          this.#replays.delete(threadId);
          replay.end();
          const held = this.#threads.get(threadId);
          // The program has loaded it without its tools.
          if (held) held.needsResume = true;
        }
      },
      catch: operationError,
    });
  }
}

/**
 * Filled in steps: the tools are registered before the session exists, and the id is added when
 * the program answers.
 */
interface SessionToolAccess {
  /** The session's id, once the program has given it one. */
  id: string | null;
  servers: readonly object[];
  close: () => void;
}

const END_WAIT_MS = 1500;

/**
 * The names of the fields that the contract's `model/list` uses. Each effort is wrapped in a
 * record of its own.
 */
const listedModel = (model: AcpModel): object => ({
  model: model.id,
  displayName: model.name,
  description: model.description,
  defaultReasoningEffort: model.defaultReasoningEffort,
  supportedReasoningEfforts: model.supportedReasoningEfforts.map((reasoningEffort) => ({ reasoningEffort })),
  reasoningEffortConfigurable: model.reasoningEffortConfigurable,
});

const instructionsBlock = (instructions: string): object => ({
  type: 'text',
  text: `<instructions>\n${instructions}\n</instructions>\n\nThe instructions above hold for the whole conversation. What the user writes follows.`,
});

const MIME_TYPES: Readonly<Record<string, string>> = {
  ...{ png: 'image/png', jpg: 'image/jpeg', jpeg: 'image/jpeg', webp: 'image/webp', gif: 'image/gif' },
};
/** A picture that can no longer be read is named by its path. */
const promptBlocks = async (input: unknown): Promise<object[]> => {
  // Input that is not a list gives no blocks, and entries that are not records are skipped.
  const items = Array.isArray(input) ? input.filter(isDynamicRecord) : [];
  return Promise.all(
    items.map(async ({ type, text, path }) => {
      // Everything except a picture with a path is sent as text; an entry without any becomes an
      // empty text.
      if (type !== 'localImage' || !isString(path)) return { type: 'text', text: String(text ?? '') };
      // The type comes from the ending alone, not from the content: "Photo.JPG" gives "jpg" and so
      // `image/jpeg`. Unknown endings are sent as `image/png`.
      const mimeType = MIME_TYPES[path.split('.').at(-1)?.toLowerCase() ?? ''] ?? 'image/png';
      const data = await readFile(path, 'base64').catch(() => null);
      const uri = pathToFileURL(path).href;
      return data === null ? { type: 'resource_link', name: path, uri } : { type: 'image', mimeType, data, uri };
    }),
  );
};
