/** The process of one session of pi. It takes commands as lines of JSON, answers each of them, and tells what it does in between. */
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import type { ProviderId } from '@tevu/contracts/agents';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { followLines, type LaunchTarget } from '../../../core/processes/child-process.ts';
import { RequestTimeoutError } from '../contract.ts';
import { LineTooLongError, PROVIDER_LINE_LIMIT_BYTES } from '../json-lines.ts';
import { AgentProcessExitError } from '../provider-failures.ts';
import type { ProviderProcesses } from '../provider-processes.ts';

const NEWLINE = 0x0a;

export interface PiConnectionOptions {
  readonly provider: ProviderId;
  readonly processes: ProviderProcesses;
  readonly target: LaunchTarget;
  readonly cwd: string;
  readonly environment: NodeJS.ProcessEnv;
  readonly spawn: (target: LaunchTarget, options: { env: NodeJS.ProcessEnv; cwd: string }) => ChildProcessWithoutNullStreams;
  readonly event: (event: DynamicRecord) => void;
  readonly diagnostic: (line: string) => void;
  /** The process ended by itself. */
  readonly ended: (reason: Error) => void;
}
interface Waiting {
  readonly resolve: (data: unknown) => void;
  readonly reject: (failure: Error) => void;
}

export class PiConnection {
  readonly #options: PiConnectionOptions;
  readonly #child: ChildProcessWithoutNullStreams;
  readonly #waiting = new Map<string, Waiting>();
  #held: Buffer[] = [];
  #heldBytes = 0;
  #isClosed = false;

  constructor(options: PiConnectionOptions) {
    const { cwd, diagnostic, environment, processes, provider, spawn, target } = options;
    this.#options = options;
    const child = spawn(target, { env: environment, cwd });
    this.#child = child;
    processes.register(provider, child);
    child.stdout.on('data', (chunk: Buffer) => this.#read(chunk));
    let lastWords: string | null = null;
    followLines(child.stderr, (line) => {
      lastWords = line;
      diagnostic(line);
    });
    child.once('error', (cause) => this.#end(new AgentProcessExitError('pi did not start.', { cause })));
    child.once('exit', (code, signal) => {
      const how = signal === null ? `code ${code ?? 'unknown'}` : `signal ${signal}`;
      this.#end(new AgentProcessExitError(`pi ended with ${how}.`, { detail: lastWords }));
    });
  }

  /** The check runs right before the command is written, and the notice right after it. */
  request(
    command: DynamicRecord,
    { timeoutMs, assertDispatch, onSent }: { timeoutMs?: number; assertDispatch?: () => void; onSent?: () => void } = {},
  ): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const id = randomUUID();
      const timer =
        timeoutMs === undefined
          ? undefined
          : setTimeout(() => settle(() => reject(new RequestTimeoutError('pi', String(command.type)))), timeoutMs);
      const settle = (how: () => void) => {
        clearTimeout(timer);
        this.#waiting.delete(id);
        how();
      };
      this.#waiting.set(id, {
        resolve: (data) => settle(() => resolve(data)),
        reject: (failure) => settle(() => reject(failure)),
      });
      try {
        assertDispatch?.();
        this.write({ ...command, id });
      } catch (failure) {
        settle(() => reject(failure));
        return;
      }
      onSent?.();
    });
  }

  write(message: DynamicRecord): void {
    if (this.#isClosed) throw new Error('pi is not running.');
    this.#child.stdin.write(`${JSON.stringify(message)}\n`);
  }

  /** Ends the process with everything that it started. */
  close(): Promise<void> {
    this.#release(new Error('pi was stopped.'));
    return this.#options.processes.end(this.#child);
  }

  #end(reason: Error): void {
    if (this.#isClosed) return;
    this.#release(reason);
    void this.#options.processes.end(this.#child);
    this.#options.ended(reason);
  }

  #release(reason: Error): void {
    this.#isClosed = true;
    for (const { reject } of [...this.#waiting.values()]) reject(reason);
  }

  #read(chunk: Buffer): void {
    let start = 0;
    for (let end = chunk.indexOf(NEWLINE); end >= 0; end = chunk.indexOf(NEWLINE, start)) {
      const line = Buffer.concat([...this.#held, chunk.subarray(start, end)]).toString('utf8');
      this.#held = [];
      this.#heldBytes = 0;
      start = end + 1;
      this.#hear(line);
    }
    if (start === chunk.length) return;
    this.#held.push(chunk.subarray(start));
    this.#heldBytes += chunk.length - start;
    if (this.#heldBytes > PROVIDER_LINE_LIMIT_BYTES) this.#end(new LineTooLongError('pi'));
  }

  #hear(line: string): void {
    let message: unknown;
    try {
      message = JSON.parse(line);
    } catch {
      return;
    }
    if (!isDynamicRecord(message)) return;
    if (message.type !== 'response') {
      if (!this.#isClosed) this.#options.event(message);
      return;
    }
    const waiting = isString(message.id) ? this.#waiting.get(message.id) : undefined;
    if (message.success === true) waiting?.resolve(message.data);
    else waiting?.reject(new Error(isString(message.error) ? message.error : 'pi refused the command.'));
  }
}
