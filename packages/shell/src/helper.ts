import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { ExtensionApi } from './extension-api.ts';
import { type DevToolsPipe, type DevToolsSession, TargetGoneError } from './pipe.ts';
import { Subscription } from './subscription.ts';

const MANIFEST = {
  manifest_version: 3,
  name: 'Tevu',
  version: '1',
  permissions: ['debugger', 'downloads', 'notifications', 'power', 'privacy', 'system.display', 'tabs'],
  background: { service_worker: 'worker.js' },
};
const BINDING = 'tellShell';
/** The browser connects ahead to whatever a page names, also where the page's policy then forbids the request. */
const NO_PREDICTIONS = 'chrome.privacy.network.networkPredictionEnabled.set({ value: false })';

/** What the extension reports by itself. */
export interface HelperEvents {
  readonly windowChanged: number;
  readonly focusChanged: null;
  readonly displaysChanged: null;
  readonly notificationClicked: string;
  readonly notificationClosed: string;
}
type Told = { [Name in keyof HelperEvents]: { readonly name: Name; readonly value: HelperEvents[Name] } }[keyof HelperEvents];

/**
 * A small extension inside the browser for what the DevTools protocol can't do: windows without browser parts, displays,
 * notifications, keep-awake, save dialogs. Pages can't reach it. It has no code of its own; functions are sent to it.
 */
export class Helper {
  readonly #pipe: DevToolsPipe;
  readonly #folder: string;
  readonly #told = new Subscription<Told>();
  #id: string | null = null;
  #connection: Promise<{ readonly session: DevToolsSession; readonly api: string }>;

  constructor(pipe: DevToolsPipe, profile: string) {
    this.#pipe = pipe;
    this.#folder = join(profile, 'shell-helper');
    this.#connection = this.#connect();
    this.#connection.catch(() => {});
  }

  /** Runs a function in the extension. It may use nothing but its arguments; values cross as JSON. */
  async call<Value, Result>(
    action: (chrome: ExtensionApi, value: Value) => Result | Promise<Result>,
    value: Value,
  ): Promise<Result> {
    const { session, api } = await this.#connection;
    const { result, exceptionDetails } = await session.send('Runtime.callFunctionOn', {
      objectId: api,
      functionDeclaration: `function (value) { return (${action})(this, value); }`,
      arguments: [{ value }],
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description?.split('\n')[0] ?? exceptionDetails.text);
    return result.value as Result;
  }

  on<Name extends keyof HelperEvents>(name: Name, listener: (value: HelperEvents[Name]) => void): () => void {
    return this.#told.subscribe((told) => {
      if (told.name === name) listener(told.value as HelperEvents[Name]);
    });
  }

  async #connect(): Promise<{ session: DevToolsSession; api: string }> {
    mkdirSync(this.#folder, { recursive: true });
    writeFileSync(join(this.#folder, 'manifest.json'), JSON.stringify(MANIFEST));
    writeFileSync(join(this.#folder, 'worker.js'), '');
    const session = await this.#attach();
    session.onDetached(() => {
      if (this.#pipe.closed) return;
      this.#connection = this.#connect();
      this.#connection.catch(() => {});
    });
    session.on('Runtime.bindingCalled', ({ payload }) => this.#told.tell(JSON.parse(payload) as Told));
    await Promise.all([session.send('Runtime.enable'), session.send('Runtime.addBinding', { name: BINDING })]);
    // the interfaces arrive a moment after the worker; a call before that can crash it
    for (;;) {
      const { result } = await session.send('Runtime.evaluate', { expression: 'typeof chrome.windows' });
      if (result.value === 'object') break;
      await delay(5);
    }
    await session.send('Runtime.evaluate', { expression: `(${reportEvents})(chrome, ${BINDING})` });
    await session.send('Runtime.evaluate', { expression: NO_PREDICTIONS, awaitPromise: true });
    const { result } = await session.send('Runtime.evaluate', { expression: 'chrome' });
    return { session, api: result.objectId! };
  }

  /** The browser starts the worker of an extension that is new to it, and announces it. */
  async #attach(): Promise<DevToolsSession> {
    const { browser } = this.#pipe;
    const workers = new Map<string, DevToolsSession>();
    const arrived = new Subscription<void>();
    const stopWaiting = browser.onDetached(() => arrived.tell());
    const stop = browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      if (targetInfo.type !== 'service_worker') return;
      workers.set(new URL(targetInfo.url).host, this.#pipe.session(sessionId));
      arrived.tell();
    });
    try {
      if (this.#id !== null) await browser.send('Extensions.uninstall', { id: this.#id }).catch(() => {});
      const { id } = await browser.send('Extensions.loadUnpacked', { path: this.#folder });
      this.#id = id;
      while (!workers.has(id)) {
        if (this.#pipe.closed) throw new TargetGoneError('starting the helper');
        await new Promise<void>(arrived.subscribe);
      }
      return workers.get(id)!;
    } finally {
      stopWaiting();
      stop();
    }
  }
}

function reportEvents(chrome: ExtensionApi, tell: (text: string) => void): void {
  const report = (name: keyof HelperEvents, value: unknown) => tell(JSON.stringify({ name, value }));
  chrome.windows.onBoundsChanged.addListener(({ id }) => report('windowChanged', id));
  chrome.windows.onFocusChanged.addListener(() => report('focusChanged', null));
  chrome.system.display.onDisplayChanged.addListener(() => report('displaysChanged', null));
  chrome.notifications.onClicked.addListener((id) => report('notificationClicked', id));
  chrome.notifications.onClosed.addListener((id) => report('notificationClosed', id));
}
