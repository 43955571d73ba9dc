/** Drives pi, with one process for each thread, in the words of the client contract. Providers that only have a key run on it too. */
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { glob, readFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { type DynamicRecord, isDynamicRecord, isNumber, isString, ownValue } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { redactText } from '../../../core/logger.ts';
import type { LaunchTarget } from '../../../core/processes/child-process.ts';
import { ClientEmitter } from '../client-emitter.ts';
import {
  type AgentProviderClient,
  ProviderClientOperationError,
  type ProviderRequestOptions,
  type ProviderTurnStatus,
  RequestTimeoutError,
  type ThreadItem,
  type ToolResult,
} from '../contract.ts';
import { isSecretField } from '../elicitation-fields.ts';
import { cliSpawnTarget } from '../launch-target.ts';
import { lineDiff } from '../line-diff.ts';
import { PendingServerRequests } from '../pending-server-requests.ts';
import { MissingProviderSessionError } from '../provider-failures.ts';
import type { ProviderProcesses } from '../provider-processes.ts';
import { type BridgedCall, type BridgeRegistration, type ToolBridge, toolNamespaces } from '../tool-bridge.ts';
import { TurnItems } from '../turn-items.ts';
import { PERMISSION_TITLE, type PiBridge, writePiBridge } from './pi-bridge.ts';
import { PiConnection } from './pi-connection.ts';

const STATS_TIMEOUT_MS = 2000;
const IDLE_MS = 600_000;
const IDLE_CHECK_MS = 60_000;
const END_WAIT_MS = 1500;
const LEVELS = ['low', 'medium', 'high', 'xhigh', 'max'];

export interface PiClientOptions {
  readonly provider: ProviderId;
  readonly executable: string;
  readonly requestTimeoutMs: number;
  readonly processes: ProviderProcesses;
  readonly environment: () => NodeJS.ProcessEnv;
  readonly spawn: (target: LaunchTarget, options: { env: NodeJS.ProcessEnv; cwd: string }) => ChildProcessWithoutNullStreams;
  /** Null for one generation without tools. */
  readonly toolBridge: ToolBridge | null;
  /** A private folder for what the processes are started with. */
  readonly stateFolder: () => string;
  readonly discoveryFolder: () => string;
  readonly agentFolder: () => string;
  /** The models of a provider that only has a key, and whether there is one. */
  readonly keyProvider: { readonly name: string; readonly hasKey: () => boolean } | null;
  readonly isConfined: boolean;
}

interface PiTurn {
  readonly id: string;
  readonly items: TurnItems;
  readonly calls: Map<string, ThreadItem>;
  isStopped: boolean;
  isFinishing: boolean;
  failure: string | null;
  readonly over: AbortController;
}
interface PiThread {
  readonly id: string;
  readonly start: DynamicRecord;
  readonly connection: PiConnection;
  readonly bridge: PiBridge;
  readonly tools: BridgeRegistration | null;
  turn: PiTurn | null;
  model: string | null;
  level: string | null;
  counted: Readonly<Record<'input' | 'output' | 'cacheRead' | 'cacheWrite', number>>;
  lastUsedAt: number;
}

const asError = (failure: unknown): Error => (failure instanceof Error ? failure : new Error(String(failure)));
const operationError = (failure: unknown) => new ProviderClientOperationError({ cause: asError(failure) });
const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const textOf = (content: unknown): string => {
  if (isString(content)) return content;
  const blocks = Array.isArray(content) ? content.filter(isDynamicRecord) : [];
  return blocks.flatMap(({ text, type }) => (type === 'text' && isString(text) ? [text] : [])).join('\n');
};

const PICTURES: Readonly<Record<string, string>> = {
  '.png': 'png',
  '.jpg': 'jpeg',
  '.jpeg': 'jpeg',
  '.webp': 'webp',
  '.gif': 'gif',
};
const INLINE_IMAGE = /^data:(image\/[\w.+-]+);base64,([\sA-Za-z0-9+/=]+)$/;

/** The words and pictures of a turn, as pi takes them. */
export const piPrompt = async (input: unknown): Promise<{ readonly message: string; readonly images?: readonly object[] }> => {
  const texts: string[] = [];
  const images: object[] = [];
  for (const { imageUrl, path, text, type, url = imageUrl } of Array.isArray(input) ? input.filter(isDynamicRecord) : []) {
    if (type === 'text') texts.push(String(text ?? ''));
    else if (type === 'image') {
      const [, mimeType, data] = (isString(url) && INLINE_IMAGE.exec(url)) || [];
      if (data === undefined) throw new Error('Pi requires an inline image.');
      images.push({ type: 'image', mimeType, data });
    } else if (type === 'localImage') {
      if (!isString(path)) throw new Error('Pi image has no path.');
      const mimeType = `image/${PICTURES[extname(path).toLowerCase()] ?? 'png'}`;
      images.push({ type: 'image', mimeType, data: await readFile(path, 'base64') });
    }
  }
  return { message: texts.join('\n'), ...(images.length > 0 && { images }) };
};

export class PiAgentClient extends ClientEmitter implements AgentProviderClient {
  readonly provider: ProviderId;
  /** It compacts a session that gets too long by itself. */
  readonly contextCompaction = 'request';
  readonly #options: PiClientOptions;
  readonly #threads = new Map<string, PiThread>();
  readonly #starts = new Map<string, Promise<PiThread>>();
  readonly #lastStarts = new Map<string, DynamicRecord>();
  readonly #requests = new PendingServerRequests((request) => this.emit('request', request));
  readonly #secrets = new Set<string>();
  #models: readonly DynamicRecord[] = [];
  #isRunning = false;
  #idleCheck: NodeJS.Timeout | undefined;

  constructor(options: PiClientOptions) {
    super();
    this.#options = options;
    this.provider = options.provider;
  }

  get running(): boolean {
    return this.#isRunning;
  }
  get canReleaseProcess(): boolean {
    return ![...this.#threads.values()].some(({ turn }) => turn !== null);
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
      this.#requests.rejectAll('pi was stopped.');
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
        throw new RequestTimeoutError('pi', method);
      });
      late.catch(() => {});
      const work = this.#perform(method, recordOf(params), options);
      work.catch(() => {});
      try {
        return decode(await Promise.race([work, late]));
      } finally {
        wait.abort();
      }
    };
    return Effect.tryPromise({ try: answer, catch: operationError });
  }

  async #perform(method: string, params: DynamicRecord, options: ProviderRequestOptions): Promise<unknown> {
    switch (method) {
      case 'initialize':
        return this.#initialize();
      case 'account/read':
        return this.#models.length > 0
          ? { account: { type: this.#options.keyProvider ? 'api_key' : 'pi' }, requiresOpenaiAuth: false }
          : { account: null, requiresOpenaiAuth: true };
      case 'account/rateLimits/read':
        return { rateLimits: null, rateLimitsByLimitId: null };
      case 'model/list':
        return { data: this.#models.map(listedModel) };
      case 'thread/start': {
        const id = randomUUID();
        await this.#open(id, params);
        return { thread: { id } };
      }
      case 'thread/resume': {
        const id = isString(params.threadId) ? params.threadId : randomUUID();
        if (!this.#threads.has(id) && !(await this.#hasSession(id))) {
          throw new MissingProviderSessionError(`pi session not found: ${id}`);
        }
        await this.#ensure(id, params);
        return { thread: { id } };
      }
      case 'turn/start':
        return this.#startTurn(params, options);
      case 'turn/steer':
        return this.#steer(params, options);
      case 'turn/interrupt':
        return this.#interrupt(params, options);
      case 'thread/compact/start':
        await this.#threads.get(String(params.threadId))?.connection.request({ type: 'compact' });
        return {};
      default:
        throw new Error(`pi does not support ${method}.`);
    }
  }

  #redact(text: string): string {
    return redactText([...this.#secrets].reduce((clean, secret) => clean.replaceAll(secret, '[redacted]'), text));
  }

  // Models.

  async #initialize(): Promise<object> {
    const { discoveryFolder, keyProvider } = this.#options;
    if (keyProvider && !keyProvider.hasKey()) return {};
    const connection = this.#connect(
      ['--no-session', '--no-tools', '--no-approve'],
      discoveryFolder(),
      {},
      () => {},
      () => {},
    );
    try {
      const { models } = recordOf(await connection.request({ type: 'get_available_models' }));
      const all = Array.isArray(models) ? models.filter(isDynamicRecord) : [];
      this.#models = keyProvider ? all.filter(({ provider }) => provider === keyProvider.name) : all;
    } finally {
      await connection.close();
    }
    return {};
  }

  // Sessions.

  #connect(
    args: readonly string[],
    cwd: string,
    environment: NodeJS.ProcessEnv,
    event: (event: DynamicRecord) => void,
    ended: (reason: Error) => void,
  ): PiConnection {
    const { environment: shared, executable, processes, provider, spawn } = this.#options;
    const own = shared();
    for (const [name, value] of Object.entries(own)) if (/key|token|secret/i.test(name) && value) this.#secrets.add(value);
    return new PiConnection({
      ...{ provider, processes, cwd, event, ended, spawn },
      target: cliSpawnTarget(executable, ['--mode', 'rpc', ...args]),
      environment: { ...process.env, ...own, ...environment },
      diagnostic: (line) => this.emit('diagnostic', this.#redact(line), 'stderr'),
    });
  }

  async #hasSession(id: string): Promise<boolean> {
    const folder = process.env.PI_CODING_AGENT_SESSION_DIR || join(this.#options.agentFolder(), 'sessions');
    for await (const _file of glob(`{*/,}*_${id}.jsonl`, { cwd: folder })) return true;
    return false;
  }

  /** What a process cannot be told any more once it runs. */
  async #ensure(id: string, params: DynamicRecord): Promise<PiThread> {
    await this.#starts.get(id)?.catch(() => {});
    const open = this.#threads.get(id);
    const isSame = (key: string) => !(key in params) || JSON.stringify(open?.start[key]) === JSON.stringify(params[key]);
    if (open && ['cwd', 'developerInstructions', 'dynamicTools'].every(isSame)) return open;
    if (open?.turn) throw new Error(sourceText('error.provider.piSessionBusy'));
    if (open) await this.#close(open);
    return this.#open(id, { ...open?.start, ...params });
  }

  #open(id: string, params: DynamicRecord): Promise<PiThread> {
    const start = this.#start(id, params).finally(() => {
      if (this.#starts.get(id) === start) this.#starts.delete(id);
    });
    this.#starts.set(id, start);
    return start;
  }

  async #start(id: string, params: DynamicRecord): Promise<PiThread> {
    if (!this.#isRunning) throw new Error('pi is not running.');
    const { discoveryFolder, stateFolder, toolBridge } = this.#options;
    const cwd = isString(params.cwd) && params.cwd !== '' ? params.cwd : discoveryFolder();
    const tools = toolBridge
      ? await toolBridge.register(toolNamespaces(params.dynamicTools), (call) => this.#callTool(id, call))
      : null;
    const { baseInstructions, developerInstructions = baseInstructions } = params;
    const words = isString(developerInstructions) ? developerInstructions : '';
    const bridge = await writePiBridge(tools?.servers ?? [], words, stateFolder()).catch((failure: unknown) => {
      tools?.close();
      throw failure;
    });
    for (const secret of bridge.secrets) this.#secrets.add(secret);
    const args = toolBridge
      ? ['--session-id', id, '-e', bridge.script, '--append-system-prompt', bridge.instructions, '--approve']
      : ['--no-session', '--no-tools', '--no-approve', '--system-prompt', bridge.instructions];
    const connection = this.#connect(
      args,
      cwd,
      bridge.environment,
      (event) => this.#hear(thread, event),
      (reason) => this.#lost(thread, reason),
    );
    const thread: PiThread = {
      ...{ id, start: params, connection, bridge, tools, turn: null, model: null, level: null },
      ...{ counted: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 }, lastUsedAt: Date.now() },
    };
    this.#threads.set(id, thread);
    this.#lastStarts.set(id, params);
    try {
      await connection.request({ type: 'get_state' });
      // A session that is opened again has counted before.
      await this.#newTokens(thread);
      await this.#configure(thread, params);
    } catch (failure) {
      await this.#close(thread);
      throw failure;
    }
    return thread;
  }

  async #configure(thread: PiThread, { effort, model }: DynamicRecord): Promise<void> {
    if (isString(model) && model !== '' && model !== thread.model) {
      const place = model.indexOf('/');
      const [provider, modelId] = place < 0 ? ['', model] : [model.slice(0, place), model.slice(place + 1)];
      await thread.connection.request({ type: 'set_model', provider: this.#options.keyProvider?.name ?? provider, modelId });
      thread.model = model;
    }
    if (isString(effort) && LEVELS.includes(effort) && effort !== thread.level) {
      await thread.connection.request({ type: 'set_thinking_level', level: effort });
      thread.level = effort;
    }
  }

  async #close(thread: PiThread): Promise<void> {
    this.#forget(thread);
    await thread.connection.close();
    await thread.bridge.close();
  }

  #forget(thread: PiThread): void {
    if (this.#threads.get(thread.id) === thread) this.#threads.delete(thread.id);
    thread.turn?.over.abort();
    thread.tools?.close();
  }

  #closeIdle(): void {
    const limit = Date.now() - IDLE_MS;
    for (const thread of this.#threads.values()) if (thread.turn === null && thread.lastUsedAt < limit) void this.#close(thread);
  }

  /** Only this session's process has ended. The next turn starts another. */
  #lost(thread: PiThread, reason: Error): void {
    const { turn } = thread;
    if (turn) {
      turn.failure ??= this.#redact(reason.message);
      this.#endTurn(thread, turn, turn.isStopped ? 'interrupted' : 'failed');
    }
    this.#forget(thread);
    void thread.bridge.close();
  }

  // Turns.

  async #startTurn(params: DynamicRecord, { assertDispatch }: ProviderRequestOptions): Promise<object> {
    const id = String(params.threadId);
    const start = this.#lastStarts.get(id);
    if (!start) throw new MissingProviderSessionError(`pi session not found: ${id}`);
    const thread = await this.#ensure(id, start);
    if (thread.turn) throw new Error(sourceText('error.provider.piSessionBusy'));
    await this.#configure(thread, params);
    const prompt = await piPrompt(params.input);
    const { clientUserMessageId: messageId = randomUUID(), clientTurnId: turnId = messageId } = params;
    const place = { threadId: id, turnId: String(turnId) };
    const turn: PiTurn = {
      ...{ id: place.turnId, calls: new Map(), isStopped: false, isFinishing: false, failure: null, over: new AbortController() },
      items: new TurnItems(place, (notification) => this.emit('notification', notification)),
    };
    const sent = Promise.withResolvers<void>();
    const answered = thread.connection.request(
      { type: 'prompt', ...prompt },
      {
        timeoutMs: this.#options.requestTimeoutMs,
        ...(assertDispatch && { assertDispatch }),
        onSent: () => {
          thread.turn = turn;
          this.emit('notification', {
            method: 'turn/started',
            params: { threadId: id, turn: { id: turn.id, status: 'inProgress' } },
          });
          sent.resolve();
        },
      },
    );
    answered.then(
      (answer) => {
        if (recordOf(answer).disposition === 'handled') void this.#finish(thread, turn, 'completed');
      },
      (failure: unknown) => {
        sent.reject(failure);
        if (thread.turn !== turn) return;
        turn.failure = this.#redact(asError(failure).message);
        void this.#finish(thread, turn, 'failed');
      },
    );
    await sent.promise;
    return { turn: { id: turn.id, status: 'inProgress' }, turnId: turn.id };
  }

  async #steer(params: DynamicRecord, { assertDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threads.get(String(params.threadId));
    const prompt = await piPrompt(params.input);
    const check = () => {
      if (!thread?.turn || thread.turn.id !== params.expectedTurnId || thread.turn.isFinishing)
        throw new Error('The turn has ended.');
      assertDispatch?.();
    };
    check();
    await thread?.connection.request({ type: 'steer', ...prompt }, { assertDispatch: check });
    return { turnId: params.expectedTurnId };
  }

  async #interrupt(params: DynamicRecord, { assertDispatch, interruptDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threads.get(String(params.threadId));
    const turn = thread?.turn;
    if (!thread || !turn || turn.id !== params.turnId) return {};
    const check = interruptDispatch?.assertAllowed ?? assertDispatch;
    const onSent = () => {
      turn.isStopped = true;
      interruptDispatch?.onSent?.();
    };
    thread.connection.request({ type: 'clear_queue' }).catch(() => {});
    await thread.connection.request({ type: 'abort' }, { ...(check && { assertDispatch: check }), onSent });
    return {};
  }

  endThreads(threadIds: readonly string[]): Effect.Effect<void, ProviderClientOperationError> {
    const end = async (id: string): Promise<void> => {
      await this.#starts.get(id)?.catch(() => {});
      const thread = this.#threads.get(id);
      this.#lastStarts.delete(id);
      if (thread) await Promise.race([this.#close(thread), delay(END_WAIT_MS, null, { ref: false })]);
    };
    return Effect.promise(async () => {
      await Promise.all(threadIds.map(end));
    });
  }

  /** pi counts all of a session. */
  async #newTokens(thread: PiThread): Promise<PiThread['counted'] | null> {
    const answer = await thread.connection
      .request({ type: 'get_session_stats' }, { timeoutMs: STATS_TIMEOUT_MS })
      .catch(() => null);
    const { contextUsage, tokens } = recordOf(answer);
    const { cacheRead, cacheWrite, input, output } = recordOf(tokens);
    if (!isNumber(input) || !isNumber(output) || !isNumber(cacheRead) || !isNumber(cacheWrite)) return null;
    const before = thread.counted;
    thread.counted = { input, output, cacheRead, cacheWrite };
    const { contextWindow, tokens: used } = recordOf(contextUsage);
    if (isNumber(used) && isNumber(contextWindow) && contextWindow > 0) {
      const tokenUsage = { last: { totalTokens: used }, modelContextWindow: contextWindow };
      this.emit('notification', { method: 'thread/tokenUsage/updated', params: { threadId: thread.id, tokenUsage } });
    }
    return {
      ...{ input: input - before.input, output: output - before.output },
      ...{ cacheRead: cacheRead - before.cacheRead, cacheWrite: cacheWrite - before.cacheWrite },
    };
  }

  async #finish(thread: PiThread, turn: PiTurn, status: ProviderTurnStatus): Promise<void> {
    if (thread.turn !== turn || turn.isFinishing) return;
    turn.isFinishing = true;
    const spent = await this.#newTokens(thread);
    if (spent) {
      const { cacheRead, cacheWrite, input, output } = spent;
      const usage = {
        ...{ inputTokens: input + cacheRead + cacheWrite, outputTokens: output },
        ...{ cachedReadTokens: cacheRead, cachedWriteTokens: cacheWrite },
      };
      this.emit('notification', {
        method: 'tevu/usage',
        params: { threadId: thread.id, turnId: turn.id, promptId: randomUUID(), usage },
      });
    }
    this.#endTurn(thread, turn, status);
  }

  #endTurn(thread: PiThread, turn: PiTurn, status: ProviderTurnStatus): void {
    if (thread.turn !== turn) return;
    turn.items.finish(status);
    if (status === 'failed' && turn.failure !== null) {
      const failure = { threadId: thread.id, turnId: turn.id, error: { message: turn.failure }, willRetry: false };
      this.emit('notification', { method: 'error', params: failure });
    }
    thread.turn = null;
    thread.lastUsedAt = Date.now();
    turn.over.abort();
    this.emit('notification', { method: 'turn/completed', params: { threadId: thread.id, turn: { id: turn.id, status } } });
  }

  #failureText(message: unknown): string {
    const text = isString(message) && message !== '' ? message : 'Pi model request failed.';
    const provider = agentProviderName(this.provider);
    if (this.#options.keyProvider && /^401\b/.test(text)) return sourceText('error.provider.keyProviderRefused', { provider });
    if (this.#options.keyProvider && /^402\b/.test(text)) return sourceText('error.provider.keyProviderNoBalance', { provider });
    return this.#redact(text);
  }

  // What pi tells.

  #hear(thread: PiThread, event: DynamicRecord): void {
    if (event.type === 'extension_ui_request') {
      void this.#asked(thread, event);
      return;
    }
    const { turn } = thread;
    if (!turn || turn.isFinishing) return;
    switch (event.type) {
      case 'message_update':
        this.#piece(turn, recordOf(event.assistantMessageEvent));
        break;
      case 'message_end': {
        const { errorMessage, role, stopReason } = recordOf(event.message);
        // A later try may still answer.
        if (role === 'assistant') turn.failure = stopReason === 'error' ? this.#failureText(errorMessage) : null;
        break;
      }
      case 'tool_execution_start': {
        const item = this.#toolItem(thread, event);
        turn.calls.set(item.id, item);
        turn.items.toolStarted(item);
        break;
      }
      case 'tool_execution_end': {
        const started = turn.calls.get(String(event.toolCallId)) ?? this.#toolItem(thread, event);
        const status = event.isError === true ? 'failed' : 'completed';
        turn.items.toolEnded({ ...started, status, stepOutput: this.#redact(textOf(recordOf(event.result).content)) });
        break;
      }
      case 'agent_settled': {
        const hasFailed = turn.failure !== null && !turn.isStopped;
        void this.#finish(
          thread,
          turn,
          turn.isStopped || event.aborted === true ? 'interrupted' : hasFailed ? 'failed' : 'completed',
        );
        break;
      }
      default:
    }
  }

  #piece({ items }: PiTurn, { delta, type }: DynamicRecord): void {
    if (!isString(delta)) return;
    if (type === 'text_delta') items.say(delta);
    if (type === 'thinking_delta') items.think(delta);
  }

  /** The name by which the application knows one of its own tools. */
  #ownName({ bridge }: PiThread, tool: string): string | null {
    const [, server = '', name = ''] = /^mcp__(tevu_[0-9a-f]{8})__(.+)$/.exec(tool) ?? [];
    const known = bridge.serverNames.get(server);
    return known === undefined ? null : `${known}.${name}`;
  }

  #toolItem(thread: PiThread, { args, toolCallId, toolName }: DynamicRecord): ThreadItem {
    const name = String(toolName);
    const { command, path } = recordOf(args);
    return {
      ...{ type: 'toolCall', id: String(toolCallId), status: 'in_progress', stepInput: args },
      name: this.#ownName(thread, name) ?? name,
      ...(TOOL_KINDS[name] && { toolKind: TOOL_KINDS[name] }),
      ...(name === 'bash' && isString(command) && { command }),
      ...(isString(path) && { target: path }),
    };
  }

  // What pi asks.

  async #ask(thread: PiThread, method: string, params: object, signal?: AbortSignal): Promise<unknown> {
    const { turn } = thread;
    if (!turn) throw new Error('No turn of this session is running.');
    const signals = signal ? [signal, turn.over.signal] : [turn.over.signal];
    return this.#requests.call(method, { ...params, threadId: thread.id, turnId: turn.id }, AbortSignal.any(signals));
  }

  async #callTool(threadId: string, { arguments: given, callId, namespace, signal, tool }: BridgedCall): Promise<ToolResult> {
    const thread = this.#threads.get(threadId);
    if (!thread) throw new Error('The session is closed.');
    return (await this.#ask(thread, 'item/tool/call', { callId, namespace, tool, arguments: given }, signal)) as ToolResult;
  }

  async #asked(thread: PiThread, { id, message, method, options, title }: DynamicRecord): Promise<void> {
    if (!isString(id) || !['confirm', 'select', 'input', 'editor'].includes(String(method))) return;
    const answer = (reply: object) => {
      try {
        thread.connection.write({ type: 'extension_ui_response', id, ...reply });
      } catch {
        // Its process has ended.
      }
    };
    if (!this.#options.toolBridge) return answer({ cancelled: true });
    if (method === 'confirm' && title === PERMISSION_TITLE) {
      answer({ confirmed: await this.#isAllowed(thread, String(message)).catch(() => false) });
      return;
    }
    const [confirm, cancel] = [sourceText('status.provider.confirmContinue'), sourceText('status.provider.confirmCancel')];
    const offered = Array.isArray(options) ? options.filter(isString) : [];
    const choices = method === 'confirm' ? [confirm, cancel] : offered;
    const question = this.#redact([message, title].find((text): text is string => isString(text) && text !== '') ?? 'Pi');
    const asked = {
      ...{ id, header: 'Pi', question, isSecret: isSecretField(question, {}) },
      options: choices.length > 0 ? choices.map((label) => ({ label, description: label })) : null,
    };
    const reply = await this.#ask(thread, 'item/tool/requestUserInput', { questions: [asked] }).catch(() => null);
    const { answers } = recordOf(ownValue(recordOf(recordOf(reply).answers), id));
    const given = Array.isArray(answers) ? answers.find(isString) : undefined;
    if (given === undefined) answer({ cancelled: true });
    else answer(method === 'confirm' ? { confirmed: given === confirm } : { value: given });
  }

  async #isAllowed(thread: PiThread, message: string): Promise<boolean> {
    const { id, input, tool } = recordOf(JSON.parse(message));
    const given = recordOf(input);
    const cwd = isString(thread.start.cwd) ? thread.start.cwd : null;
    const shared = { itemId: id, cwd, ...(this.#options.isConfined && { withinReach: true }) };
    const changes = fileChanges(String(tool), given);
    const reply = changes
      ? await this.#ask(thread, 'item/fileChange/requestApproval', { ...shared, paths: [given.path], changes })
      : await this.#ask(thread, 'item/commandExecution/requestApproval', {
          ...shared,
          command: tool === 'bash' && isString(given.command) ? given.command : `${tool}\n${JSON.stringify(given, null, 2)}`,
        });
    return recordOf(reply).decision === 'accept';
  }
}

const TOOL_KINDS: Readonly<Record<string, string>> = {
  ...{ bash: 'execute', read: 'read', write: 'edit', edit: 'edit', grep: 'search', find: 'search', ls: 'search' },
};

const fileChanges = (tool: string, { content, edits, newText, oldText, path }: DynamicRecord): object[] | null => {
  if (!isString(path)) return null;
  if (tool === 'write') return [{ path, kind: { type: 'add' }, diff: isString(content) ? content : '' }];
  if (tool !== 'edit') return null;
  const all = Array.isArray(edits) ? edits.filter(isDynamicRecord) : [{ oldText, newText }];
  const hunks = all.map((edit) => lineDiff(String(edit.oldText ?? ''), String(edit.newText ?? '')));
  return [{ path, kind: { type: 'update' }, diff: hunks.join('\n') }];
};

const listedModel = ({ id, name, provider, reasoning }: DynamicRecord): object => ({
  model: `${provider}/${id}`,
  displayName: isString(name) ? name : String(id),
  description: '',
  defaultReasoningEffort: 'medium',
  supportedReasoningEfforts: (reasoning === true ? ['low', 'medium', 'high'] : ['medium']).map((reasoningEffort) => ({
    reasoningEffort,
  })),
  reasoningEffortConfigurable: reasoning === true,
});
