/** Drives Muse through its serve mode, in the words of the client contract. One session of it is one thread. */
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { setTimeout as delay } from 'node:timers/promises';
import type { ProviderId } from '@tevu/contracts/agents';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { type DynamicRecord, isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { redactText } from '../../../core/logger.ts';
import { followLines, type LaunchTarget } from '../../../core/processes/child-process.ts';
import { ClientEmitter } from '../client-emitter.ts';
import {
  type AgentProviderClient,
  AppServerError,
  type HistoryFragment,
  type HistoryRequest,
  ProviderClientOperationError,
  type ProviderRequestOptions,
  type ProviderTurnStatus,
  RequestTimeoutError,
  type ToolResult,
} from '../contract.ts';
import { isSecretField } from '../elicitation-fields.ts';
import { cliSpawnTarget } from '../launch-target.ts';
import { PendingServerRequests } from '../pending-server-requests.ts';
import { MissingProviderSessionError, ProviderSignInError } from '../provider-failures.ts';
import type { ProviderProcesses } from '../provider-processes.ts';
import { type BridgedCall, type BridgeRegistration, type ToolBridge, toolNamespaces } from '../tool-bridge.ts';
import { MuseConnection } from './muse-connection.ts';
import { fieldsOf, GrowingTexts, type MuseItem, museAnswer, museThreadItem, readMuseItem } from './muse-items.ts';

const PROFILE_ARGUMENTS = ['serve', '--disable-shell', '--disable-write', '-c', 'hooks={}', '-c', 'managed_hooks_path=null'];
const AGENT_ARGUMENTS = ['serve', '--trust-workspace', '--disable-sandbox'];
const PAGE = 100;
const END_WAIT_MS = 1500;

export interface MuseClientOptions {
  readonly executable: string;
  readonly requestTimeoutMs: number;
  readonly processes: ProviderProcesses;
  readonly environment: () => NodeJS.ProcessEnv;
  readonly apiKey: () => string | null;
  readonly spawn: (target: LaunchTarget, environment: NodeJS.ProcessEnv) => ChildProcessWithoutNullStreams;
  /** Null for one generation without tools. */
  readonly toolBridge: ToolBridge | null;
  readonly signInMessage: string;
  readonly isConfined: boolean;
}

interface MuseTurn {
  readonly id: string;
  readonly isCompaction: boolean;
  readonly items: Map<string, MuseItem>;
  /** How much of each answer the chat has. */
  readonly told: Map<string, string>;
  isStopped: boolean;
  readonly over: AbortController;
}
interface MuseThread {
  readonly id: string;
  readonly cwd: string;
  readonly roots: readonly string[];
  readonly tools: BridgeRegistration | null;
  instructions: string | null;
  instructionsSent: string | null;
  turn: MuseTurn | null;
}

const asError = (failure: unknown): Error => (failure instanceof Error ? failure : new Error(String(failure)));
const operationError = (failure: unknown) => new ProviderClientOperationError({ cause: asError(failure) });
const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const recordsIn = (value: unknown): DynamicRecord[] => (Array.isArray(value) ? value.filter(isDynamicRecord) : []);
const STATUSES: Readonly<Record<string, ProviderTurnStatus>> = {
  completed: 'completed',
  cancelled: 'interrupted',
  interrupted: 'interrupted',
};
const turnStatus = (status: unknown): ProviderTurnStatus => STATUSES[String(status)] ?? 'failed';

export class MuseAgentClient extends ClientEmitter implements AgentProviderClient {
  readonly provider: ProviderId = 'muse';
  readonly contextCompaction = 'turn';
  readonly #options: MuseClientOptions;
  readonly #threads = new Map<string, MuseThread>();
  readonly #requests = new PendingServerRequests((request) => this.emit('request', request));
  readonly #secrets = new Set<string>();
  readonly #growing = new GrowingTexts(
    (text) => this.#redact(text),
    () => this.#secrets,
  );
  #child: ChildProcessWithoutNullStreams | null = null;
  #connection: MuseConnection | null = null;

  constructor(options: MuseClientOptions) {
    super();
    this.#options = options;
  }

  get running(): boolean {
    return this.#child !== null;
  }
  get canReleaseProcess(): boolean {
    return ![...this.#threads.values()].some(({ turn }) => turn !== null);
  }

  start(): void {
    if (this.#child) return;
    const { apiKey, environment, executable, processes, spawn, toolBridge } = this.#options;
    const target = cliSpawnTarget(executable, toolBridge ? AGENT_ARGUMENTS : PROFILE_ARGUMENTS);
    if (target.windowsVerbatimArguments) throw new Error(sourceText('error.provider.museNativeWindows'));
    const given: NodeJS.ProcessEnv = { ...process.env, ...environment(), MUSE_NO_AUTO_UPDATE: '1' };
    const env = Object.fromEntries(Object.entries(given).filter(([name]) => name.toUpperCase() !== 'META_API_KEY'));
    const key = apiKey();
    if (key !== null) this.#secrets.add(key);
    const child = spawn(target, { ...env, ...(key !== null && { META_API_KEY: key }) });
    processes.register(this.provider, child);
    followLines(child.stderr, (line) => this.emit('diagnostic', this.#redact(line), 'stderr'));
    this.#child = child;
    this.#connection = new MuseConnection(child, {
      notification: (method, params) => this.#hear(method, params),
      protocolError: (failure) => this.#fail(new Error('Muse protocol failed.', { cause: failure })),
      closed: () => this.#fail(new Error('Muse connection closed.')),
    });
  }

  stop(): Effect.Effect<void> {
    return Effect.promise(() => this.#end(new Error('Muse was stopped.')));
  }

  respond(id: RequestId, result: unknown): void {
    this.#requests.resolve(id, result);
  }

  async #end(reason: Error): Promise<void> {
    const child = this.#child;
    this.#child = null;
    this.#connection?.close(reason);
    this.#connection = null;
    this.#requests.rejectAll(reason.message);
    for (const thread of this.#threads.values()) {
      thread.turn?.over.abort();
      thread.tools?.close();
    }
    this.#threads.clear();
    if (child) await this.#options.processes.end(child);
  }

  #fail(reason: Error): void {
    if (!this.#child) return;
    void this.#end(reason);
    this.emit('exit', reason);
  }

  #redact(text: string): string {
    return redactText([...this.#secrets].reduce((clean, secret) => clean.replaceAll(secret, '[redacted]'), text));
  }

  get #muse(): MuseConnection {
    if (!this.#connection) throw new Error('Muse is not running.');
    return this.#connection;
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
        throw new RequestTimeoutError('Muse', method);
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
        return this.#initialize(timeoutMs);
      case 'account/read': {
        const { account } = recordOf(await this.#muse.request('account/read', {}));
        const { email, type } = recordOf(account);
        if (!isDynamicRecord(account)) return { account: null, requiresOpenaiAuth: true };
        return {
          account: { type: isString(type) ? type : 'muse', ...(isString(email) && { email }) },
          requiresOpenaiAuth: false,
        };
      }
      case 'account/rateLimits/read':
        return { rateLimits: null, rateLimitsByLimitId: null };
      case 'model/list': {
        const { models } = recordOf(await this.#muse.request('model/list', {}));
        return { data: recordsIn(models).map(listedModel) };
      }
      case 'thread/start':
      case 'thread/resume':
        return { thread: { id: (await this.#open(params)).id } };
      case 'turn/start':
        return this.#startTurn(params, false, options);
      case 'thread/compact/start':
        return this.#startTurn(params, true, options);
      case 'turn/steer':
        return this.#steer(params, options);
      case 'turn/interrupt':
        return this.#interrupt(params, options);
      default:
        throw new Error(`Muse does not support ${method}.`);
    }
  }

  async #initialize(timeoutMs: number): Promise<object> {
    const params = { clientInfo: { name: 'tevu', version: '1' }, capabilities: { requestedCapabilities: ['sessionMcp'] } };
    const answer = recordOf(
      await this.#muse.request('initialize', params, timeoutMs).catch((failure: unknown) => {
        throw failure instanceof RequestTimeoutError ? new Error(sourceText('error.provider.museStartTimeout')) : failure;
      }),
    );
    if (!this.#connection) throw new Error(sourceText('error.provider.museStartStopped'));
    if (recordOf(answer.schema).version !== 1) throw new Error(sourceText('error.provider.museProtocolVersion'));
    if (answer.sessionDurability === 'ephemeral') throw new Error(sourceText('error.provider.museHistoryRequired'));
    return {};
  }

  // Sessions.

  async #open(params: DynamicRecord): Promise<MuseThread> {
    const { baseInstructions, cwd, developerInstructions = baseInstructions, runtimeWorkspaceRoots: roots, threadId } = params;
    const instructions = isString(developerInstructions) ? developerInstructions : null;
    const known = isString(threadId) ? this.#threads.get(threadId) : undefined;
    if (known) {
      known.instructions = instructions ?? known.instructions;
      return known;
    }
    const { toolBridge } = this.#options;
    const state: { id: string | null } = { id: null };
    const tools = toolBridge
      ? await toolBridge.register(toolNamespaces(params.dynamicTools), (call) => this.#callTool(state.id, call))
      : null;
    const place = { cwd, mcpServers: tools?.servers ?? [] };
    try {
      const answer = isString(threadId)
        ? await this.#muse.command('session/resume', { ...place, sessionId: threadId })
        : await this.#muse.command('session/start', place);
      const { sessionId = threadId } = recordOf(answer);
      if (!isString(sessionId)) throw new Error('Muse opened no session.');
      state.id = sessionId;
      const thread: MuseThread = {
        ...{ id: sessionId, cwd: String(cwd), tools, instructions, instructionsSent: null, turn: null },
        roots: (Array.isArray(roots) ? roots.filter(isString) : []).filter((root) => root !== cwd),
      };
      this.#threads.set(sessionId, thread);
      return thread;
    } catch (failure) {
      tools?.close();
      if (isString(threadId) && failure instanceof AppServerError)
        throw new MissingProviderSessionError(`Muse session not found: ${threadId}`);
      throw failure instanceof AppServerError && failure.code === -32_000
        ? new ProviderSignInError(this.#options.signInMessage)
        : failure;
    }
  }

  #threadOf(params: DynamicRecord): MuseThread {
    const thread = this.#threads.get(String(params.threadId));
    if (!thread) throw new MissingProviderSessionError(`Muse session not found: ${params.threadId}`);
    return thread;
  }

  // Turns.

  async #startTurn(params: DynamicRecord, isCompaction: boolean, { assertDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threadOf(params);
    if (thread.turn) throw new Error(sourceText('error.provider.museBusy'));
    const { id: sessionId, instructions } = thread;
    const { effort, model } = params;
    if (isString(model) && model !== '' && model !== 'default') {
      await this.#muse.command('session/setModel', { sessionId, model: { modelId: model, providerId: 'meta' } });
    }
    const isNew = instructions !== null && instructions !== thread.instructionsSent;
    const input = [...(isNew ? [{ type: 'text', text: instructions }] : []), ...recordsIn(params.input)];
    const id = this.#muse.mintCommandId();
    const turn: MuseTurn = { id, isCompaction, items: new Map(), told: new Map(), isStopped: false, over: new AbortController() };
    const begin = () => {
      assertDispatch?.();
      thread.turn = turn;
      if (!isCompaction) thread.instructionsSent = instructions;
      this.emit('notification', { method: 'turn/started', params: { threadId: sessionId, turn: { id, status: 'inProgress' } } });
    };
    const work = isCompaction
      ? this.#muse.command('session/compact', { sessionId }, id, begin)
      : this.#muse.command(
          'turn/start',
          {
            ...{ sessionId, input, workspaceRoots: [thread.cwd, ...thread.roots], ifBusy: 'queue' },
            ...(isString(effort) && { reasoningEffort: effort }),
          },
          id,
          begin,
        );
    const answer = recordOf(
      await work.catch((failure: unknown) => {
        if (thread.turn === turn) this.#finish(thread, 'failed');
        throw failure;
      }),
    );
    if (isCompaction && answer.status !== 'accepted') {
      this.#finish(thread, 'failed');
      throw new Error(sourceText('error.provider.museCompactRejected'));
    }
    if (!isCompaction && answer.turnId !== id) {
      const failure = new Error(sourceText('error.provider.museTurnMismatch'));
      this.#fail(failure);
      throw failure;
    }
    return { turn: { id, status: 'inProgress' } };
  }

  async #steer(params: DynamicRecord, { assertDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threadOf(params);
    const check = () => {
      if (thread.turn?.id !== params.expectedTurnId) throw new Error('The turn has ended.');
      assertDispatch?.();
    };
    const steering = { sessionId: thread.id, turnId: params.expectedTurnId, input: recordsIn(params.input) };
    await this.#muse.command('turn/steer', steering, undefined, check);
    return { turnId: params.expectedTurnId };
  }

  async #interrupt(params: DynamicRecord, { assertDispatch, interruptDispatch }: ProviderRequestOptions): Promise<object> {
    const thread = this.#threads.get(String(params.threadId));
    const turn = thread?.turn;
    if (!thread || !turn || turn.id !== params.turnId) return {};
    await this.#muse.command('turn/cancel', { sessionId: thread.id, turnId: turn.id }, undefined, () => {
      (interruptDispatch?.assertAllowed ?? assertDispatch)?.();
      turn.isStopped = true;
      interruptDispatch?.onSent?.();
    });
    return {};
  }

  endThreads(threadIds: readonly string[]): Effect.Effect<void, ProviderClientOperationError> {
    const end = async (id: string): Promise<void> => {
      const thread = this.#threads.get(id);
      if (!thread) return;
      const { turn } = thread;
      const work = turn ? this.#muse.command('turn/cancel', { sessionId: id, turnId: turn.id }).catch(() => {}) : null;
      if (work) await Promise.race([work, delay(END_WAIT_MS, null, { ref: false })]);
      this.#threads.delete(id);
      turn?.over.abort();
      thread.tools?.close();
    };
    return Effect.tryPromise({
      try: async () => {
        await Promise.all(threadIds.map(end));
      },
      catch: operationError,
    });
  }

  #finish(thread: MuseThread, status: ProviderTurnStatus): void {
    const { turn } = thread;
    if (!turn) return;
    thread.turn = null;
    if (status === 'failed' && !turn.isCompaction) thread.instructionsSent = null;
    turn.over.abort();
    this.emit('notification', { method: 'turn/completed', params: { threadId: thread.id, turn: { id: turn.id, status } } });
  }

  // What Muse tells.

  #hear(method: string, params: DynamicRecord): void {
    const thread = this.#threads.get(String(params.sessionId));
    if (!thread) return;
    if (method.startsWith('item/')) {
      const item = readMuseItem(params.item);
      if (item) this.#publish(thread, item);
    } else if (method === 'turn/completed') this.#turnCompleted(thread, params);
    else if (method === 'approval/request') void this.#askApproval(thread, recordOf(params.approval ?? params));
    else if (method === 'userInput/request') void this.#askInput(thread, recordOf(params.userInput ?? params));
  }

  #turnCompleted(thread: MuseThread, { error, status, turn, turnId }: DynamicRecord): void {
    const ended = recordOf(turn);
    const id = ended.id ?? turnId;
    const current = thread.turn;
    if (!current || (id !== undefined && id !== current.id && !current.isCompaction)) return;
    const result = current.isStopped ? 'interrupted' : turnStatus(ended.status ?? status);
    const { message } = recordOf(ended.error ?? error);
    if (result === 'failed' && isString(message)) {
      const failure = { threadId: thread.id, turnId: current.id, message: this.#redact(message) };
      this.emit('notification', { method: 'error', params: failure });
    }
    this.#finish(thread, result);
  }

  #publish(thread: MuseThread, item: MuseItem): void {
    const { turn } = thread;
    if (!turn || (item.turnId !== undefined && item.turnId !== turn.id && !turn.isCompaction)) return;
    const known = turn.items.get(item.itemId);
    if (known && known.revision >= item.revision) return;
    turn.items.set(item.itemId, item);
    const isGrowing = item.status === 'inProgress';
    const place = { threadId: thread.id, turnId: turn.id };
    const shown = museThreadItem(fieldsOf(item, (text) => (isGrowing ? this.#growing.shown(text) : this.#redact(text))));
    if (!isGrowing) {
      this.emit('notification', { method: 'item/completed', params: { ...place, item: shown } });
      return;
    }
    // Muse sends the whole answer each time; the chat gets what is new.
    const text = shown.type === 'agentMessage' && isString(shown.text) ? shown.text : null;
    const told = turn.told.get(item.itemId);
    if (text !== null) turn.told.set(item.itemId, text);
    if (text === null || told === undefined || !text.startsWith(told)) {
      this.emit('notification', { method: 'item/started', params: { ...place, item: shown } });
    } else if (text.length > told.length) {
      const delta = text.slice(told.length);
      this.emit('notification', { method: 'item/agentMessage/delta', params: { ...place, itemId: item.itemId, delta } });
    }
  }

  // What Muse asks.

  async #ask(thread: MuseThread, method: string, params: object, signal?: AbortSignal): Promise<unknown> {
    const { turn } = thread;
    if (!turn) throw new Error('No turn of this session is running.');
    const signals = signal ? [signal, turn.over.signal] : [turn.over.signal];
    return this.#requests.call(method, { ...params, threadId: thread.id, turnId: turn.id }, AbortSignal.any(signals));
  }

  async #callTool(
    sessionId: string | null,
    { arguments: given, callId, namespace, signal, tool }: BridgedCall,
  ): Promise<ToolResult> {
    const thread = sessionId === null ? undefined : this.#threads.get(sessionId);
    if (!thread) throw new Error('The session is closed.');
    return (await this.#ask(thread, 'item/tool/call', { callId, namespace, tool, arguments: given }, signal)) as ToolResult;
  }

  async #askApproval(
    thread: MuseThread,
    { approvalId, availableChoices, currentRequirementId, subject }: DynamicRecord,
  ): Promise<void> {
    const { command, kind, path } = recordOf(subject);
    const reason = isString(path) ? path : kind;
    const asked = {
      command: isString(command) ? command : null,
      cwd: thread.cwd,
      reason,
      ...(this.#options.isConfined && { withinReach: true }),
    };
    const reply = this.#options.toolBridge
      ? recordOf(await this.#ask(thread, 'item/commandExecution/requestApproval', asked).catch(() => null))
      : {};
    const choices = recordsIn(availableChoices);
    const isAccepted = reply.decision === 'accept' || reply.decision === 'approved';
    const choice = isAccepted
      ? choices.find(({ decision, scope }) => decision === 'approved' && scope === 'once')
      : (choices.find(({ decision }) => decision === 'denied') ?? choices.find(({ decision }) => decision === 'abort'));
    if (!choice) {
      this.emit('diagnostic', sourceText('error.provider.museApprovalUnavailable'));
      return;
    }
    const decided = { sessionId: thread.id, approvalId, requirementId: currentRequirementId, choiceId: choice.choiceId };
    await this.#connection
      ?.command('approval/decide', decided)
      .catch((failure: unknown) => this.emit('diagnostic', asError(failure).message));
  }

  async #askInput(thread: MuseThread, { questions, userInputId }: DynamicRecord): Promise<void> {
    const asked = recordsIn(questions);
    const shown = asked.map((question) => ({
      ...question,
      isOther: true,
      isSecret: isSecretField([question.id, question.header, question.question].filter(isString).join(' '), {}),
    }));
    const reply = recordOf(await this.#ask(thread, 'item/tool/requestUserInput', { questions: shown }).catch(() => null));
    const answers = asked.map((question) => {
      const { answers: texts } = recordOf(ownValue(recordOf(reply.answers), String(question.id)));
      return museAnswer(question, Array.isArray(texts) ? texts.filter(isString) : []);
    });
    const answered = { sessionId: thread.id, userInputId, answers };
    await this.#connection
      ?.command('userInput/answer', answered)
      .catch((failure: unknown) => this.emit('diagnostic', asError(failure).message));
  }

  // History.

  readHistory(
    { threadId }: HistoryRequest,
    consume: (fragment: HistoryFragment) => Effect.Effect<boolean, unknown>,
  ): Effect.Effect<void, ProviderClientOperationError> {
    const read = async () => {
      const statuses = new Map<string, ProviderTurnStatus>();
      const items = await this.#history(threadId, statuses);
      const turns = Map.groupBy(items, ({ turnId = '' }) => turnId);
      for (const [turnId, ofTurn] of [...turns].reverse()) {
        if (turnId === '') continue;
        const shown = ofTurn.map((item) => museThreadItem(fieldsOf(item, (text) => this.#redact(text))));
        const fragment = { turnId, items: shown, complete: true, status: statuses.get(turnId) ?? 'interrupted' };
        if (!(await Effect.runPromise(consume(fragment)))) return;
      }
    };
    return Effect.tryPromise({ try: read, catch: operationError });
  }

  async #history(sessionId: string, statuses: Map<string, ProviderTurnStatus>): Promise<MuseItem[]> {
    const { history, session } = recordOf(await this.#muse.request('session/read', { sessionId, excludeItems: false }));
    const { id = sessionId, sessionId: owner = id } = recordOf(session);
    if (owner !== sessionId) throw new Error(sourceText('error.provider.museHistoryOwner'));
    if (!isDynamicRecord(history)) throw new Error(sourceText('error.provider.museHistoryMissing'));
    const items = new Map<string, MuseItem>();
    const seen = new Set<unknown>();
    let cursor: unknown;
    do {
      seen.add(cursor);
      const place = { sessionId, limit: PAGE, direction: 'forward', ...(cursor !== undefined && { cursor }) };
      const page = recordOf(await this.#muse.request('view/page', place));
      for (const { method, params, type = method } of recordsIn(page.events)) {
        const { item, sessionId: of, status, turn, turnId } = recordOf(params);
        if (of !== sessionId) throw new Error(sourceText('error.provider.museHistoryMismatch'));
        const ended = recordOf(turn);
        if (type === 'turn/completed') statuses.set(String(ended.id ?? turnId), turnStatus(ended.status ?? status));
        const read = String(type).startsWith('item/') ? readMuseItem(item) : null;
        if (read && (items.get(read.itemId)?.revision ?? -1) < read.revision) items.set(read.itemId, read);
      }
      cursor = page.nextCursor ?? undefined;
      if (cursor !== undefined && seen.has(cursor)) throw new Error(sourceText('error.provider.museHistoryStalled'));
    } while (cursor !== undefined);
    return [...items.values()];
  }
}

const listedModel = ({ displayName, id, modelId = id, name = displayName }: DynamicRecord): object => ({
  model: String(modelId),
  displayName: isString(name) ? name : String(modelId),
  description: '',
  defaultReasoningEffort: 'medium',
  supportedReasoningEfforts: ['low', 'medium', 'high'].map((reasoningEffort) => ({ reasoningEffort })),
});
