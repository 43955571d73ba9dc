import { randomBytes } from 'node:crypto';
import { ATTACHMENT_LIMITS } from '@tevu/contracts/input-limits';
import { byteSource } from './byte-source.ts';
import { type LiftedBytes, liftBytes, placeBytes } from './lifted-bytes.ts';
import { pageBoundsPart } from './page-bounds-part.ts';
import { type PageBridgeSettings, pageBridgePart } from './page-bridge-part.ts';
import { PageDocument } from './page-document.ts';
import { type PageKeySettings, pageKeysPart } from './page-keys-part.ts';
import type { Answer, CarriedBytes, Event, MessageFromPage } from './page-messages.ts';
import type { EventOptions } from './page-queue.ts';
import type { DevToolsSession } from './pipe.ts';
import type { TransferServer } from './transfer-server.ts';

/** Byte arrays above this length leave the pipe and travel over loopback. */
const LONG_BYTES = 262_144;

/** A request of a page, with its document as the browser process reports it: nothing in it is the page's own word. */
export interface BridgeRequest {
  readonly document: PageDocument;
  readonly channel: string;
  readonly values: readonly unknown[];
}

export interface BridgeOptions {
  readonly script: string;
  readonly origins: readonly string[];
  readonly keys: PageKeySettings;
  readonly transfers: TransferServer;
  readonly onRequest: (request: BridgeRequest) => unknown;
  readonly onLeave: (address: string, userGesture: boolean) => void;
  /** A new document can be spoken to; its own code has not run yet. */
  readonly onDocument: (document: PageDocument) => void;
}

interface PostOptions {
  readonly subject?: string | undefined;
  readonly known?: PromiseWithResolvers<void>;
}

/**
 * Carries requests and events between the main process and one page. Only the top document of an own origin takes part: the
 * browser process says which document sent a message, and what any other sends is never read.
 */
export class Bridge {
  readonly #session: DevToolsSession;
  readonly #options: BridgeOptions;
  readonly #binding = `_${randomBytes(16).toString('hex')}`;
  readonly #receiver = `_${randomBytes(16).toString('hex')}`;
  /** Origins of the page's top documents by their execution context. */
  readonly #contexts = new Map<number, string>();
  readonly #uploads = new Map<string, Promise<Uint8Array>>();
  readonly #givenPaths = new Set<string>();
  #document: PageDocument | null = null;
  #context = 0;

  constructor(session: DevToolsSession, mainFrameId: string, options: BridgeOptions) {
    this.#session = session;
    this.#options = options;
    session.on('Runtime.executionContextCreated', ({ context: { id, origin, auxData } }) => {
      if (auxData.isDefault && auxData.frameId === mainFrameId) this.#contexts.set(id, origin);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      this.#contexts.delete(executionContextId);
      if (executionContextId === this.#context) this.forget();
    });
    session.on('Runtime.executionContextsCleared', () => {
      this.#contexts.clear();
      this.forget();
    });
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
      if (name === this.#binding) this.#receive(executionContextId, payload);
    });
    session.onDetached(() => this.forget());
  }

  /** The document that can be spoken to, if the page has one now. */
  get document(): PageDocument | null {
    return this.#document?.gone ? null : this.#document;
  }

  async install(): Promise<void> {
    await Promise.all([
      this.#session.send('Runtime.enable'),
      this.#session.send('Runtime.addBinding', { name: this.#binding }),
      this.#session.send('Page.addScriptToEvaluateOnNewDocument', { source: this.#source() }),
    ]);
  }

  /** Whether the person gave the page this file: the browser told its path, and not the page. */
  wasGiven(path: string): boolean {
    return this.#givenPaths.has(path);
  }

  /** False when the page has no document that could hear it. */
  emit<Value>(channel: string, values: readonly Value[], { subject, joining }: EventOptions<Value> = {}): boolean {
    const { document } = this;
    if (!document) return false;
    const [value] = values;
    if (joining && value !== undefined) {
      const write = (joined: Value) => JSON.stringify({ kind: 'event', channel, values: [joined] } satisfies Event);
      document.postJoining(value, { subject, joining }, write);
    } else this.#post(document, { kind: 'event', channel, values }, { subject });
    return true;
  }

  /** The page's document went away. */
  forget(): void {
    this.#document?.leave();
    this.#document = null;
  }

  #source(): string {
    const settings: PageBridgeSettings = {
      binding: this.#binding,
      receiver: this.#receiver,
      origins: this.#options.origins,
      longBytes: LONG_BYTES,
      keys: this.#options.keys,
    };
    const start = `function (tevuTransport) {\n${this.#options.script}\n}`;
    const helpers = [liftBytes, placeBytes, pageBoundsPart, pageKeysPart];
    return `(${pageBridgePart})(${JSON.stringify(settings)}, ${helpers.join(', ')}, ${start});`;
  }

  #receive(context: number, payload: string): void {
    const origin = this.#contexts.get(context);
    if (origin === undefined || !this.#options.origins.includes(origin)) return;
    const message = readMessage(payload);
    if (!message) return;
    if (message.kind === 'hello') this.#greet(context, origin);
    else if (!this.#document || context !== this.#context) return;
    else if (message.kind === 'leave') this.#options.onLeave(message.address, message.userGesture);
    else void this.#answer(this.#document, message);
  }

  #greet(context: number, origin: string): void {
    const receiver = this.#session
      .send('Runtime.evaluate', { expression: this.#receiver, contextId: context })
      .then(({ result }) => result.objectId ?? Promise.reject(new Error('The page has no receiver.')));
    receiver.catch(() => {});
    this.#document?.leave();
    this.#uploads.clear();
    this.#context = context;
    this.#document = new PageDocument(this.#session, origin, receiver);
    this.#options.onDocument(this.#document);
  }

  async #answer(document: PageDocument, message: Extract<MessageFromPage, { id: number }>): Promise<void> {
    const known = Promise.withResolvers<void>();
    try {
      const value = await this.#valueFor(document, message, known.promise);
      this.#post(document, { kind: 'answer', id: message.id, value }, { known });
    } catch (failure) {
      const error = failure instanceof Error ? failure.message : String(failure);
      this.#post(document, { kind: 'answer', id: message.id, error });
    }
  }

  async #valueFor(
    document: PageDocument,
    message: Extract<MessageFromPage, { id: number }>,
    known: Promise<void>,
  ): Promise<unknown> {
    if (message.kind === 'path') return this.#pathOf(document, message.id);
    if (message.kind === 'upload') return this.#acceptUpload(document, message.size, known);
    let values: unknown = message.values;
    for (const carried of message.bytes ?? []) values = placeBytes(values, carried.path, await this.#bytesOf(carried));
    return this.#options.onRequest({ document, channel: message.channel, values: values as readonly unknown[] });
  }

  async #pathOf(document: PageDocument, id: number): Promise<string> {
    const { objectId } = await document.call('takeFile', id);
    if (objectId === undefined) return '';
    const { path } = await this.#session.send('DOM.getFileInfo', { objectId });
    await this.#session.send('Runtime.releaseObject', { objectId });
    this.#givenPaths.add(path);
    return path;
  }

  #acceptUpload(document: PageDocument, size: number, known: Promise<void>): string {
    if (!Number.isSafeInteger(size) || size < 0 || size > ATTACHMENT_LIMITS.totalBytes) {
      throw new Error('These are too many bytes for one message.');
    }
    const { address, bytes } = this.#options.transfers.accept(size, document.origin, known);
    this.#uploads.set(address, bytes);
    bytes.catch(() => this.#uploads.delete(address));
    return address;
  }

  async #bytesOf({ text, address }: CarriedBytes): Promise<Uint8Array> {
    if (text !== undefined) return Uint8Array.fromBase64(text);
    const bytes = this.#uploads.get(address ?? '');
    this.#uploads.delete(address ?? '');
    if (!bytes) throw new Error('The bytes of this message did not arrive.');
    return bytes;
  }

  /** `known` is kept once the page has the message, and with it the addresses in it. */
  #post(
    document: PageDocument,
    message: Answer | Event,
    { subject, known = Promise.withResolvers<void>() }: PostOptions = {},
  ): void {
    const lifted: LiftedBytes[] = [];
    const content = message.kind === 'answer' ? 'value' : 'values';
    const plain = liftBytes(message.kind === 'answer' ? message.value : message.values, lifted);
    const bytes = lifted.length > 0 ? lifted.map((each) => this.#carry(document, each, known.promise)) : undefined;
    document.post(JSON.stringify({ ...message, [content]: plain, bytes }), { subject, received: known.resolve });
  }

  #carry(document: PageDocument, { path, bytes }: LiftedBytes, known: Promise<void>): CarriedBytes {
    if (bytes.length <= LONG_BYTES) return { path, text: bytes.toBase64() };
    const headers = { 'access-control-allow-origin': document.origin, 'cache-control': 'no-store' };
    return { path, address: this.#options.transfers.offer({ status: 200, headers, source: byteSource(bytes) }, known) };
  }
}

const readMessage = (payload: string): MessageFromPage | null => {
  try {
    return JSON.parse(payload) as MessageFromPage;
  } catch {
    return null;
  }
};
