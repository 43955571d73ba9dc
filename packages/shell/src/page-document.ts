import type { PageReceiver } from './page-bridge-part.ts';
import type { DevToolsSession } from './pipe.ts';
import type { RemoteObject } from './protocol.ts';

/** A batch keeps a busy page responsive between its pieces of work. */
const LONGEST_BATCH = 262_144;

/**
 * One loaded document of a page, and the messages on their way to it. They arrive in order. One batch travels at a time, and
 * what comes meanwhile makes up the next, so a slow page gets fewer, longer batches and never a growing pile in the pipe.
 */
export class PageDocument {
  readonly origin: string;
  readonly #session: DevToolsSession;
  readonly #receiver: Promise<string>;
  #waiting: string[] = [];
  #sending = false;
  #gone = false;

  constructor(session: DevToolsSession, origin: string, receiver: Promise<string>) {
    this.#session = session;
    this.origin = origin;
    this.#receiver = receiver;
  }

  get gone(): boolean {
    return this.#gone;
  }

  /** The document was replaced or its page ended: what still waits for it is dropped. */
  leave(): void {
    this.#gone = true;
    this.#waiting = [];
  }

  post(message: string): void {
    if (this.#gone) return;
    this.#waiting.push(message);
    if (this.#sending) return;
    this.#sending = true;
    queueMicrotask(() => void this.#send());
  }

  /** Calls one of the functions that the document offers to the main process. */
  async call<Name extends keyof PageReceiver>(
    name: Name,
    value?: Parameters<PageReceiver[Name]>[0],
    options: { readonly userGesture?: boolean } = {},
  ): Promise<RemoteObject> {
    const { result } = await this.#session.send('Runtime.callFunctionOn', {
      objectId: await this.#receiver,
      functionDeclaration: `function (value) { return this.${name}(value); }`,
      arguments: [{ value }],
      silent: true,
      ...options,
    });
    return result;
  }

  async #send(): Promise<void> {
    try {
      while (this.#waiting.length > 0) await this.call('receive', `[${this.#takeBatch().join(',')}]`);
    } catch {
      this.leave();
    } finally {
      this.#sending = false;
    }
  }

  #takeBatch(): string[] {
    let length = 0;
    const end = this.#waiting.findIndex((message) => {
      length += message.length;
      return length > LONGEST_BATCH;
    });
    return this.#waiting.splice(0, end < 0 ? this.#waiting.length : Math.max(end, 1));
  }
}
