import type { PageTransport } from '@tevu/contracts/page-transport';
import type { LiftedBytes, liftBytes, placeBytes } from './lifted-bytes.ts';
import type { pageBoundsPart } from './page-bounds-part.ts';
import type { PageKeySettings, pageKeysPart } from './page-keys-part.ts';
import type { Answer, CarriedBytes, Event, MessageFromPage, MessageToPage } from './page-messages.ts';
import type { PageEvent, PageScope } from './page-scope.ts';

export interface PageBridgeSettings {
  /** The name under which the browser offers the way to the main process, and the one under which the page offers the way back. */
  readonly binding: string;
  readonly receiver: string;
  /** Origins of the application's own pages. */
  readonly origins: readonly string[];
  /** Byte arrays above this length travel beside the pipe. */
  readonly longBytes: number;
  readonly keys: PageKeySettings;
}

/** What the main process holds of a page. */
export interface PageReceiver {
  receive(messages: string): void;
  /** A piece of messages that are longer: `receive` gets the last one. */
  collect(piece: string): void;
  /** The file that a path was asked for, given once. */
  takeFile(id: number): object | undefined;
  holdClosing(hold: boolean): void;
  /** Whether the person has just clicked or typed in the page. */
  isUserActive(): boolean;
}

/**
 * The page's end of the bridge. It runs from its own text in every document before the page's code, so it uses nothing but its
 * arguments and the page. In every frame it removes the way to the main process; only the top document of an own origin gets
 * the bridge, and page code never sees more of it than the bridge script exposes.
 */
export function pageBridgePart(
  settings: PageBridgeSettings,
  lift: typeof liftBytes,
  place: typeof placeBytes,
  keepInside: typeof pageBoundsPart,
  browserKeys: typeof pageKeysPart,
  start: (transport: PageTransport) => void,
): void {
  const page = globalThis as unknown as PageScope;
  const post = page[settings.binding] as (text: string) => void;
  delete page[settings.binding];
  if (page.top !== page.self || !settings.origins.includes(page.location.origin)) return;

  const send = (message: MessageFromPage) => post(JSON.stringify(message));
  const calls = new Map<number, { readonly resolve: (value: unknown) => void; readonly reject: (failure: Error) => void }>();
  const listeners = new Map<string, Set<{ readonly call: (...values: readonly unknown[]) => void }>>();
  const files = new Map<number, object>();
  let lastId = 0;

  const call = (message: (id: number) => MessageFromPage) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId;
      calls.set(id, { resolve, reject });
      send(message(id));
    });

  const upload = async (bytes: Uint8Array): Promise<string> => {
    const address = (await call((id) => ({ kind: 'upload', id, size: bytes.length }))) as string;
    const answer = await fetch(address, { method: 'POST', body: bytes as Uint8Array<ArrayBuffer> });
    if (!answer.ok) throw new Error('The bytes did not reach the application.');
    return address;
  };

  const download = async (address: string): Promise<Response> => {
    const answer = await fetch(address);
    if (!answer.ok) throw new Error('The application no longer holds the bytes.');
    return answer;
  };

  const carry = async ({ path, bytes }: LiftedBytes): Promise<CarriedBytes> =>
    bytes.length > settings.longBytes ? { path, address: await upload(bytes) } : { path, text: bytes.toBase64() };

  /** Puts a message's bytes in their places: at once when all came along, else the promise of it. */
  const withBytes = <Message extends Answer | Event>(
    message: Message,
    put: (message: Message, path: CarriedBytes['path'], bytes: Uint8Array) => Message,
  ): Message | Promise<Message> => {
    let whole = message;
    const distant: Promise<void>[] = [];
    for (const { path, text, address } of message.bytes ?? []) {
      if (text !== undefined) whole = put(whole, path, Uint8Array.fromBase64(text));
      else {
        const fetched = download(address!).then((answer) => answer.arrayBuffer());
        distant.push(
          fetched.then((buffer) => {
            whole = put(whole, path, new Uint8Array(buffer));
          }),
        );
      }
    }
    return distant.length === 0 ? whole : Promise.all(distant).then(() => whole);
  };
  const wholeAnswer = (answer: Answer) =>
    withBytes(answer, (message, path, bytes) => ({ ...message, value: place(message.value, path, bytes) }));
  const wholeEvent = (event: Event) =>
    withBytes(event, (message, path, bytes) => {
      place(message.values, path, bytes);
      return message;
    });

  const settle = ({ id, value, error }: Answer): void => {
    const waiting = calls.get(id);
    calls.delete(id);
    if (error === undefined) waiting?.resolve(value);
    else waiting?.reject(new Error(error));
  };
  const settleLater = (id: number, answer: Promise<Answer>): void => {
    answer.then(settle, (failure: Error) => settle({ kind: 'answer', id, error: failure.message }));
  };

  const tell = ({ channel, values }: Event): void => {
    for (const listener of [...(listeners.get(channel) ?? [])]) {
      try {
        listener.call(...values);
      } catch (failure) {
        page.reportError(failure);
      }
    }
  };
  /** Set while an event still fetches its bytes: later events wait for it, so that all arrive in order. */
  let earlierEvent: Promise<void> | null = null;
  const tellInOrder = (event: Event | Promise<Event>): void => {
    if (!earlierEvent && !(event instanceof Promise)) {
      tell(event);
      return;
    }
    const told: Promise<void> = Promise.all([event, earlierEvent])
      .then(([ready]) => tell(ready), page.reportError.bind(page))
      .then(() => {
        if (earlierEvent === told) earlierEvent = null;
      });
    earlierEvent = told;
  };

  const take = (message: MessageToPage): void => {
    if (message.kind === 'event') tellInOrder(wholeEvent(message));
    else {
      const whole = wholeAnswer(message);
      if (whole instanceof Promise) settleLater(message.id, whole);
      else settle(whole);
    }
  };

  const isUserActive = keepInside(settings.keys.isMac, browserKeys(settings.keys), (address, userGesture) =>
    send({ kind: 'leave', address, userGesture }),
  );
  const preventClosing = (event: PageEvent) => event.preventDefault();
  const pieces: string[] = [];
  const receiver: PageReceiver = {
    receive: (rest) => {
      const messages = pieces.splice(0).join('') + rest;
      for (const message of JSON.parse(messages) as readonly MessageToPage[]) take(message);
    },
    collect: (piece) => {
      pieces.push(piece);
    },
    takeFile: (id) => {
      const file = files.get(id);
      files.delete(id);
      return file;
    },
    holdClosing: (hold) => {
      if (hold) page.addEventListener('beforeunload', preventClosing);
      else page.removeEventListener('beforeunload', preventClosing);
    },
    isUserActive,
  };
  Object.defineProperty(page, settings.receiver, {
    configurable: true,
    get: () => {
      delete page[settings.receiver];
      return receiver;
    },
  });

  send({ kind: 'hello' });
  start({
    request: async (channel, ...values) => {
      const lifted: LiftedBytes[] = [];
      const plain = lift(values, lifted) as readonly unknown[];
      const bytes = lifted.length > 0 ? await Promise.all(lifted.map(carry)) : undefined;
      return call((id) => ({ kind: 'request', id, channel, values: plain, bytes }));
    },
    listen: (channel, listener) => {
      const registered = listeners.get(channel) ?? new Set();
      listeners.set(channel, registered);
      const entry = { call: listener };
      registered.add(entry);
      return () => registered.delete(entry);
    },
    pathForFile: (file) =>
      call((id) => {
        files.set(id, file);
        return { kind: 'path', id };
      }) as Promise<string>,
  });
}
