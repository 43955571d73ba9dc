import { type Bounds, fitBounds, type Size } from './bounds.ts';
import type { Displays } from './displays.ts';
import type { Helper } from './helper.ts';
import { Page, type PageOptions } from './page.ts';
import { PageWindow } from './page-window.ts';
import { type DevToolsPipe, type DevToolsSession, TargetGoneError } from './pipe.ts';
import type { PausedRequest, TargetInfo } from './protocol.ts';
import { Subscription } from './subscription.ts';

export interface WindowOptions {
  /** Moved and shrunk onto the screens that there are; centred without a position. */
  readonly bounds: Size & Partial<Bounds>;
  /** False: the window stays minimised until it is presented. Otherwise it appears, where the desktop can hide it, with its page. */
  readonly shown?: boolean;
  /** What stands behind the page until it has drawn itself, as `#rrggbb`. */
  readonly backgroundColor?: string;
  /** The bridge script of its pages, when it is not the usual one. */
  readonly script?: string;
}

export interface HiddenPageOptions {
  readonly script?: string;
}

/**
 * A window that opens at once shows the browser's own titles and a white page for a moment. Only under X11 is it known that a
 * program may bring a minimised window back by itself.
 */
const canStartHidden = (): boolean =>
  process.platform === 'linux' && Boolean(process.env.DISPLAY) && !process.env.WAYLAND_DISPLAY;

/** How long a window that a page opened by itself may take to say where it leads. */
const STRAY_MILLISECONDS = 1000;

/**
 * All pages of the application. Whatever else opens in the browser is closed again: a page's own attempt to open a window or to
 * leave the application's origins is told to `onLeave`, and the page that is shown stays.
 */
export class Windows {
  readonly #pipe: DevToolsPipe;
  readonly #helper: Helper;
  readonly #displays: Displays;
  readonly #options: PageOptions;
  readonly #pages = new Map<string, Page>();
  readonly #sessions = new Map<string, DevToolsSession>();
  readonly #sessionArrived = new Subscription<void>();
  /** Windows that pages opened by themselves, with the page that did it. */
  readonly #strays = new Map<string, Page>();

  constructor(pipe: DevToolsPipe, helper: Helper, displays: Displays, options: PageOptions) {
    this.#pipe = pipe;
    this.#helper = helper;
    this.#displays = displays;
    this.#options = options;
    pipe.browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const session = pipe.session(sessionId);
      if (targetInfo.type === 'page') this.#meet(targetInfo, session);
      session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
    });
    pipe.browser.onDetached(() => this.#sessionArrived.tell());
    pipe.browser.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      this.#pages.get(targetId)?.crash({ reason: status, exitCode: errorCode });
    });
  }

  /** Attaches to everything that opens in the browser from now on, before it runs. */
  async start(): Promise<void> {
    await Promise.all([
      this.#pipe.browser.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] }),
      this.#pipe.browser.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: 'page' }, { type: 'service_worker' }],
      }),
    ]);
  }

  /** The open windows, oldest first. */
  get all(): readonly PageWindow[] {
    return [...this.#pages.values()].filter((page) => page instanceof PageWindow);
  }

  get focused(): PageWindow | null {
    return this.all.find((window) => window.isFocused) ?? null;
  }

  /** A new window with an empty page, ready to load an address. */
  async open({ bounds, shown = true, backgroundColor, script }: WindowOptions): Promise<PageWindow> {
    const workAreas = (await this.#displays.list()).map((display) => display.workArea);
    const fitted = fitBounds(bounds, workAreas);
    const isShown = shown && !canStartHidden();
    const place = await this.#helper.call(
      async (chrome, { isVisible, x, y, width, height }) => {
        const window = await chrome.windows.create({
          type: 'popup',
          url: 'about:blank',
          ...(isVisible ? { left: x, top: y, width, height } : { state: 'minimized' as const }),
        });
        const tabId = window.tabs![0]!.id;
        const target = (await chrome.debugger.getTargets()).find((each) => each.tabId === tabId);
        return { windowId: window.id, tabId, targetId: target!.id };
      },
      { isVisible: isShown, ...fitted },
    );
    const session = await this.#sessionOf(place.targetId);
    const window = new PageWindow(
      this.#pipe.browser,
      this.#helper,
      session,
      { ...place, bounds: fitted, isShown, appearsLoaded: shown && !isShown },
      this.#pageOptions(script),
    );
    if (backgroundColor) await window.setBackgroundColor(backgroundColor);
    await this.#prepare(window);
    if (isShown) await window.takeKeyboard();
    return window;
  }

  /** A page without a window, which runs at full speed and never draws. */
  async openHidden({ script }: HiddenPageOptions = {}): Promise<Page> {
    return this.#prepare(await this.#hiddenPage(this.#pageOptions(script)));
  }

  /** A hidden page for the shell's own use: it may go anywhere and gets no bridge. */
  async openService(): Promise<Page> {
    const page = await this.#hiddenPage({ ...this.#options, origins: [] });
    await page.prepare();
    return page;
  }

  /** Whether a request would take a page out of the application; who asked for it is then told where to. */
  refuses({ resourceType, frameId }: PausedRequest, url: URL): boolean {
    if (resourceType !== 'Document') return false;
    const opener = this.#strays.get(frameId);
    if (opener) {
      // the browser lets no page open a window without a click or key of the person
      this.#options.onLeave(opener, url.href, true);
      this.#closeStray(frameId);
      return true;
    }
    const page = this.#pages.get(frameId);
    if (!page || this.#options.origins.includes(url.origin)) return false;
    page.isUserActive().then(
      (isActive) => this.#options.onLeave(page, url.href, isActive),
      () => {},
    );
    return true;
  }

  async #hiddenPage(options: PageOptions): Promise<Page> {
    const { targetId } = await this.#pipe.browser.send('Target.createTarget', { url: 'about:blank', hidden: true });
    const { sessionId } = await this.#pipe.browser.send('Target.attachToTarget', { targetId, flatten: true });
    return new Page(targetId, this.#pipe.session(sessionId), options);
  }

  #pageOptions(script: string | undefined): PageOptions {
    return script === undefined ? this.#options : { ...this.#options, script };
  }

  async #prepare<Kind extends Page>(page: Kind): Promise<Kind> {
    this.#pages.set(page.id, page);
    page.onClosed(() => this.#pages.delete(page.id));
    await page.prepare();
    return page;
  }

  async #sessionOf(targetId: string): Promise<DevToolsSession> {
    while (!this.#sessions.has(targetId)) {
      if (this.#pipe.closed) throw new TargetGoneError('opening a window');
      await new Promise<void>(this.#sessionArrived.subscribe);
    }
    return this.#sessions.get(targetId)!;
  }

  #meet({ targetId, url, openerId, openerFrameId }: TargetInfo, session: DevToolsSession): void {
    this.#sessions.set(targetId, session);
    session.onDetached(() => {
      this.#sessions.delete(targetId);
      this.#strays.delete(targetId);
    });
    const opener = this.#pages.get(openerId ?? '');
    if (opener) {
      this.#strays.set(targetId, opener);
      // the top document can't open a window by itself, so what it opens without an address is a picture-in-picture window
      if (openerFrameId !== openerId) setTimeout(() => this.#closeStray(targetId), STRAY_MILLISECONDS).unref();
    } else if (url !== 'about:blank') this.#closeStray(targetId);
    this.#sessionArrived.tell();
  }

  #closeStray(targetId: string): void {
    this.#pipe.browser.send('Target.closeTarget', { targetId }).catch(() => {});
  }
}
