/** Drives the app server of Codex: JSON messages over its standard streams, one per line, in the words of the client contract. */
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import type { ProviderId } from '@tevu/contracts/agents';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger } from '../../../core/logger.ts';
import { followLines, spawnChild } from '../../../core/processes/child-process.ts';
import { ClientEmitter } from '../client-emitter.ts';
import {
  type AgentProviderClient,
  AppServerError,
  type HistoryFragment,
  type HistoryRequest,
  ProviderClientOperationError,
  type ProviderRequestOptions,
  RequestTimeoutError,
} from '../contract.ts';
import { JsonLineDecoder, type JsonRpcMessage, LineTooLongError } from '../json-lines.ts';
import { cliSpawnTarget } from '../launch-target.ts';
import { ProgramRequests, type TurnPlace } from '../program-requests.ts';
import { AgentProcessExitError } from '../provider-failures.ts';
import type { ProviderProcesses } from '../provider-processes.ts';
import { CodexFileChanges } from './codex-file-changes.ts';
import { readCodexHistory } from './codex-history.ts';
import { codexNotification } from './codex-notifications.ts';
import { CodexPhases } from './codex-phases.ts';
import { codexQuestion } from './codex-questions.ts';
import { CodexTurnWork } from './codex-turn-work.ts';

const logger = createTevuLogger('codex');

export interface CodexClientOptions {
  readonly executable: string;
  readonly requestTimeoutMs: number;
  readonly processes: ProviderProcesses;
  /** Read at each start of the program, and laid over the application's own environment. */
  readonly environment?: () => NodeJS.ProcessEnv;
  /** Further arguments of the program, made anew at each start. */
  readonly argumentsAtStart?: () => readonly string[];
}

interface WaitingRequest {
  readonly resolve: (result: unknown) => void;
  readonly reject: (cause: Error) => void;
}

const asError = (failure: unknown): Error => (failure instanceof Error ? failure : new Error(String(failure)));
const operationError = (failure: unknown) => new ProviderClientOperationError({ cause: asError(failure) });

const turnPlace = (params: unknown): TurnPlace | null =>
  isDynamicRecord(params) && isString(params.threadId) && isString(params.turnId)
    ? { threadId: params.threadId, turnId: params.turnId }
    : null;
const completedTurn = (params: unknown): TurnPlace | null =>
  isDynamicRecord(params) && isDynamicRecord(params.turn)
    ? turnPlace({ threadId: params.threadId, turnId: params.turn.id })
    : null;

const TOOL_CALL = 'item/tool/call';
/** What the program said last may still be in its pipe. A command that it left running can hold the pipe open for ever. */
const DRAIN_MS = 200;

export class CodexAppServerClient extends ClientEmitter implements AgentProviderClient {
  readonly provider: ProviderId = 'codex';
  readonly contextCompaction = 'turn';
  readonly #options: CodexClientOptions;
  readonly #waiting = new Map<number, WaitingRequest>();
  readonly #programRequests = new ProgramRequests();
  readonly #fileChanges = new CodexFileChanges();
  readonly #turnWork = new CodexTurnWork({
    request: (method, params, decode, options) => this.#send(method, params, decode, options),
    tell: (notification) => this.emit('notification', notification),
  });
  readonly #phases = new CodexPhases();
  /** Turns that were asked to stop, and have not ended yet. */
  readonly #interrupted = new Set<string>();
  #child: ChildProcessWithoutNullStreams | null = null;
  #lastRequestId = 0;
  #isProbing = false;

  constructor(options: CodexClientOptions) {
    super();
    this.#options = options;
  }

  get running(): boolean {
    return this.#child !== null;
  }

  get canReleaseProcess(): boolean {
    return !this.#turnWork.isAtWork;
  }

  start(): void {
    if (this.#child) return;
    const { executable, environment, argumentsAtStart, processes } = this.#options;
    const target = cliSpawnTarget(executable, ['app-server', '--listen', 'stdio://', ...(argumentsAtStart?.() ?? [])]);
    const child = spawnChild(target, { env: { ...process.env, ...environment?.() } });
    processes.register(this.provider, child);
    this.#child = child;
    this.#follow(child);
  }

  #follow(child: ChildProcessWithoutNullStreams): void {
    const decoder = new JsonLineDecoder();
    const handle = (read: () => JsonRpcMessage[]) => {
      try {
        // A listener may stop the program in the middle of a chunk.
        for (const message of read()) if (this.#child === child) this.#handle(message);
      } catch (failure) {
        const { message } = asError(failure);
        this.#fail(child, failure instanceof LineTooLongError ? failure : new Error(`Codex protocol error: ${message}`));
      }
    };
    child.stdout.on('data', (chunk: Buffer) => handle(() => decoder.push(chunk)));

    let lastWords: string | null = null;
    followLines(child.stderr, (line) => {
      lastWords = line;
      this.emit('diagnostic', line);
    });

    let ending: Error | null = null;
    const finish = () => ending && this.#fail(child, ending);
    /** The first reason counts, once the program has been heard to its end. */
    const end = (reason: Error) => {
      if (ending) return;
      ending = reason;
      setTimeout(finish, DRAIN_MS);
    };
    child.once('error', (cause) => this.#fail(child, new AgentProcessExitError('Codex did not start.', { cause })));
    child.stdin.once('error', end);
    child.once('exit', (code, signal) => {
      const how = signal === null ? `code ${code ?? 'unknown'}` : `signal ${signal}`;
      ending = null;
      end(new AgentProcessExitError(`Codex App Server exited with ${how}.`, { detail: lastWords }));
    });
    child.once('close', finish);
  }

  #write(message: object): void {
    if (!this.#child) throw new Error('Codex is not running.');
    this.#child.stdin.write(`${JSON.stringify(message)}\n`);
  }

  request<T>(
    method: string,
    params: unknown,
    decode: (value: unknown) => T,
    options?: ProviderRequestOptions,
  ): Effect.Effect<T, ProviderClientOperationError> {
    const sent = this.#send(method, params, decode, options);
    const turn = method === 'turn/interrupt' ? turnPlace(params) : null;
    if (!turn) return sent;
    return Effect.flatMap(Effect.result(sent), (asked) =>
      Effect.flatMap(this.#turnWork.endTurn(turn), (hasEnded) => {
        // The program has no such turn any more, but it had what the turn left at work.
        if (hasEnded && asked._tag === 'Failure' && asked.failure.cause instanceof AppServerError) {
          return Effect.try({ try: () => decode({}), catch: operationError });
        }
        return Effect.fromResult(asked);
      }),
    );
  }

  endThreads(threadIds: readonly string[]): Effect.Effect<void, ProviderClientOperationError> {
    return this.#turnWork.endThreads(threadIds);
  }

  #send<T>(
    method: string,
    params: unknown,
    decode: (value: unknown) => T,
    { timeoutMs = this.#options.requestTimeoutMs, assertDispatch, interruptDispatch }: ProviderRequestOptions = {},
  ): Effect.Effect<T, ProviderClientOperationError> {
    return Effect.callback((resume) => {
      const child = this.#child;
      const id = ++this.#lastRequestId;
      const forget = () => {
        clearTimeout(timer);
        this.#waiting.delete(id);
      };
      const reject = (cause: unknown) => {
        forget();
        // The turn goes on, and its tools with it.
        if (method === 'turn/interrupt' && cause instanceof AppServerError) this.#interrupted.delete(turnKey(turnPlace(params)));
        resume(Effect.fail(operationError(cause)));
      };
      const resolve = (result: unknown) => {
        forget();
        resume(Effect.try({ try: () => decode(result), catch: operationError }));
      };
      const timer = setTimeout(() => {
        this.#checkWhetherItAnswers(child, timeoutMs);
        reject(new RequestTimeoutError('Codex', method));
      }, timeoutMs);
      this.#waiting.set(id, { resolve, reject });
      try {
        (interruptDispatch?.assertAllowed ?? assertDispatch)?.();
        this.#write({ method, id, params: sentParams(method, params) });
      } catch (cause) {
        reject(cause);
        return;
      }
      if (method === 'turn/interrupt') this.#noteInterruption(params);
      try {
        interruptDispatch?.onSent?.();
      } catch (failure) {
        // The program has the request, so its answer counts.
        logger.error('A listener to a sent request failed.', failure);
      }
      return Effect.sync(forget);
    });
  }

  notify(method: string, params?: unknown): void {
    this.#write({ method, params });
  }

  respond(id: RequestId, result: unknown): void {
    const programId = this.#programRequests.take(id);
    if (programId !== undefined) this.#write({ id: programId, result });
  }

  readHistory(
    request: HistoryRequest,
    consume: (fragment: HistoryFragment) => Effect.Effect<boolean, unknown>,
  ): Effect.Effect<void, ProviderClientOperationError> {
    return readCodexHistory(this, request, consume);
  }

  stop(): Effect.Effect<void> {
    return Effect.suspend(() => {
      const child = this.#child;
      if (!child) return Effect.void;
      this.#release(new Error('Codex was stopped.'));
      return Effect.promise(() => this.#options.processes.end(child));
    });
  }

  #handle(message: JsonRpcMessage): void {
    const { id, method, params } = message;
    if (method === undefined) this.#settle(message);
    else if (id === undefined) this.#hear(method, params);
    else this.#ask({ id, method, params });
  }

  #settle({ id, result, error }: JsonRpcMessage): void {
    const waiting = isNumber(id) ? this.#waiting.get(id) : undefined;
    if (!waiting) return;
    if (isDynamicRecord(error)) {
      const { message, code, data } = error;
      waiting.reject(new AppServerError(isString(message) ? message : undefined, isNumber(code) ? code : undefined, data));
    } else waiting.resolve(result);
  }

  #ask(request: { readonly id: RequestId; readonly method: string; readonly params: unknown }): void {
    const turn = turnPlace(request.params);
    const params = this.#turnWork.inChat(this.#fileChanges.named(request.method, request.params));
    const asked = this.#programRequests.open({ ...request, params }, turn);
    // The program may call a tool before it hears that its turn is to stop.
    if (turn && this.#interrupted.has(turnKey(turn))) this.#programRequests.cancel(turn, TOOL_CALL);
    this.emit('request', asked);
  }

  #hear(method: string, params: unknown): void {
    const turn = method === 'turn/completed' ? completedTurn(params) : null;
    if (turn) {
      this.#interrupted.delete(turnKey(turn));
      this.#programRequests.endTurn(turn);
    }
    this.#fileChanges.hear(method, params);
    const question = codexQuestion(method, params);
    if (question !== null) {
      if (question !== 'told') this.emit('request', question);
      return;
    }
    if (method === 'serverRequest/resolved' && isDynamicRecord(params)) this.#programRequests.endOne(params.requestId);
    for (const notification of this.#phases.follow(codexNotification(method, params))) this.emit('notification', notification);
    this.#turnWork.hear(method, params);
  }

  #noteInterruption(params: unknown): void {
    const turn = turnPlace(params);
    if (!turn) return;
    this.#interrupted.add(turnKey(turn));
    this.#turnWork.noteStop(turn);
    this.#programRequests.cancel(turn, TOOL_CALL);
  }

  /**
   * Some requests wait for the network, so one without an answer says little. A program that does not even read its own
   * configuration takes no new work, whatever it still reports: it is ended, and the runtime starts another.
   */
  #checkWhetherItAnswers(child: ChildProcessWithoutNullStreams | null, timeoutMs: number): void {
    if (!child || child !== this.#child || this.#isProbing || timeoutMs < this.#options.requestTimeoutMs) return;
    this.#isProbing = true;
    const probe = this.#send('config/read', { includeLayers: false }, () => null);
    Effect.runCallback(Effect.result(probe), {
      onExit: (exit) => {
        this.#isProbing = false;
        const failure = exit._tag === 'Success' && exit.value._tag === 'Failure' ? exit.value.failure.cause : null;
        if (failure instanceof RequestTimeoutError) this.#fail(child, new Error(sourceText('error.provider.codexUnresponsive')));
      },
    });
  }

  /** Only the first failure of a program counts, and none of one that was stopped. */
  #fail(child: ChildProcessWithoutNullStreams, reason: Error): void {
    if (this.#child !== child) return;
    this.#release(reason);
    // What the program started may go on without it.
    void this.#options.processes.end(child);
    this.emit('exit', reason);
  }

  #release(reason: Error): void {
    this.#child = null;
    this.#interrupted.clear();
    this.#fileChanges.clear();
    this.#turnWork.clear();
    this.#phases.clear();
    this.#programRequests.endAll();
    for (const { reject } of [...this.#waiting.values()]) reject(reason);
  }
}

const turnKey = (turn: TurnPlace | null): string => JSON.stringify([turn?.threadId, turn?.turnId]);

/** Stored turns are read by pages, so a thread that is resumed need not bring them all. */
const sentParams = (method: string, params: unknown): unknown =>
  method === 'thread/resume' && isDynamicRecord(params) ? { ...params, excludeTurns: true } : params;
