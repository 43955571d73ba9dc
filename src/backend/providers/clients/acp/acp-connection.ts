/** The process of one program that speaks the Agent Client Protocol, and the connection over its standard streams. */
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import type { Transform } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import type { AnyMessage, ClientConnection } from '@agentclientprotocol/sdk';
import { client } from '@agentclientprotocol/sdk';
import type { ProviderId } from '@tevu/contracts/agents';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { createTevuLogger } from '../../../core/logger.ts';
import { followLines, type LaunchTarget, spawnChild } from '../../../core/processes/child-process.ts';
import { createAcpRequestEchoReader } from '../acp-request-echo.ts';
import { LineTooLongError, limitLineLength } from '../json-lines.ts';
import { cliSpawnTarget } from '../launch-target.ts';
import { AgentProcessExitError } from '../provider-failures.ts';
import type { ProviderProcesses } from '../provider-processes.ts';

const logger = createTevuLogger('acp');

export const NOT_RUNNING = 'ACP client is not running.';
const CLOSED = 'ACP connection closed';
const CANCELLED = { code: -32_800, message: 'Request cancelled' };
/** What the program said last may still be in its pipe. A command that it left running can hold the pipe open for ever. */
const DRAIN_MS = 200;
const END_REPORT_WAIT_MS = 1000;

/** What the program sends to the application. `signal` fires when it stops waiting. */
export interface AcpHandlers {
  permission(params: unknown, signal: AbortSignal): Promise<unknown>;
  elicitation(params: unknown, signal: AbortSignal): Promise<unknown>;
  extension(method: string, params: unknown, signal: AbortSignal): Promise<unknown>;
  sessionUpdate(params: unknown): void;
}

/** Tested at the moment when the message is written, whatever waited before it. */
export interface DispatchGuard {
  readonly assertAllowed?: () => void;
  readonly onSent?: () => void;
}

/** A process that is kept to some folders, or has a temporary folder of its own, is started through this. */
export type StartProcess = (
  target: LaunchTarget,
  environment: NodeJS.ProcessEnv,
  spawn: (target: LaunchTarget, environment: NodeJS.ProcessEnv) => ChildProcessWithoutNullStreams,
) => ChildProcessWithoutNullStreams;

export interface AcpConnectionOptions {
  readonly provider: ProviderId;
  readonly executable: string;
  readonly argv: readonly string[];
  readonly processes: ProviderProcesses;
  /** Read at each start, and laid over the application's own environment. */
  readonly environment: () => NodeJS.ProcessEnv;
  readonly start?: StartProcess;
  /** How texts name the program. */
  readonly label: string;
  readonly redact: (text: string) => string;
  /** Lines of the standard error that ask for a sign-in in a terminal. They never reach the log. */
  readonly privateDiagnostic?: RegExp;
  /** Goes over the program's output before anybody reads it. */
  readonly filter?: () => Transform;
  readonly diagnostic: (line: string, origin: string) => void;
  /** The program ended by itself. */
  readonly exit: (reason: Error) => void;
  readonly handlers: AcpHandlers;
}

interface EndReport {
  readonly ending: string;
  readonly detail: string | null;
}
/** Filled once, when the process ends. */
export type ProcessEnd = Promise<EndReport>;

interface Running {
  readonly child: ChildProcessWithoutNullStreams;
  readonly connection: ClientConnection;
  readonly end: PromiseWithResolvers<EndReport>;
}

const NEWLINE = 0x0a;

export class AcpConnection {
  readonly #options: AcpConnectionOptions;
  readonly #guards = new Map<unknown, DispatchGuard & { refusal?: unknown }>();
  #running: Running | null = null;
  #lastEnd: ProcessEnd | null = null;

  constructor(options: AcpConnectionOptions) {
    this.#options = options;
  }

  get running(): boolean {
    return this.#running !== null && this.#running.child.exitCode === null;
  }

  /** Of the current process, or the one that ended last. */
  get ended(): ProcessEnd | null {
    return this.#lastEnd;
  }

  start(): void {
    if (this.#running) return;
    const { argv, environment, executable, processes, provider, start } = this.#options;
    const spawn = (target: LaunchTarget, env: NodeJS.ProcessEnv) => {
      const child = spawnChild(target, { env });
      processes.register(provider, child);
      return child;
    };
    const target = cliSpawnTarget(executable, argv);
    const env = { ...process.env, ...environment() };
    const child = start ? start(target, env, spawn) : spawn(target, env);
    const end = Promise.withResolvers<EndReport>();
    const messages = this.#messages(child);
    const connection = client({ name: 'tevu' })
      .onRequest('session/request_permission', asTheyAre, ({ params, signal }) =>
        this.#options.handlers.permission(params, signal),
      )
      .onRequest('elicitation/create', asTheyAre, ({ params, signal }) => this.#options.handlers.elicitation(params, signal))
      .onRequest('*', ({ method, params, signal }) => this.#options.handlers.extension(method, params, signal))
      .onNotification('*', () => {})
      .connect(messages);
    this.#running = { child, connection, end };
    this.#lastEnd = end.promise;
    this.#follow(this.#running);
  }

  /** Fails with the program's own error, or because there is none. */
  async request(method: string, params: object, signal?: AbortSignal): Promise<unknown> {
    const { agent } = this.#connection();
    return agent.request<unknown, object>(method, params, signal ? { cancellationSignal: signal } : {});
  }

  /** Answers how the turn ended. */
  prompt(params: { readonly sessionId: string; readonly prompt: readonly object[] }, guard: DispatchGuard): Promise<unknown> {
    return this.#guarded(params, guard, () => this.#connection().agent.request<unknown, object>('session/prompt', params));
  }

  cancel(sessionId: string, guard: DispatchGuard = {}): Promise<unknown> {
    const params = { sessionId };
    return this.#guarded(params, guard, () => this.#connection().agent.notify<object>('session/cancel', params));
  }

  /** Ends the program and everything that it started. Nobody is told of an exit. */
  async stop(cleanUp: () => Promise<void> = async () => {}): Promise<void> {
    const running = this.#running;
    this.#running = null;
    this.#lastEnd = null;
    try {
      await cleanUp();
    } finally {
      if (running) {
        running.connection.close();
        await this.#options.processes.end(running.child);
      }
    }
  }

  /** A request that died with its program says so. */
  async explainEnd(failure: unknown, ended: ProcessEnd | null): Promise<unknown> {
    const isOfEnd = failure instanceof Error && (failure.message === CLOSED || failure.message === NOT_RUNNING);
    if (!isOfEnd || ended === null) return failure;
    const report = await Promise.race([ended, delay(END_REPORT_WAIT_MS, null, { ref: false })]);
    if (report === null) return failure;
    const { ending, detail } = report;
    return new AgentProcessExitError(`${this.#options.label} stopped before it answered (${ending}).`, {
      detail,
      cause: failure,
    });
  }

  #connection(): ClientConnection {
    if (!this.#running) throw new Error(NOT_RUNNING);
    return this.#running.connection;
  }

  async #guarded(params: object, guard: DispatchGuard, send: () => Promise<unknown>): Promise<unknown> {
    const entry: DispatchGuard & { refusal?: unknown } = { ...guard };
    this.#guards.set(params, entry);
    try {
      const answer = await send();
      if ('refusal' in entry) throw entry.refusal;
      return answer;
    } catch (failure) {
      throw 'refusal' in entry ? entry.refusal : failure;
    } finally {
      this.#guards.delete(params);
    }
  }

  /** The child's streams as messages. What the program tells of its sessions is heard at once: answers must not overtake it. */
  #messages(child: ChildProcessWithoutNullStreams) {
    const { filter, handlers, label } = this.#options;
    const overflow = () => new LineTooLongError(label);
    const limited = child.stdout.pipe(limitLineLength(overflow));
    const output = filter ? limited.on('error', (failure) => child.stdout.destroy(failure)).pipe(filter()) : limited;
    let reader: ReadableStreamDefaultController<AnyMessage> | null = null;
    const close = () => {
      reader?.close();
      reader = null;
    };
    const read = (line: string) => {
      for (const message of readMessages(line)) {
        if (isDynamicRecord(message) && message.method === 'session/update') handlers.sessionUpdate(message.params);
        else reader?.enqueue(message as AnyMessage);
      }
    };
    const readable = new ReadableStream<AnyMessage>({
      start: (controller) => {
        reader = controller;
        let held: Buffer[] = [];
        output.on('data', (chunk: Buffer) => {
          let start = 0;
          for (let end = chunk.indexOf(NEWLINE); end >= 0; end = chunk.indexOf(NEWLINE, start)) {
            const line = Buffer.concat([...held, chunk.subarray(start, end)]).toString('utf8');
            held = [];
            start = end + 1;
            read(line);
          }
          if (start < chunk.length) held.push(chunk.subarray(start));
        });
        output.once('end', close);
        for (const stream of [limited, output]) stream.on('error', close);
        child.stdout.on('error', close);
      },
      cancel: () => {
        reader = null;
      },
    });
    const writable = new WritableStream<AnyMessage>({
      write: async (message) => {
        const guard = this.#guardOf(message);
        const line = `${JSON.stringify(message)}\n`;
        if (guard) {
          try {
            guard.assertAllowed?.();
            if (!child.stdin.writable) throw new Error(CLOSED);
          } catch (refusal) {
            guard.refusal = refusal;
            if ('id' in message) reader?.enqueue({ jsonrpc: '2.0', id: message.id, error: CANCELLED } as AnyMessage);
            return;
          }
        }
        const written = new Promise<void>((resolve) => {
          child.stdin.write(line, (failure) => {
            if (failure) close();
            resolve();
          });
        });
        try {
          guard?.onSent?.();
        } catch (failure) {
          logger.warn('An ACP turn-start listener failed after the prompt was sent.', failure);
        }
        await written;
      },
    });
    return { readable, writable };
  }

  #guardOf(message: AnyMessage): (DispatchGuard & { refusal?: unknown }) | undefined {
    const { method, params } = message as { readonly method?: string; readonly params?: unknown };
    return method === 'session/prompt' || method === 'session/cancel' ? this.#guards.get(params) : undefined;
  }

  #follow(running: Running): void {
    const { child, end } = running;
    const { diagnostic, label, privateDiagnostic, redact } = this.#options;
    const readEcho = createAcpRequestEchoReader();
    let lastWords: string | null = null;
    followLines(child.stderr, (line) => {
      const echo = readEcho(line);
      if (echo) logger.info('An agent program refused a request.', { program: label, ...echo });
      if (echo !== undefined) return;
      const clean = redact(line);
      if (!privateDiagnostic?.test(line)) lastWords = clean;
      diagnostic(clean, 'stderr');
    });
    const finish = (ending: string, cause?: unknown) => {
      end.resolve({ ending, detail: lastWords });
      if (this.#running !== running) return;
      this.#running = null;
      running.connection.close();
      // What the program started may go on without it.
      void this.#options.processes.end(child);
      this.#options.exit(new AgentProcessExitError(`${label} ended with ${ending}.`, { detail: lastWords, cause }));
    };
    child.once('error', (cause) => finish('a failed start', cause));
    child.once('exit', (code, signal) => {
      const ending = signal === null ? `code ${code ?? 'unknown'}` : `signal ${signal}`;
      const heard = () => finish(ending);
      const timer = setTimeout(heard, DRAIN_MS);
      child.once('close', () => {
        clearTimeout(timer);
        heard();
      });
    });
  }
}

const asTheyAre = (params: unknown): unknown => params;

/** Programs also write notes to their output, and some send several messages as one list, which the protocol does not know. */
const readMessages = (line: string): readonly unknown[] => {
  if (line.trim() === '') return [];
  let value: unknown;
  try {
    value = JSON.parse(line);
  } catch {
    return [];
  }
  const messages = Array.isArray(value) ? value : [value];
  return messages.filter((message) => isDynamicRecord(message) && (isString(message.method) || 'id' in message));
};
