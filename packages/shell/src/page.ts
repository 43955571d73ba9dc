import { setTimeout as delay } from 'node:timers/promises';
import type { EditCommand } from '@tevu/contracts/app-records';
import { Bridge, type BridgeOptions, type BridgeRequest } from './bridge.ts';
import { guardFrames } from './frame-guard.ts';
import type { PageDocument } from './page-document.ts';
import type { PageKeySettings } from './page-keys-part.ts';
import type { EventOptions } from './page-queue.ts';
import type { PageScope } from './page-scope.ts';
import type { DevToolsSession } from './pipe.ts';
import type { RemoteObject } from './protocol.ts';
import { Subscription } from './subscription.ts';

/** How often a page is asked for a sign of life, and so how long it may be silent before it counts as hung. */
const HANG_MILLISECONDS = 5000;

/** How often a page is told to close before its process is ended. */
const CLOSE_TURNS = 10;
const CLOSE_TURN_MILLISECONDS = 200;

/** A page that begins to load another asks soon after whether it may go. */
const NAVIGATION_MILLISECONDS = 1000;

export interface PageCrash {
  /** The browser's word for it, such as `crashed`, `killed` or `oom`. */
  readonly reason: string;
  readonly exitCode: number;
}

export interface PageOptions extends Pick<BridgeOptions, 'script' | 'origins' | 'keys' | 'transfers'> {
  readonly onRequest: (page: Page, request: BridgeRequest) => unknown;
  readonly onLeave: (page: Page, address: string, userGesture: boolean) => void;
}

/**
 * One page of the application: what it loads, how it is spoken to, and what may happen to it. A page without a window is one of
 * these as it stands; `PageWindow` adds a place on the screen.
 */
export class Page {
  readonly id: string;
  protected readonly session: DevToolsSession;
  readonly #bridge: Bridge;
  readonly #keys: PageKeySettings;
  readonly #loaded = new Subscription<string>();
  readonly #crashed = new Subscription<PageCrash>();
  readonly #hung = new Subscription<void>();
  readonly #responsive = new Subscription<void>();
  readonly #closed = new Subscription<void>();
  readonly #threw = new Subscription<string>();
  #mayClose: (() => boolean) | null = null;
  #isGuarded = false;
  #isClosing = false;
  #navigationStart = Number.NEGATIVE_INFINITY;
  #isAsked = false;
  #isHung = false;
  #isCrashed = false;
  #isClosed = false;

  /** A document has arrived with everything that it loads at once. */
  readonly onLoaded = this.#loaded.subscribe;
  /** The page's process ended. The page stays empty until it is reloaded. */
  readonly onCrashed = this.#crashed.subscribe;
  /** The page has not answered for some seconds. `reload` frees it. */
  readonly onHung = this.#hung.subscribe;
  readonly onResponsive = this.#responsive.subscribe;
  readonly onClosed = this.#closed.subscribe;
  /** A script of the page failed where nothing caught it: the failure with its stack. */
  readonly onException = this.#threw.subscribe;

  constructor(id: string, session: DevToolsSession, options: PageOptions) {
    this.id = id;
    this.session = session;
    this.#keys = options.keys;
    this.#bridge = new Bridge(session, id, {
      ...options,
      onRequest: (request) => options.onRequest(this, request),
      onLeave: (address, userGesture) => options.onLeave(this, address, userGesture),
      onDocument: () => this.arrive(),
    });
    session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
      if (frameId !== id || name !== 'load') return;
      // the browser forgets what a page was allowed while it began
      this.#holdClosing();
      this.#loaded.tell(loaderId);
    });
    const noteNavigation = ({ frameId }: { readonly frameId: string }) => {
      if (frameId === id) this.#navigationStart = performance.now();
    };
    session.on('Page.frameRequestedNavigation', noteNavigation);
    session.on('Page.frameStartedNavigating', noteNavigation);
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      // an application has no browser dialogs; the one that counts asks whether the page may go
      const accept = type === 'beforeunload' && this.#mayLeave();
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    });
    session.on('Runtime.exceptionThrown', ({ exceptionDetails: { text, exception } }) =>
      this.#threw.tell(exception?.description ?? text),
    );
    const watch = setInterval(() => this.#watch(), HANG_MILLISECONDS).unref();
    session.onDetached(() => {
      clearInterval(watch);
      this.#isClosed = true;
      this.#closed.tell();
    });
  }

  get isClosed(): boolean {
    return this.#isClosed;
  }

  /** The document that can be spoken to. None while there is none of the application's own. */
  get document(): PageDocument | null {
    return this.#bridge.document;
  }

  /** Makes the page ready for its first document. */
  async prepare(): Promise<void> {
    await Promise.all([
      this.session.send('Page.enable'),
      this.session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      this.#bridge.install(),
      guardFrames(this.session, this.#keys),
    ]);
  }

  /** Resolves when the document and what it loads at once have arrived, and fails when they can't. */
  async load(address: string): Promise<void> {
    const arrived = new Set<string>();
    const next = new Subscription<void>();
    const stops = [
      this.onLoaded((loaderId) => {
        arrived.add(loaderId);
        next.tell();
      }),
      this.onClosed(next.tell.bind(next)),
      this.onCrashed(() => next.tell()),
    ];
    try {
      await this.#free();
      const { loaderId, errorText } = await this.session.send('Page.navigate', { url: address });
      if (errorText) throw new Error(`The page did not load: ${errorText}`);
      while (loaderId && !arrived.has(loaderId)) {
        if (this.#isClosed || this.#isCrashed) throw new Error('The page ended while it loaded.');
        await new Promise<void>(next.subscribe);
      }
      // else the browser's own way back leads to the empty page before the first one
      await this.session.send('Page.resetNavigationHistory');
    } finally {
      for (const stop of stops) stop();
    }
  }

  /** Loads the page again, also when it crashed or hangs. */
  async reload(): Promise<void> {
    await this.#free();
    await this.session.send('Page.reload');
  }

  /** False when the page has no document that could hear it. Events of one page arrive in order. */
  emit(channel: string, ...values: readonly unknown[]): boolean {
    return this.#bridge.emit(channel, values);
  }

  /** An event that may be changed while the page is too busy to take it. */
  emitWith<Value>(options: EventOptions<Value>, channel: string, value: Value): boolean {
    return this.#bridge.emit(channel, [value], options);
  }

  /** Whether the person gave the page this file, by dropping or choosing it. */
  wasGiven(path: string): boolean {
    return this.#bridge.wasGiven(path);
  }

  /** From now on a person can only close the page when `mayClose` says so. `close` asks nobody. */
  guardClosing(mayClose: (() => boolean) | null): void {
    this.#mayClose = mayClose;
    this.#isGuarded = true;
    this.#holdClosing();
  }

  /** Ends the page without asking anybody, also when it hangs. */
  async close(): Promise<void> {
    this.#isClosing = true;
    const closed = new Promise<void>(this.#closed.subscribe);
    // the browser overlooks a request that comes while an earlier one is being refused
    for (let turn = 0; !this.#isClosed; turn++) {
      if (turn < CLOSE_TURNS) this.session.send('Page.close').catch(() => {});
      else {
        this.session.send('Page.crash').catch(() => {});
        this.session.send('Target.closeTarget', { targetId: this.id }).catch(() => {});
      }
      await Promise.race([closed, delay(CLOSE_TURN_MILLISECONDS)]);
    }
  }

  /** What stands behind the page where it draws nothing, and until it draws: `#rrggbb`, or the browser's own choice. */
  async setBackgroundColor(color: string | undefined): Promise<void> {
    const [r = 0, g = 0, b = 0] = Buffer.from(color?.slice(1) ?? '', 'hex');
    await this.session.send('Emulation.setDefaultBackgroundColorOverride', color ? { color: { r, g, b, a: 1 } } : {});
  }

  /** Lets the page do what browsers allow only to the page that has the focus. */
  async pretendFocus(): Promise<void> {
    await this.session.send('Emulation.setFocusEmulationEnabled', { enabled: true });
  }

  /** Does to the focused field, or to the selected text, what the usual keys do, the system's clipboard included. */
  async edit(command: EditCommand): Promise<void> {
    await this.session.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] });
  }

  /** Whether the person has just clicked or typed in the page. */
  async isUserActive(): Promise<boolean> {
    const answer = await this.document?.call('isUserActive');
    return answer?.value === true;
  }

  /** Runs a function in the page. It may use nothing but its arguments; values cross as JSON. */
  async run<Value, Result>(action: (page: PageScope, value: Value) => Result | Promise<Result>, value: Value): Promise<Result> {
    const result = await this.#call(action, value, { returnByValue: true });
    return result.value as Result;
  }

  /** Runs a function that ends in a list of the page's own files, as if the person had clicked, and answers where they lie. */
  async runForFiles<Value>(
    action: (page: PageScope, value: Value) => Promise<readonly object[]>,
    value: Value,
  ): Promise<string[]> {
    const { objectId } = await this.#call(action, value, { userGesture: true });
    const { result: entries } = await this.session.send('Runtime.getProperties', { objectId: objectId!, ownProperties: true });
    const files = entries.filter(({ name }) => /^\d+$/.test(name)).map((entry) => entry.value!.objectId!);
    const found = await Promise.all(files.map((file) => this.session.send('DOM.getFileInfo', { objectId: file })));
    return found.map(({ path }) => path).filter(Boolean);
  }

  async #call<Value>(
    action: (page: PageScope, value: Value) => unknown,
    value: Value,
    options: { readonly returnByValue?: boolean; readonly userGesture?: boolean },
  ): Promise<RemoteObject> {
    const { result: page } = await this.session.send('Runtime.evaluate', { expression: 'globalThis' });
    const { result, exceptionDetails } = await this.session.send('Runtime.callFunctionOn', {
      objectId: page.objectId!,
      functionDeclaration: `function (value) { return (${action})(this, value); }`,
      arguments: [{ value }],
      awaitPromise: true,
      ...options,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description?.split('\n')[0] ?? exceptionDetails.text);
    return result;
  }

  /** For the browser's observer: the page's process ended. */
  crash(crash: PageCrash): void {
    this.#isCrashed = true;
    this.#bridge.forget();
    this.#crashed.tell(crash);
  }

  protected arrive(): void {
    this.#isCrashed = false;
    this.#navigationStart = Number.NEGATIVE_INFINITY;
    this.#holdClosing();
  }

  /** The browser lets a page refuse only after the person did something in it, so the call counts as that. */
  #holdClosing(): void {
    if (this.#isGuarded) this.document?.call('holdClosing', this.#mayClose !== null, { userGesture: true }).catch(() => {});
  }

  /** A page that only loads another, or the same again, may always do so. */
  #mayLeave(): boolean {
    const isNavigating = performance.now() - this.#navigationStart < NAVIGATION_MILLISECONDS;
    this.#navigationStart = Number.NEGATIVE_INFINITY;
    return isNavigating || this.#isClosing || (this.#mayClose?.() ?? true);
  }

  #watch(): void {
    if (!this.#isAsked) {
      this.#isAsked = true;
      this.session.send('Runtime.evaluate', { expression: '0' }).then(
        () => this.#hearLife(),
        () => this.#hearLife(),
      );
      return;
    }
    // an answer may already wait behind this process's own work
    setImmediate(() => {
      if (!this.#isAsked || this.#isHung || this.#isCrashed || this.#isClosed) return;
      this.#isHung = true;
      this.#hung.tell();
    });
  }

  /** Stops what a hung page is busy with: it could not even leave before. */
  async #free(): Promise<void> {
    if (this.#isHung) await this.session.send('Runtime.terminateExecution');
  }

  #hearLife(): void {
    this.#isAsked = false;
    if (!this.#isHung) return;
    this.#isHung = false;
    this.#responsive.tell();
  }
}
