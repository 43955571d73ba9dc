/**
 * All agent programs that a person added, as one client. Each program runs once for each folder that a thread needs, and once to list
 * its models. Every id that leaves this client names the program, so that the next request finds it again.
 */
import { createHash } from 'node:crypto';
import { isAgentModel, type ProviderId } from '@tevu/contracts/agents';
import { CUSTOM_AGENT_DEFAULT_MODEL, customAgentIdOfModel } from '@tevu/contracts/custom-models';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { ClientEmitter } from '../client-emitter.ts';
import {
  type AgentProviderClient,
  type HistoryFragment,
  type HistoryRequest,
  type ProgramRequest,
  ProviderClientOperationError,
  type ProviderNotification,
  type ProviderRequestOptions,
} from '../contract.ts';
import { MissingProviderSessionError } from '../provider-failures.ts';

/** A program as it is started: see the store of custom agents. */
export interface RunnableAgent {
  readonly id: string;
  readonly name: string;
  readonly command: string;
  readonly args: readonly string[];
  readonly env: readonly { readonly name: string; readonly value: string }[];
}
export interface CustomAgentsClientOptions {
  readonly agents: () => readonly RunnableAgent[];
  /** The program's file; null when there is none. It throws for arguments that cannot be passed safely. */
  readonly resolve: (agent: RunnableAgent) => Promise<string | null>;
  /** A client that is not started. Without a folder it only lists models. */
  readonly createChild: (agent: RunnableAgent, executable: string, folder: string | null) => AgentProviderClient;
}

const asError = (failure: unknown): Error => (failure instanceof Error ? failure : new Error(String(failure)));
const operationError = (failure: unknown) =>
  failure instanceof ProviderClientOperationError ? failure : new ProviderClientOperationError({ cause: asError(failure) });
const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const unknownSession = (id: unknown) => new MissingProviderSessionError(`Custom agent session not found: ${String(id)}`);

const folderTag = (folder: string): string => createHash('sha256').update(folder).digest('hex').slice(0, 12);
const prefixOf = (agentId: string, folder: string): string => `${agentId}:${folderTag(folder)}:`;
const sessionAgent = (threadId: unknown): string | null =>
  (isString(threadId) && /^([a-z0-9-]+):[0-9a-f]{12}:./.exec(threadId)?.[1]) || null;
const ownSessionId = (threadId: string): string => threadId.split(':').slice(2).join(':');

/** The parameters as the program itself takes them. */
export const forChild = ({ model, ...params }: DynamicRecord, ownId: string | null): DynamicRecord => {
  const own = isString(model) ? model.slice(model.indexOf('/') + 1) : '';
  return {
    ...params,
    ...(ownId !== null && { threadId: ownId }),
    ...(own !== '' && own !== CUSTOM_AGENT_DEFAULT_MODEL && { model: own }),
  };
};

export const routedModels = (
  { id, name }: Pick<RunnableAgent, 'id' | 'name'>,
  listed: readonly DynamicRecord[],
): DynamicRecord[] => {
  if (listed.length === 0) return [{ model: `${id}/${CUSTOM_AGENT_DEFAULT_MODEL}`, displayName: name }];
  return listed.flatMap((entry) => {
    const own = isString(entry.model) ? entry.model.trim() : '';
    const model = `${id}/${own}`;
    const label = isString(entry.displayName) && entry.displayName !== '' ? entry.displayName : own;
    return own === '' || !isAgentModel(model) ? [] : [{ ...entry, model, displayName: `${name}/${label}` }];
  });
};

export class CustomAcpAgentsClient extends ClientEmitter implements AgentProviderClient {
  readonly provider: ProviderId = 'acp';
  readonly contextCompaction = 'handoff';
  readonly offersSessionSettings = true;
  readonly #options: CustomAgentsClientOptions;
  readonly #children = new Map<string, Promise<AgentProviderClient>>();
  readonly #started = new Set<AgentProviderClient>();
  /** Each program numbers its questions itself. */
  readonly #asked = new Map<RequestId, { readonly child: AgentProviderClient; readonly id: RequestId }>();
  #lastRequest = 0;
  #isRunning = false;

  constructor(options: CustomAgentsClientOptions) {
    super();
    this.#options = options;
  }

  get running(): boolean {
    return this.#isRunning;
  }
  get isEmpty(): boolean {
    return this.#options.agents().length === 0;
  }
  get canReleaseProcess(): boolean {
    return !this.isEmpty && ![...this.#started].some((child) => child.canReleaseProcess === false);
  }

  start(): void {
    this.#isRunning = true;
  }

  stop(): Effect.Effect<void> {
    return Effect.suspend(() => {
      this.#isRunning = false;
      const children = [...this.#started];
      this.#children.clear();
      this.#started.clear();
      this.#asked.clear();
      return Effect.forEach(children, (child) => child.stop(), { concurrency: 'unbounded', discard: true });
    });
  }

  respond(id: RequestId, result: unknown): void {
    const asked = this.#asked.get(id);
    this.#asked.delete(id);
    asked?.child.respond(asked.id, result);
  }

  request<T>(
    method: string,
    params: unknown,
    decode: (value: unknown) => T,
    options?: ProviderRequestOptions,
  ): Effect.Effect<T, ProviderClientOperationError> {
    const given = recordOf(params);
    const answered = (answer: () => Promise<unknown>) =>
      Effect.tryPromise({ try: async () => decode(await answer()), catch: operationError });
    switch (method) {
      case 'initialize':
        return answered(async () => ({}));
      case 'account/read':
        return answered(async () => ({ account: null, requiresOpenaiAuth: false }));
      case 'account/rateLimits/read':
        return answered(async () => ({ rateLimits: null, rateLimitsByLimitId: null }));
      case 'model/list':
        return answered(async () => ({
          data: (await Promise.all(this.#options.agents().map((agent) => this.#modelsOf(agent)))).flat(),
        }));
      default: {
        const child = Effect.tryPromise({ try: () => this.#childFor(given), catch: operationError });
        return Effect.flatMap(child, ({ client, prefix }) => {
          const ownId = isString(given.threadId) ? ownSessionId(given.threadId) : null;
          const routed = (value: unknown) => decode(withRoutedThread(value, prefix));
          return client.request(method, forChild(given, ownId), routed, options);
        });
      }
    }
  }

  endThreads(threadIds: readonly string[]): Effect.Effect<void, ProviderClientOperationError> {
    return Effect.forEach(
      [...this.#started],
      (child) => child.endThreads(threadIds.filter((id) => sessionAgent(id) !== null).map(ownSessionId)),
      { concurrency: 'unbounded', discard: true },
    );
  }

  async #modelsOf(agent: RunnableAgent): Promise<DynamicRecord[]> {
    // A program that cannot be started now must not take the models of the others away.
    const list = async (): Promise<DynamicRecord[]> => {
      const child = await this.#child(agent.id, null);
      const { data } = await Effect.runPromise(child.request('model/list', {}, recordOf));
      return Array.isArray(data) ? data.filter(isDynamicRecord) : [];
    };
    return list().then(
      (listed) => routedModels(agent, listed),
      (failure: unknown) => {
        this.emit('diagnostic', `${agent.name}: ${asError(failure).message}`);
        return [];
      },
    );
  }

  async #childFor({
    cwd,
    model,
    threadId,
  }: DynamicRecord): Promise<{ readonly client: AgentProviderClient; readonly prefix: string }> {
    const wanted = isString(model) && model !== '' ? customAgentIdOfModel(model) : null;
    const agentId = threadId === undefined ? wanted : sessionAgent(threadId);
    // The person moved the chat to another program, which knows nothing of this session.
    if (agentId === null || (wanted !== null && wanted !== agentId)) throw unknownSession(threadId);
    const prefix = isString(threadId) ? threadId.split(':').slice(0, 2).concat('').join(':') : null;
    const known = prefix === null ? undefined : this.#children.get(prefix);
    if (known && prefix !== null) return { client: await known, prefix };
    if (!isString(cwd) || cwd === '') throw unknownSession(threadId);
    const own = prefixOf(agentId, cwd);
    if (prefix !== null && prefix !== own) throw unknownSession(threadId);
    return { client: await this.#child(agentId, cwd), prefix: own };
  }

  /** Two requests that need the same program share one start. */
  #child(agentId: string, folder: string | null): Promise<AgentProviderClient> {
    const key = folder === null ? agentId : prefixOf(agentId, folder);
    const known = this.#children.get(key);
    if (known) return known;
    const start = this.#startChild(agentId, folder, key);
    this.#children.set(key, start);
    start.catch(() => {
      if (this.#children.get(key) === start) this.#children.delete(key);
    });
    return start;
  }

  async #startChild(agentId: string, folder: string | null, key: string): Promise<AgentProviderClient> {
    const agent = this.#options.agents().find(({ id }) => id === agentId);
    if (!agent) throw new Error(sourceText('error.provider.customAgentMissing'));
    const executable = await this.#options.resolve(agent);
    if (executable === null) throw new Error(sourceText('error.provider.customAgentNotFound', { command: agent.command }));
    const child = this.#options.createChild(agent, executable, folder);
    child.on('notification', (notification) => this.emit('notification', withRoutedParams(notification, key)));
    child.on('request', (request) => this.#ask(child, request, key));
    child.on('diagnostic', (line, origin) => this.emit('diagnostic', line, origin));
    child.on('exit', (reason) => this.#childEnded(child, key, folder, reason));
    this.#started.add(child);
    try {
      child.start();
      await Effect.runPromise(child.request('initialize', {}, () => null));
      if (!this.#isRunning) throw new Error('The custom agents were stopped.');
      return child;
    } catch (failure) {
      this.#started.delete(child);
      await Effect.runPromise(child.stop());
      throw failure instanceof ProviderClientOperationError ? failure.cause : failure;
    }
  }

  #ask(child: AgentProviderClient, { id, ...request }: ProgramRequest, prefix: string): void {
    this.#lastRequest += 1;
    const routedId = `${prefix}${this.#lastRequest}`;
    this.#asked.set(routedId, { child, id });
    request.signal?.addEventListener('abort', () => this.#asked.delete(routedId), { once: true });
    this.emit('request', { ...request, id: routedId, params: routedParams(request.params, prefix) });
  }

  /** The runtime replaces this whole client when a program of a thread ends; one that lists models is started again when needed. */
  #childEnded(child: AgentProviderClient, key: string, folder: string | null, reason: Error): void {
    if (!this.#started.delete(child) || !this.#isRunning) return;
    this.#children.delete(key);
    if (folder === null) return;
    this.#isRunning = false;
    for (const other of this.#started) Effect.runFork(other.stop());
    this.#started.clear();
    this.#children.clear();
    this.emit('exit', reason);
  }

  readHistory(
    request: HistoryRequest,
    consume: (fragment: HistoryFragment) => Effect.Effect<boolean, unknown>,
  ): Effect.Effect<void, ProviderClientOperationError> {
    const { cwd, threadId } = request;
    if (cwd === undefined || sessionAgent(threadId) === null) return Effect.void;
    return Effect.flatMap(
      Effect.tryPromise({ try: () => this.#childFor({ threadId, cwd }), catch: operationError }),
      ({ client }) => client.readHistory?.({ ...request, threadId: ownSessionId(threadId) }, consume) ?? Effect.void,
    );
  }
}

const routedParams = (params: unknown, prefix: string): unknown =>
  isDynamicRecord(params) && isString(params.threadId) ? { ...params, threadId: prefix + params.threadId } : params;
const withRoutedParams = (notification: ProviderNotification, prefix: string): ProviderNotification =>
  ({ ...notification, params: routedParams(notification.params, prefix) }) as ProviderNotification;
const withRoutedThread = (answer: unknown, prefix: string): unknown => {
  const { thread } = recordOf(answer);
  return isDynamicRecord(thread) && isString(thread.id)
    ? { ...recordOf(answer), thread: { ...thread, id: prefix + thread.id } }
    : answer;
};
