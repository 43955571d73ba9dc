/** The serve mode of Muse: JSON-RPC messages as lines over its standard streams. Commands that change a session carry an id of ours. */
import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { AppServerError, RequestTimeoutError } from '../contract.ts';
import { LineTooLongError, PROVIDER_LINE_LIMIT_BYTES } from '../json-lines.ts';

const NEWLINE = 0x0a;

export interface MuseConnectionHandlers {
  readonly notification: (method: string, params: DynamicRecord) => void;
  readonly protocolError: (failure: Error) => void;
  readonly closed: (reason: Error) => void;
}
interface Waiting {
  readonly resolve: (result: unknown) => void;
  readonly reject: (failure: Error) => void;
}

/** They are told again as notifications are: the answer comes as a command of its own. */
const ACKNOWLEDGED = ['approval/request', 'userInput/request'];

export class MuseConnection {
  readonly #child: ChildProcessWithoutNullStreams;
  readonly #handlers: MuseConnectionHandlers;
  /**
   * Requests still without an answer, by their id. An entry leaves through settle, whether by
   * answer, timeout, failed write or close, so an answer that comes after its timeout finds
   * nothing here and is dropped.
   */
  readonly #waiting = new Map<number, Waiting>();
  #lastId = 0;
  /**
   * The bytes since the last newline. They stay bytes until the line is whole, because a chunk may
   * end in the middle of a UTF-8 character.
   */
  #held: Buffer[] = [];
  #heldBytes = 0;
  #isClosed = false;

  constructor(child: ChildProcessWithoutNullStreams, handlers: MuseConnectionHandlers) {
    this.#child = child;
    this.#handlers = handlers;
    child.stdout.on('data', (chunk: Buffer) => this.#read(chunk));
    // A failing process can raise both events. The first one to reach #end gives the reason, and
    // the second finds the connection closed.
    child.once('error', (cause) => this.#end(cause));
    child.once('exit', () => this.#end(new Error('Muse connection closed.')));
  }

  mintCommandId(): string {
    return randomUUID();
  }

  /**
   * A caller that passes its own commandId knows it before the answer comes. It is spread last and
   * so wins over a commandId in params. No timeout is set: the promise waits for an answer or for
   * the end of the connection.
   */
  command(
    method: string,
    params: DynamicRecord,
    commandId: string = this.mintCommandId(),
    assertDispatch?: () => void,
  ): Promise<unknown> {
    return this.request(method, { ...params, commandId }, undefined, assertDispatch);
  }

  /**
   * assertDispatch runs right before the write. If it throws, nothing is sent and the promise
   * rejects with what it threw.
   */
  request(method: string, params: DynamicRecord, timeoutMs?: number, assertDispatch?: () => void): Promise<unknown> {
    return new Promise((resolve, reject) => {
      this.#lastId += 1;
      const id = this.#lastId;
      const settle = (how: () => void) => {
        clearTimeout(timer);
        this.#waiting.delete(id);
        how();
      };
      const late = () => settle(() => reject(new RequestTimeoutError('Muse', method)));
      const timer = timeoutMs === undefined ? undefined : setTimeout(late, timeoutMs);
      // The entry stands before the write, so that an answer has something to find and a failed
      // write is cleaned up by the same settle.
      this.#waiting.set(id, {
        resolve: (result) => settle(() => resolve(result)),
        reject: (failure) => settle(() => reject(failure)),
      });
      try {
        assertDispatch?.();
        this.#write({ jsonrpc: '2.0', id, method, params });
      } catch (failure) {
        settle(() => reject(failure));
      }
    });
  }

  /** What waits fails. The caller ends the process. */
  close(reason = new Error('Muse was stopped.')): void {
    // Set before the rejections, so that a request made in response to one fails in #write.
    this.#isClosed = true;
    // Looped over a copy, as each reject deletes its own entry from the map.
    for (const { reject } of [...this.#waiting.values()]) reject(reason);
  }

  #write(message: object): void {
    if (this.#isClosed) throw new Error('Muse is not running.');
    this.#child.stdin.write(`${JSON.stringify(message)}\n`);
  }

  #end(reason: Error): void {
    // After a close() by the caller the exit of the process is not told: handlers.closed hears
    // only of an end that came by itself.
    if (this.#isClosed) return;
    this.close(reason);
    this.#handlers.closed(reason);
  }

  #read(chunk: Buffer): void {
    let start = 0;
    // One chunk may hold several lines or part of one. With '{"a":' and then '1}\n{' the first
    // chunk is held, the second completes '{"a":1}', and '{' is held for the next.
    for (let end = chunk.indexOf(NEWLINE); end >= 0; end = chunk.indexOf(NEWLINE, start)) {
      const line = Buffer.concat([...this.#held, chunk.subarray(start, end)]).toString('utf8');
      this.#held = [];
      this.#heldBytes = 0;
      start = end + 1;
      if (line.trim() !== '') this.#hear(line);
    }
    if (start === chunk.length) return;
    this.#held.push(chunk.subarray(start));
    this.#heldBytes += chunk.length - start;
    if (this.#heldBytes > PROVIDER_LINE_LIMIT_BYTES) this.#handlers.protocolError(new LineTooLongError('Muse'));
  }

  #hear(line: string): void {
    let message: unknown;
    try {
      message = JSON.parse(line);
    } catch (cause) {
      this.#handlers.protocolError(new Error('Muse protocol failed.', { cause }));
      return;
    }
    if (!isDynamicRecord(message) || this.#isClosed) return;
    const { error, id, method, params, result } = message;
    // No method means an answer to a request of ours. An id that nobody waits for is ignored, and
    // an error without a numeric code gets -1.
    if (!isString(method)) {
      const waiting = isNumber(id) ? this.#waiting.get(id) : undefined;
      if (!isDynamicRecord(error)) waiting?.resolve(result);
      else
        waiting?.reject(
          new AppServerError(isString(error.message) ? error.message : undefined, isNumber(error.code) ? error.code : -1),
        );
      return;
    }
    // Three cases: without an id it is a notification and is passed on; with an id and a listed
    // method it gets an empty result and is passed on too; with another method it gets the
    // JSON-RPC error for an unknown method and the handlers never hear of it.
    const isKnown = id === undefined || ACKNOWLEDGED.includes(method);
    if (id !== undefined) {
      const refusal = { error: { code: -32_601, message: sourceText('error.provider.museRequestUnsupported') } };
      this.#write({ jsonrpc: '2.0', id, ...(isKnown ? { result: {} } : refusal) });
    }
    if (isKnown) this.#handlers.notification(method, isDynamicRecord(params) ? params : {});
  }
}
