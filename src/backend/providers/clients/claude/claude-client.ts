/**
 * Drives Claude Code through its SDK, in the words of the client contract. Each open thread is a session with a program of its own,
 * which runs from turn to turn.
 */
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { extname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { SDKMessage, SDKUserMessage, SpawnedProcess, SpawnOptions } from '@anthropic-ai/claude-agent-sdk';
import type { ProviderId } from '@tevu/contracts/agents';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger, redactText } from '../../../core/logger.ts';
import { followLines, spawnChild } from '../../../core/processes/child-process.ts';
import { runProgram } from '../../../core/processes/run-program.ts';
import { ClientEmitter } from '../client-emitter.ts';
import {
  type AgentProviderClient,
  type HistoryFragment,
  type HistoryRequest,
  ProviderClientOperationError,
  type ProviderRequestOptions,
  type ProviderTurnStatus,
  RequestTimeoutError,
  type ToolResult,
} from '../contract.ts';
import { cliSpawnTarget } from '../launch-target.ts';
import { PendingServerRequests } from '../pending-server-requests.ts';
import { MissingProviderSessionError } from '../provider-failures.ts';
import type { ProviderProcesses } from '../provider-processes.ts';
import { type BridgedCall, toolNamespaces } from '../tool-bridge.ts';
import { TurnItems } from '../turn-items.ts';
import { claudeBackgroundWork } from './claude-background.ts';
import { ClaudeHistory } from './claude-history.ts';
import {
  claudeComputerUseBrowserHook,
  claudeMediaLibraryHook,
  claudeReadHook,
  claudeShellHook,
  claudeWorkspaceHook,
} from './claude-hooks.ts';
import { AsyncMessageQueue } from './claude-input-queue.ts';
import { claudeToolItem, claudeToolPaths, messageText, messageToolCalls, messageToolResults } from './claude-messages.ts';
import { ClaudeModels } from './claude-models.ts';
import { claudePermissions } from './claude-permissions.ts';
import { foldClaudePlanCall, foldClaudePlanResult, startClaudePlanTurn } from './claude-plans.ts';
import { claudeWorkspaceSandbox } from './claude-sandbox.ts';
import {
  type ClaudeThread,
  type ClaudeThreadConfig,
  type ClaudeTurn,
  configOfTurn,
  newThreadState,
  readThreadConfig,
} from './claude-session.ts';
import {
  endClaudeSubagentTurn,
  foldClaudeSubagentCall,
  foldClaudeSubagentMessage,
  foldClaudeSubagentResult,
  foldClaudeTaskMessage,
  type SubagentUpdate,
  stopClaudeSubagents,
} from './claude-subagents.ts';
import { findTranscript } from './claude-transcript.ts';
import { claudePushedWindows, claudeRateLimits, GENERAL_WEEK, weeklyLimitKey } from './claude-usage.ts';

const logger = createTevuLogger('claude');

const STATUS_BYTES = 65_536;
const STOP_WAIT_MS = 1500;
/** A session that nobody uses gives its memory back. Its next turn opens it again. */
const IDLE_MS = 600_000;
const IDLE_CHECK_MS = 60_000;
const MISSING_SESSION = /no conversation found/i;

export interface ClaudeClientOptions {
  readonly executable: string;
  readonly requestTimeoutMs: number;
  readonly processes: ProviderProcesses;
  /** Read at each start of a program, and laid over the application's own environment. */
  readonly environment: () => NodeJS.ProcessEnv;
  /** What agents without full access may not read. */
  readonly closedPlaces: () => readonly string[];
  /** The words that go with a turn when what the agent knows of its memories and teammates has changed. */
  readonly turnContext: ClaudeTurnContext;
  /** Where it may keep what speeds up the reading of old sessions. */
  readonly historyFolder: () => string;
  readonly isProfile: boolean;
}
export interface ClaudeTurnContext {
  readonly memories: (delivered: unknown, current: unknown) => string | null;
  readonly teammates: (delivered: unknown, current: unknown) => string | null;
  /** Whether a text of a stored turn is one of them. */
  readonly isBlock: (text: string) => boolean;
}
/** What a session has been told, and what it is to know now. */
interface ToldContext {
  readonly current: { memories?: unknown; teammates?: unknown };
  readonly delivered: { memories?: unknown; teammates?: unknown };
}

const asError = (failure: unknown): Error => (failure instanceof Error ? failure : new Error(String(failure)));
const operationError = (failure: unknown) => new ProviderClientOperationError({ cause: asError(failure) });
const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const now = () => new Date().toISOString();
const PICTURES: Readonly<Record<string, string>> = {
  '.png': 'png',
  '.jpg': 'jpeg',
  '.jpeg': 'jpeg',
  '.webp': 'webp',
  '.gif': 'gif',
};

export class ClaudeAgentClient extends ClientEmitter implements AgentProviderClient {
  readonly provider: ProviderId = 'claude';
  /** The program compacts a session that gets too long by itself. */
  readonly contextCompaction = 'none';
  readonly #options: ClaudeClientOptions;
  readonly #threads = new Map<string, ClaudeThread>();
  readonly #starts = new Map<string, Promise<ClaudeThread>>();
  /** With what each session was open last: one that was closed for its memory opens again with its next turn. */
  readonly #lastStarts = new Map<string, Pick<ClaudeThread, 'config' | 'tools'>>();
  readonly #told = new Map<string, ToldContext>();
  readonly #models = new ClaudeModels();
  readonly #requests = new PendingServerRequests((request) => this.emit('request', request));
  #isRunning = false;
  #weeklyLimitKey = GENERAL_WEEK;
  #idleCheck: NodeJS.Timeout | undefined;

  readonly #history: ClaudeHistory;

  constructor(options: ClaudeClientOptions) {
    super();
    this.#options = options;
    const { environment, historyFolder: folder, turnContext } = options;
    this.#history = new ClaudeHistory({ environment, folder, isContext: turnContext.isBlock });
  }

  get running(): boolean {
    return this.#isRunning;
  }
  get canReleaseProcess(): boolean {
    return ![...this.#threads.values()].some(({ backgroundOf, turn }) => turn !== null || backgroundOf.size > 0);
  }

  start(): void {
    this.#isRunning = true;
    this.#idleCheck ??= setInterval(() => this.#closeIdle(), IDLE_CHECK_MS).unref();
  }

  stop(): Effect.Effect<void> {
    return Effect.promise(async () => {
      this.#isRunning = false;
      clearInterval(this.#idleCheck);
      this.#idleCheck = undefined;
      this.#requests.rejectAll('Claude was stopped.');
      await Promise.all([...this.#threads.values()].map((thread) => this.#close(thread)));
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
    const { timeoutMs = this.#options.requestTimeoutMs } = options;
    const answer = async () => {
      const wait = new AbortController();
      const late = delay(timeoutMs, null, { signal: wait.signal }).then(() => {
        throw new RequestTimeoutError('Claude', method);
      });
      late.catch(() => {});
      const work = this.#perform(method, recordOf(params), options, timeoutMs);
      work.catch(() => {});
      try {
        return decode(await Promise.race([work, late]));
      } finally {
        wait.abort();
      }
    };
    return Effect.tryPromise({ try: answer, catch: operationError });
  }

  async #perform(method: string, params: DynamicRecord, options: ProviderRequestOptions, timeoutMs: number): Promise<unknown> {
    switch (method) {
      case 'initialize':
        return {};
      case 'account/read':
        return this.#readAccount(timeoutMs);
      case 'account/rateLimits/read':
        return this.#readLimits(params);
      case 'model/list':
        return { data: this.#models.list };
      case 'thread/start': {
        const id = randomUUID();
        this.#hearContext(id, params, true);
        await this.#open(id, readThreadConfig(params, this.#options.isProfile), params.dynamicTools, false);
        return { thread: { id } };
      }
      case 'thread/resume':
        return this.#resume(params);
      case 'turn/start':
        return this.#startTurn(params, options);
      case 'turn/steer':
        return this.#steer(params, options);
      case 'turn/interrupt':
        return this.#interrupt(params, options);
      default:
        throw new Error(`Claude does not support ${method}.`);
    }
  }

  // The account.

  /** The program ends with a failure when nobody is signed in, and says so nevertheless. */
  async #readAccount(timeoutMs: number): Promise<object> {
    const { environment, executable } = this.#options;
    const run = runProgram({
      label: 'Claude',
      target: cliSpawnTarget(executable, ['auth', 'status', '--json']),
      timeoutMs,
      maximumBytes: STATUS_BYTES,
      env: { ...process.env, ...environment() },
      acceptsFailure: true,
    });
    const output = await Effect.runPromise(run);
    let status: unknown;
    try {
      status = JSON.parse(output);
    } catch {
      logger.warn('Claude exited signed in with an unreadable sign-in status.', { length: output.length });
      status = { loggedIn: true };
    }
    const { authMethod, email, loggedIn, subscriptionType } = recordOf(status);
    if (loggedIn !== true) return { account: null, requiresOpenaiAuth: true };
    const account = {
      type: isString(authMethod) ? authMethod : 'claude',
      ...(isString(email) && { email }),
      ...(isString(subscriptionType) && { planType: subscriptionType }),
    };
    return { account, requiresOpenaiAuth: false };
  }

  /** Any open session can tell. None is started for it. */
  async #readLimits({ model }: DynamicRecord): Promise<object> {
    const open = [...this.#threads.values()].find(({ isClosed }) => !isClosed);
    const name = isString(model) ? model : null;
    const answer = await open?.query.usage_EXPERIMENTAL_MAY_CHANGE_DO_NOT_RELY_ON_THIS_API_YET?.({ skipBehaviors: true });
    const { rate_limits: limits } = recordOf(answer);
    if (isDynamicRecord(limits)) this.#weeklyLimitKey = weeklyLimitKey(limits, name);
    return claudeRateLimits(answer, name);
  }

  // Sessions.

  async #resume(params: DynamicRecord): Promise<unknown> {
    const id = isString(params.threadId) ? params.threadId : null;
    if (id === null) return this.#perform('thread/start', params, {}, this.#options.requestTimeoutMs);
    this.#hearContext(id, params, false);
    const config = readThreadConfig(params, this.#options.isProfile);
    if (!this.#threads.has(id) && !(await this.#hasTranscript(id, config.cwd))) {
      throw new MissingProviderSessionError(`Claude session not found: ${id}`);
    }
    await this.#ensure(id, config, params.dynamicTools);
    return { thread: { id } };
  }

  async #hasTranscript(sessionId: string, cwd: string): Promise<boolean> {
    return (await findTranscript({ sessionId, cwd, environment: this.#options.environment() })) !== null;
  }

  /** The session with these settings. One that has others starts anew, and goes on where it was. */
  async #ensure(id: string, config: ClaudeThreadConfig, tools: unknown): Promise<ClaudeThread> {
    await this.#starts.get(id)?.catch(() => {});
    const open = this.#threads.get(id);
    if (open && JSON.stringify(open.config) === JSON.stringify(config)) return open;
    if (open?.turn) throw new Error(sourceText('error.provider.claudeTurnActive'));
    if (open) {
      logger.info('Restarting a Claude query.', { reason: 'configuration-change' });
      await this.#close(open);
    }
    // Before its first turn, the program has not stored a session yet.
    return this.#open(id, config, tools, await this.#hasTranscript(id, config.cwd));
  }

  #open(id: string, config: ClaudeThreadConfig, tools: unknown, isResumed: boolean): Promise<ClaudeThread> {
    const start = this.#start(id, config, tools, isResumed).finally(() => {
      if (this.#starts.get(id) === start) this.#starts.delete(id);
    });
    this.#starts.set(id, start);
    return start;
  }

  async #start(id: string, config: ClaudeThreadConfig, tools: unknown, isResumed: boolean): Promise<ClaudeThread> {
    if (!this.#isRunning) throw new Error('Claude is not running.');
    // Both are large, and most starts of the application need neither.
    const [{ query }, { claudeQueryOptions, createTevuServers }] = await Promise.all([
      import('@anthropic-ai/claude-agent-sdk'),
      import('./claude-options.ts'),
    ]);
    const { closedPlaces, environment, executable } = this.#options;
    const { cwd, directories, hasFullAccess, hasReview, isWorkspaceOnly } = config;
    const closed = hasFullAccess ? [] : closedPlaces();
    const transcripts = join(homedir(), '.claude', 'projects');
    const hooks = config.isProfile
      ? []
      : [
          claudeComputerUseBrowserHook(),
          ...(process.platform === 'darwin' ? [claudeMediaLibraryHook(cwd, directories)] : []),
          ...(isWorkspaceOnly ? [claudeWorkspaceHook(cwd, directories)] : []),
          ...(hasFullAccess || hasReview ? [] : [claudeShellHook()]),
          claudeReadHook(
            cwd,
            [...directories, transcripts],
            { closed, open: [] },
            'This place is closed to agents without full access.',
          ),
        ];
    const input = new AsyncMessageQueue();
    const options = claudeQueryOptions({
      ...{ sessionId: id, isResumed, hooks, abort: new AbortController() },
      config: { ...config, effort: this.#models.effortFor(config.model, config.effort) },
      launch: {
        executable,
        environment: { ...process.env, ...environment() },
        spawn: (target) => this.#spawn(target),
      },
      canUseTool: claudePermissions({
        ...{ cwd, roots: directories, isWorkspaceOnly },
        ask: (method, params, signal) => this.#ask(id, method, params, signal),
      }),
      sandbox: isWorkspaceOnly ? claudeWorkspaceSandbox(directories, closed) : null,
      servers: createTevuServers(toolNamespaces(tools), (call) => this.#callTool(id, call)),
    });
    const thread: ClaudeThread = { id, config, input, tools, query: query({ prompt: input, options }), ...newThreadState() };
    this.#threads.set(id, thread);
    this.#lastStarts.set(id, { config, tools });
    void this.#read(thread);
    try {
      const { models } = await thread.query.initializationResult();
      this.#models.learn(models);
    } catch (failure) {
      await this.#close(thread);
      throw startFailure(failure);
    }
    return thread;
  }

  #spawn({ args, command, cwd, env, signal }: SpawnOptions): SpawnedProcess {
    const { processes } = this.#options;
    const child = spawnChild(cliSpawnTarget(command, args), { env, ...(cwd !== undefined && { cwd }) });
    processes.register(this.provider, child);
    followLines(child.stderr, (line) => this.emit('diagnostic', line, 'stderr'));
    const end = (): boolean => {
      if (child.exitCode !== null || child.signalCode !== null) return false;
      void processes.end(child);
      return true;
    };
    // What the program started must end with it.
    child.kill = end;
    signal.addEventListener('abort', end, { once: true });
    child.once('exit', () => {
      signal.removeEventListener('abort', end);
      void processes.end(child);
    });
    return child;
  }

  async #close(thread: ClaudeThread): Promise<void> {
    if (thread.isClosed) return;
    thread.isClosed = true;
    if (this.#threads.get(thread.id) === thread) this.#threads.delete(thread.id);
    thread.turn?.over.abort();
    for (const update of stopClaudeSubagents(thread.subagents, now())) this.#tellSubagents(thread, update);
    if (thread.backgroundOf.size > 0) this.#tellBackground(thread, []);
    thread.input.close();
    thread.query.close();
  }

  #closeIdle(): void {
    const limit = Date.now() - IDLE_MS;
    for (const thread of this.#threads.values()) {
      if (thread.turn === null && thread.backgroundOf.size === 0 && thread.lastUsedAt < limit) void this.#close(thread);
    }
  }

  async #read(thread: ClaudeThread): Promise<void> {
    let failure: unknown = null;
    try {
      for await (const message of thread.query) if (!thread.isClosed) this.#hear(thread, message);
    } catch (cause) {
      failure = cause;
    }
    if (thread.isClosed || !this.#isRunning) return;
    // Only this session's program has ended. The next turn starts another.
    const reason = asError(failure ?? new Error('Claude session stream ended unexpectedly.'));
    logger.warn('A session of Claude ended.', { threadId: thread.id }, reason);
    const { turn } = thread;
    if (turn && !turn.isStopped) turn.failure ??= redactText(reason.message);
    if (turn) this.#endTurn(thread, turn, turn.isStopped ? 'interrupted' : 'failed');
    await this.#close(thread);
  }

  // Turns.

  #hearContext(id: string, params: DynamicRecord, isNew: boolean): void {
    const told = this.#told.get(id) ?? { current: {}, delivered: isNew ? { memories: undefined, teammates: null } : {} };
    if ('memoryContext' in params) told.current.memories = params.memoryContext;
    if ('sectionTeammates' in params) told.current.teammates = params.sectionTeammates;
    this.#told.set(id, told);
  }

  /** What the session does not know yet, before the words of the person. */
  #contextBlocks(id: string): { readonly blocks: string[]; readonly taken: () => void } {
    const { current = {}, delivered = {} } = this.#told.get(id) ?? {};
    const { memories, teammates } = this.#options.turnContext;
    const { memories: knownMemories, teammates: knownTeammates } = current;
    const blocks = [
      'memories' in current ? memories(delivered.memories, knownMemories) : null,
      'teammates' in current ? teammates(delivered.teammates, knownTeammates) : null,
    ].filter((block): block is string => block !== null);
    return { blocks, taken: () => Object.assign(delivered, { memories: knownMemories, teammates: knownTeammates }) };
  }

  async #startTurn(params: DynamicRecord, { assertDispatch }: ProviderRequestOptions): Promise<object> {
    const id = String(params.threadId);
    await this.#starts.get(id)?.catch(() => {});
    const last = this.#lastStarts.get(id);
    if (!last) throw new MissingProviderSessionError(`Claude session not found: ${id}`);
    this.#hearContext(id, params, false);
    const thread = await this.#ensure(id, configOfTurn(last.config, params), last.tools);
    if (thread.turn) throw new Error(sourceText('error.provider.claudeTurnActive'));
    const { blocks, taken } = this.#contextBlocks(id);
    const message = await userMessage(id, params, blocks);
    const { uuid: turnId = randomUUID() } = message;
    await thread.input.pushGuarded(message, () => {
      assertDispatch?.();
      taken();
      this.#begin(thread, turnId, false);
    });
    return { turn: { id: turnId, status: 'inProgress' } };
  }

  #begin(thread: ClaudeThread, id: string, unprompted: boolean): ClaudeTurn {
    const place = { threadId: thread.id, turnId: id };
    const turn: ClaudeTurn = {
      ...{ id, calls: new Map(), blockStart: null, said: '', isStopped: false, failure: null, over: new AbortController() },
      items: new TurnItems(place, (notification) => this.emit('notification', notification)),
    };
    thread.turn = turn;
    startClaudePlanTurn(thread.plan);
    const started = { threadId: thread.id, turn: { id, status: 'inProgress' as const } };
    this.emit('notification', { method: 'turn/started', params: unprompted ? { ...started, unprompted: true } : started });
    return turn;
  }

  async #steer(params: DynamicRecord, { assertDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threads.get(String(params.threadId));
    const isCurrent = () => thread?.turn?.id === params.expectedTurnId;
    if (!thread || !isCurrent()) throw new Error('The active Claude turn changed before steering was accepted.');
    const message = await userMessage(thread.id, params, []);
    await thread.input.pushGuarded(message, () => {
      if (!isCurrent()) throw new Error('The active Claude turn changed.');
      assertDispatch?.();
    });
    return { turnId: params.expectedTurnId };
  }

  async #interrupt(params: DynamicRecord, { assertDispatch, interruptDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threads.get(String(params.threadId));
    if (!thread) return {};
    (interruptDispatch?.assertAllowed ?? assertDispatch)?.();
    const { turn } = thread;
    const left = [...thread.backgroundOf].filter(([, turnId]) => turnId === params.turnId).map(([taskId]) => taskId);
    const work: Promise<unknown>[] = left.map((taskId) => thread.query.stopTask(taskId));
    if (turn && turn.id === params.turnId) {
      turn.isStopped = true;
      work.push(thread.query.interrupt());
    }
    interruptDispatch?.onSent?.();
    await Promise.race([Promise.allSettled(work), delay(STOP_WAIT_MS, null, { ref: false })]);
    return {};
  }

  endThreads(threadIds: readonly string[]): Effect.Effect<void, ProviderClientOperationError> {
    return Effect.promise(async () => {
      for (const id of threadIds) {
        await this.#starts.get(id)?.catch(() => {});
        const thread = this.#threads.get(id);
        if (thread) await this.#close(thread);
        this.#told.delete(id);
        this.#lastStarts.delete(id);
        this.#history.forget(id);
      }
    });
  }

  readHistory(
    request: HistoryRequest,
    consume: (fragment: HistoryFragment) => Effect.Effect<boolean, unknown>,
  ): Effect.Effect<void, ProviderClientOperationError> {
    return Effect.tryPromise({
      try: (signal) => this.#history.read(request, (fragment) => Effect.runPromise(consume(fragment)), signal),
      catch: operationError,
    });
  }

  #endTurn(thread: ClaudeThread, turn: ClaudeTurn, status: ProviderTurnStatus): void {
    if (thread.turn !== turn) return;
    const place = { threadId: thread.id, turnId: turn.id };
    if (thread.isCompacting) {
      thread.isCompacting = false;
      if (status !== 'completed') this.#tellCompaction(thread, 'failed');
    }
    turn.items.finish(status);
    if (status === 'failed' && turn.failure !== null) {
      this.emit('notification', { method: 'error', params: { ...place, message: turn.failure } });
    }
    this.#tellSubagents(thread, endClaudeSubagentTurn(thread.subagents, turn.id, now()));
    thread.turn = null;
    thread.lastUsedAt = Date.now();
    turn.over.abort();
    this.emit('notification', { method: 'turn/completed', params: { threadId: thread.id, turn: { id: turn.id, status } } });
  }

  // What the program tells.

  #hear(thread: ClaudeThread, message: SDKMessage): void {
    switch (message.type) {
      case 'stream_event':
        if (message.parent_tool_use_id === null) this.#hearPiece(thread, message.event as unknown as DynamicRecord);
        break;
      case 'assistant':
        this.#hearAssistant(thread, message);
        break;
      case 'user':
        this.#hearResults(thread, message as SDKUserMessage);
        break;
      case 'result':
        this.#hearEnd(thread, message as unknown as DynamicRecord);
        break;
      case 'system':
        this.#hearSystem(thread, message as unknown as DynamicRecord);
        break;
      case 'rate_limit_event': {
        const windows = claudePushedWindows(message.rate_limit_info, this.#weeklyLimitKey);
        if (windows) {
          const rateLimits = { limitId: 'claude', ...windows };
          this.emit('notification', { method: 'account/rateLimits/updated', params: { rateLimits } });
        }
        break;
      }
      default:
    }
  }

  #turnOf(thread: ClaudeThread): ClaudeTurn {
    return thread.turn ?? this.#begin(thread, randomUUID(), true);
  }

  #hearPiece(thread: ClaudeThread, { type, content_block: block, delta }: DynamicRecord): void {
    if (type !== 'content_block_start' && type !== 'content_block_delta') return;
    const turn = this.#turnOf(thread);
    if (type === 'content_block_start') {
      turn.blockStart = recordOf(block).type === 'text' ? turn.items.saidLength : null;
      return;
    }
    const piece = recordOf(delta);
    if (piece.type === 'text_delta' && isString(piece.text)) turn.items.say(piece.text);
    if (piece.type === 'thinking_delta' && isString(piece.thinking)) turn.items.think(piece.thinking);
  }

  #hearAssistant(thread: ClaudeThread, message: Extract<SDKMessage, { type: 'assistant' }>): void {
    const { error, message: said, parent_tool_use_id: parent, uuid } = message;
    if (parent !== null) {
      this.#tellSubagents(thread, foldClaudeSubagentMessage(thread.subagents, parent, uuid, said));
      return;
    }
    const turn = this.#turnOf(thread);
    const text = messageText(said);
    if (error !== undefined) {
      turn.failure = redactText(text || error);
      return;
    }
    // The whole message counts: pieces of it can be lost.
    if (text !== '') turn.items.correctFrom(turn.blockStart ?? turn.items.saidLength, text);
    turn.blockStart = null;
    for (const call of messageToolCalls(said)) {
      turn.calls.set(call.id, call);
      turn.items.toolStarted(claudeToolItem(call), claudeToolPaths(call.name, call.input));
      this.#tellSubagents(thread, foldClaudeSubagentCall(thread.subagents, turn.id, call, now()));
      const plan = foldClaudePlanCall(thread.plan, call);
      if (plan) {
        this.emit('notification', { method: 'turn/plan/updated', params: { threadId: thread.id, turnId: turn.id, plan } });
      }
    }
    this.#tellContext(thread, said as unknown as DynamicRecord);
  }

  #tellContext(thread: ClaudeThread, { usage }: DynamicRecord): void {
    const { cache_creation_input_tokens: written, cache_read_input_tokens: read, input_tokens: fresh } = recordOf(usage);
    const used = [written, read, fresh].filter(isNumber).reduce((sum, tokens) => sum + tokens, 0);
    if (used === 0) return;
    const modelContextWindow = /\[1m\]/i.test(thread.config.model ?? '') ? 1_000_000 : (this.#windows.get(thread.id) ?? null);
    const tokenUsage = { last: { totalTokens: used }, modelContextWindow, estimated: true };
    this.emit('notification', { method: 'thread/tokenUsage/updated', params: { threadId: thread.id, tokenUsage } });
  }
  /** As the program told with its last result. */
  readonly #windows = new Map<string, number>();

  #hearResults(thread: ClaudeThread, { message, parent_tool_use_id: parent, tool_use_result: result }: SDKUserMessage): void {
    if (parent !== null) return;
    const { turn } = thread;
    for (const answer of messageToolResults(message)) {
      foldClaudePlanResult(thread.plan, answer.id, result, answer.text);
      this.#tellSubagents(thread, foldClaudeSubagentResult(thread.subagents, answer.id, { ...answer, result }, now()));
      const call = turn?.calls.get(answer.id);
      if (turn && call) turn.items.toolEnded(claudeToolItem(call, answer), claudeToolPaths(call.name, call.input));
    }
  }

  #hearEnd(thread: ClaudeThread, result: DynamicRecord): void {
    const { turn } = thread;
    const { errors, is_error: isError, modelUsage, result: text, subtype, total_cost_usd: cost, usage } = result;
    const [window] = Object.values(recordOf(modelUsage)).map((used) => recordOf(used).contextWindow);
    if (isNumber(window) && window > 0) this.#windows.set(thread.id, window);
    if (!turn) return;
    this.#tellUsage(thread, turn, recordOf(usage), isNumber(cost) ? cost : thread.cost);
    const failures = Array.isArray(errors) ? errors.filter(isString) : [];
    if (turn.isStopped || (subtype === 'success' && isError !== true)) {
      this.#endTurn(thread, turn, turn.isStopped ? 'interrupted' : 'completed');
      return;
    }
    turn.failure ??= redactText(failures.join('\n') || (isString(text) && text !== '' ? text : String(subtype)));
    this.#endTurn(thread, turn, 'failed');
    // It will never find its past again.
    if (failures.some((failure) => MISSING_SESSION.test(failure))) void this.#close(thread);
  }

  #tellUsage(thread: ClaudeThread, { id: turnId }: ClaudeTurn, usage: DynamicRecord, total: number): void {
    const count = (key: string): number => (isNumber(usage[key]) ? usage[key] : 0);
    const [cachedReadTokens, cachedWriteTokens] = [count('cache_read_input_tokens'), count('cache_creation_input_tokens')];
    const inputTokens = count('input_tokens') + cachedReadTokens + cachedWriteTokens;
    const cost = Math.max(0, total - thread.cost);
    thread.cost = total;
    this.emit('notification', {
      method: 'tevu/usage',
      params: {
        ...{ threadId: thread.id, turnId, promptId: randomUUID(), ...(cost > 0 && { cost }) },
        usage: { inputTokens, outputTokens: count('output_tokens'), cachedReadTokens, cachedWriteTokens },
      },
    });
  }

  #hearSystem(thread: ClaudeThread, message: DynamicRecord): void {
    const { compact_result: compacted, status, subtype, tasks } = message;
    if (subtype === 'status' && status === 'compacting') {
      thread.isCompacting = true;
      this.#tellCompaction(thread, 'running');
    } else if (subtype === 'compact_boundary' || (subtype === 'status' && compacted === 'failed' && thread.isCompacting)) {
      thread.isCompacting = false;
      this.#tellCompaction(thread, subtype === 'compact_boundary' ? 'completed' : 'failed');
    } else if (subtype === 'background_tasks_changed' && Array.isArray(tasks)) this.#tellBackground(thread, tasks);
    this.#tellSubagents(thread, foldClaudeTaskMessage(thread.subagents, message, now()));
  }

  #tellCompaction({ id: threadId }: ClaudeThread, status: 'running' | 'completed' | 'failed'): void {
    this.emit('notification', { method: 'tevu/context-compaction', params: { threadId, status } });
  }

  #tellBackground(thread: ClaudeThread, tasks: readonly unknown[]): void {
    const items = claudeBackgroundWork(tasks, thread.backgroundStarted, now());
    const listed = new Set(items.map(({ id }) => id));
    for (const id of thread.backgroundStarted.keys()) if (!listed.has(id)) thread.backgroundStarted.delete(id);
    for (const id of thread.backgroundOf.keys()) if (!listed.has(id)) thread.backgroundOf.delete(id);
    for (const id of listed) if (!thread.backgroundOf.has(id)) thread.backgroundOf.set(id, thread.turn?.id ?? '');
    this.emit('notification', { method: 'tevu/background-work', params: { threadId: thread.id, items } });
  }

  #tellSubagents({ id: threadId }: ClaudeThread, update: SubagentUpdate | null): void {
    if (update) this.emit('notification', { method: 'tevu/subagents', params: { threadId, ...update } });
  }

  // What the program asks.

  async #ask(threadId: string, method: string, params: object, signal: AbortSignal): Promise<unknown> {
    const turn = this.#threads.get(threadId)?.turn;
    if (!turn) throw new Error('No turn of this session is running.');
    const asked = { ...params, threadId, turnId: turn.id };
    return this.#requests.call(method, asked, AbortSignal.any([signal, turn.over.signal]));
  }

  async #callTool(threadId: string, { arguments: given, callId, namespace, signal, tool }: BridgedCall): Promise<ToolResult> {
    const params = { callId, namespace, tool, arguments: given };
    return (await this.#ask(threadId, 'item/tool/call', params, signal)) as ToolResult;
  }
}

/** The program would rather have its sandbox switched off. */
const startFailure = (failure: unknown): unknown =>
  isDynamicRecord(failure) && failure.startupFailureReason === 'sandbox_required_unavailable' && process.platform === 'linux'
    ? new Error(sourceText('error.provider.claudeSandboxMissing'), { cause: failure })
    : failure;

const userMessage = async (sessionId: string, params: DynamicRecord, context: readonly string[]): Promise<SDKUserMessage> => {
  const input = Array.isArray(params.input) ? params.input.filter(isDynamicRecord) : [];
  const blocks = await Promise.all(
    input.map(async ({ path, text, type }): Promise<object> => {
      if (type !== 'localImage' || !isString(path)) return { type: 'text', text: String(text ?? '') };
      const format = PICTURES[extname(path).toLowerCase()];
      const data = format === undefined ? null : await readFile(path, 'base64').catch(() => null);
      if (data === null) return { type: 'text', text: `Attached file: ${path}` };
      return { type: 'image', source: { type: 'base64', media_type: `image/${format}`, data } };
    }),
  );
  // The program passes over a message with an id that it has already, and finds the turn under this one later.
  const { clientUserMessageId, clientTurnId: id = clientUserMessageId } = params;
  const isUuid = isString(id) && /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i.test(id);
  return {
    type: 'user',
    message: { role: 'user', content: [...context.map((text) => ({ type: 'text', text })), ...blocks] as never },
    parent_tool_use_id: null,
    session_id: sessionId,
    uuid: (isUuid ? id : randomUUID()) as ReturnType<typeof randomUUID>,
    // A path or a slash in the words of the person is no command to the program.
    client_composed: true,
  } as SDKUserMessage;
};
