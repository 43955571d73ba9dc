/**
 * One JSON message per line, from a program whose lines may have any length. Lines are cut at newline bytes before any
 * text is decoded, because no character of UTF-8 holds one, and never more than the limit is kept.
 */
import { Transform } from 'node:stream';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

/** Holds a message with a large picture or a long file. */
export const PROVIDER_LINE_LIMIT_BYTES = 67_108_864;

export class LineTooLongError extends Error {
  override readonly name = 'LineTooLongError';
  constructor(program: string) {
    super(`${program} sent a line that is too long.`);
  }
}

export interface JsonRpcError {
  readonly code?: number;
  readonly message?: string;
  readonly data?: unknown;
}
/** A request has `method` and `id`, a notification `method` alone, a response `id` and its `result` or `error`. */
export interface JsonRpcMessage {
  readonly id?: number | string;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: JsonRpcError;
}

const isId = (value: unknown): value is number | string => isString(value) || typeof value === 'number';
const isJsonRpcMessage = (value: unknown): value is JsonRpcMessage => {
  if (!isDynamicRecord(value)) return false;
  if (isString(value.method)) return value.id === undefined || isId(value.id);
  return value.method === undefined && isId(value.id) && ('result' in value || isDynamicRecord(value.error));
};

const parseMessage = (line: string): JsonRpcMessage => {
  let value: unknown;
  try {
    value = JSON.parse(line);
  } catch (cause) {
    throw new Error(`Invalid JSONL from Codex App Server: ${(cause as Error).message}`, { cause });
  }
  if (!isJsonRpcMessage(value)) throw new Error('Invalid JSON-RPC message from Codex App Server.');
  return value;
};

const NEWLINE = 0x0a;

/** Made anew for each start of the program. After a line that is too long it refuses everything: no later line can be trusted. */
export class JsonLineDecoder {
  readonly #limit: number;
  #held: Buffer[] = [];
  #heldBytes = 0;
  #isOver = false;

  constructor(limit: number = PROVIDER_LINE_LIMIT_BYTES) {
    this.#limit = limit;
  }

  /** The messages that this chunk completed. */
  push(chunk: Buffer | string): JsonRpcMessage[] {
    if (this.#isOver) throw new LineTooLongError('Codex');
    const bytes = typeof chunk === 'string' ? Buffer.from(chunk) : chunk;
    const messages: JsonRpcMessage[] = [];
    let start = 0;
    for (let end = bytes.indexOf(NEWLINE); end >= 0; end = bytes.indexOf(NEWLINE, start)) {
      this.#finishLine(bytes.subarray(start, end), messages);
      start = end + 1;
    }
    if (start < bytes.length) {
      const rest = bytes.subarray(start);
      this.#measure(rest);
      this.#held.push(Buffer.from(rest));
      this.#heldBytes += rest.length;
    }
    return messages;
  }

  /** Also takes what is left without a newline as a line. */
  end(chunk: Buffer | string = ''): JsonRpcMessage[] {
    const messages = this.push(chunk);
    this.#finishLine(Buffer.alloc(0), messages);
    return messages;
  }

  #finishLine(last: Buffer, messages: JsonRpcMessage[]): void {
    this.#measure(last);
    const bytes = this.#held.length === 0 ? last : Buffer.concat([...this.#held, last]);
    this.#forget();
    const line = bytes.toString('utf8').trim();
    if (line !== '') messages.push(parseMessage(line));
  }

  #measure(more: Buffer): void {
    if (this.#heldBytes + more.length <= this.#limit) return;
    this.#forget();
    this.#isOver = true;
    throw new LineTooLongError('Codex');
  }

  #forget(): void {
    this.#held = [];
    this.#heldBytes = 0;
  }
}

/** Passes a stream on as it is, until one of its lines gets too long: then it fails with `overflow`. */
export const limitLineLength = (overflow: () => Error, limit: number = PROVIDER_LINE_LIMIT_BYTES): Transform => {
  let unfinished = 0;
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      const first = chunk.indexOf(NEWLINE);
      const completed = first < 0 ? 0 : unfinished + first;
      // A whole line inside one chunk is shorter than the chunk, and chunks are far below the limit.
      unfinished = first < 0 ? unfinished + chunk.length : chunk.length - chunk.lastIndexOf(NEWLINE) - 1;
      if (Math.max(completed, unfinished) > limit) done(overflow());
      else done(null, chunk);
    },
  });
};
