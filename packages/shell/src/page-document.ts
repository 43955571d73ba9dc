import type { PageReceiver } from './page-bridge-part.ts';
import { type JoiningOptions, PageQueue } from './page-queue.ts';
import type { DevToolsSession } from './pipe.ts';
import type { RemoteObject } from './protocol.ts';

/** A batch keeps a busy page responsive between its pieces of work, and the main process between its own. */
const LONGEST_BATCH = 262_144;

/**
 * One loaded document of a page, and the messages on their way to it. They arrive in order. One batch travels at a time, and
 * what comes meanwhile waits in the queue, where events can join each other.
 */
export class PageDocument {
  readonly origin: string;
  readonly #session: DevToolsSession;
  readonly #receiver: Promise<string>;
  readonly #queue = new PageQueue();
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
    this.#queue.clear();
  }

  /** `received` is called once the document has the message, or is gone. */
  post(message: string, options: { readonly subject?: string | undefined; readonly received?: () => void } = {}): void {
    this.#queue.add(message, options);
    this.#start();
  }

  /** `write` is called when the event is sent. */
  postJoining<Value>(value: Value, options: JoiningOptions<Value>, write: (value: Value) => string): void {
    this.#queue.addJoining(value, options, write);
    this.#start();
  }

  #start(): void {
    if (this.#gone) this.#queue.clear();
    if (this.#sending || this.#queue.isEmpty) return;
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
      while (!this.#queue.isEmpty) {
        const { texts, received } = this.#queue.take(LONGEST_BATCH);
        try {
          await this.#deliver(`[${texts.join(',')}]`);
        } finally {
          received();
        }
      }
    } catch {
      this.leave();
    } finally {
      this.#sending = false;
    }
  }

  /** A long message travels in pieces, or writing it would hold up the main process. */
  async #deliver(batch: string): Promise<void> {
    let start = 0;
    for (; batch.length - start > 2 * LONGEST_BATCH; start += LONGEST_BATCH) {
      await this.call('collect', batch.slice(start, start + LONGEST_BATCH));
    }
    await this.call('receive', batch.slice(start));
  }
}
