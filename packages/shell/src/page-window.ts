import type { Bounds, Size } from './bounds.ts';
import type { ExtensionWindow } from './extension-api.ts';
import type { Helper } from './helper.ts';
import { Page, type PageOptions } from './page.ts';
import type { DevToolsSession } from './pipe.ts';
import type { WindowBounds } from './protocol.ts';
import { Subscription } from './subscription.ts';

export type WindowState = 'normal' | 'minimised' | 'maximised' | 'fullScreen';

const BROWSER_STATES = { normal: 'normal', minimised: 'minimized', maximised: 'maximized', fullScreen: 'fullscreen' } as const;
const STATES = { normal: 'normal', minimized: 'minimised', maximized: 'maximised', fullscreen: 'fullScreen' } as const;

/** The browser reports a change a little before it is complete. */
const SETTLING_MILLISECONDS = 60;

/** Where a new window is in the browser. */
export interface WindowPlace {
  readonly windowId: number;
  readonly tabId: number;
  readonly targetId: string;
  readonly bounds: Bounds;
  readonly isShown: boolean;
  /** It is to be shown when its first page has loaded. */
  readonly appearsLoaded: boolean;
}

/** A page in a window of its own, without any part of a browser around it. */
export class PageWindow extends Page {
  readonly #browser: DevToolsSession;
  readonly #helper: Helper;
  readonly #windowId: number;
  readonly #tabId: number;
  readonly #boundsChanged = new Subscription<void>();
  readonly #focusChanged = new Subscription<boolean>();
  #settling: NodeJS.Timeout | undefined;
  #state: WindowState;
  #normalBounds: Bounds;
  /** A window that has never been shown takes its place when it is. */
  #isPlaced: boolean;
  /** The state in which the window will appear once its first page has loaded. */
  #firstState: WindowState | null;
  #isFocused = false;
  #zoom = 1;
  #minimumSize: Size = { width: 0, height: 0 };

  /** The window moved, or changed its size or state. A burst of changes is told once. */
  readonly onBoundsChanged = this.#boundsChanged.subscribe;
  readonly onFocusChanged = this.#focusChanged.subscribe;

  constructor(browser: DevToolsSession, helper: Helper, session: DevToolsSession, place: WindowPlace, options: PageOptions) {
    super(place.targetId, session, options);
    this.#browser = browser;
    this.#helper = helper;
    this.#windowId = place.windowId;
    this.#tabId = place.tabId;
    this.#state = place.isShown ? 'normal' : 'minimised';
    this.#normalBounds = place.bounds;
    this.#isPlaced = place.isShown;
    this.#firstState = place.appearsLoaded ? 'normal' : null;
    const stops = [
      helper.on('windowChanged', (id) => {
        if (id === this.#windowId) this.#settle();
      }),
      // a window that the person minimises loses the keyboard, and nothing else tells of it
      helper.on('focusChanged', () => this.#settle()),
    ];
    this.#settle();
    this.onClosed(() => {
      clearTimeout(this.#settling);
      for (const stop of stops) stop();
    });
  }

  get state(): WindowState {
    return this.#state;
  }

  /** The bounds that the window has, or returns to, when it is neither minimised, maximised nor full screen. */
  get normalBounds(): Bounds {
    return this.#normalBounds;
  }

  get isFocused(): boolean {
    return this.#isFocused;
  }

  /** Asks the system itself: `isFocused` follows a moment later. */
  async hasFocus(): Promise<boolean> {
    const { focused } = await this.#helper.call((chrome, id) => chrome.windows.get(id), this.#windowId);
    return focused;
  }

  override async load(address: string): Promise<void> {
    await super.load(address);
    const state = this.#firstState;
    if (state === null) return;
    await this.present();
    if (state !== 'normal') await this.setState(state);
  }

  /** Shows the window as it was before it was minimised, in front of the others and with the keyboard. */
  async present(): Promise<void> {
    this.#firstState = null;
    const { x, y, width, height } = this.#normalBounds;
    await this.#helper.call((chrome, { id, changes }) => chrome.windows.update(id, changes), {
      id: this.#windowId,
      changes: {
        focused: true,
        ...(this.#state === 'minimised' ? { state: 'normal' as const } : {}),
        ...(this.#isPlaced ? {} : { left: x, top: y, width, height }),
      },
    });
    const isFirst = !this.#isPlaced;
    this.#isPlaced = true;
    await this.takeKeyboard();
    if (!isFirst) return this.#refresh();
    // the desktop moves a new window a moment later, and until then tells a place that it never had
    this.#state = 'normal';
    this.#settle();
  }

  /** Keys go to the page from now on, and not to the browser parts that a window of the application doesn't show. */
  async takeKeyboard(): Promise<void> {
    await this.session.send('Page.bringToFront');
  }

  async setState(state: WindowState): Promise<void> {
    if (this.#firstState !== null) {
      this.#firstState = state;
      return;
    }
    const isDirect = this.#state === 'normal' || this.#state === 'maximised';
    if (!isDirect || state === 'normal') await this.#change({ windowState: 'normal' });
    // a window that was maximised before returns to that first
    if (state !== this.#state) await this.#change({ windowState: BROWSER_STATES[state] });
  }

  /** Moves and resizes the window; one that is not in its normal state returns to it. */
  async setBounds({ x, y, width, height }: Bounds): Promise<void> {
    if (this.#state !== 'normal') await this.setState('normal');
    await this.#change({ left: x, top: y, width, height });
  }

  /** The browser lets a window become smaller, so one that the person made too small is set back. */
  setMinimumSize(size: Size): void {
    this.#minimumSize = size;
    this.#settle();
  }

  /** The size of everything in the page, 1 being the usual one. Holds over reloads, and for this window only. */
  async setZoom(factor: number): Promise<void> {
    this.#zoom = factor;
    await this.#applyZoom();
  }

  protected override arrive(): void {
    super.arrive();
    if (this.#zoom !== 1) this.#applyZoom().catch(() => {});
  }

  async #applyZoom(): Promise<void> {
    await this.#helper.call(
      async (chrome, { tab, zoom }) => {
        await chrome.tabs.setZoomSettings(tab, { scope: 'per-tab' });
        await chrome.tabs.setZoom(tab, zoom);
      },
      { tab: this.#tabId, zoom: this.#zoom },
    );
  }

  async #change(bounds: WindowBounds): Promise<void> {
    await this.#browser.send('Browser.setWindowBounds', { windowId: this.#windowId, bounds });
    this.#isPlaced = true;
    await this.#refresh();
  }

  #settle(): void {
    clearTimeout(this.#settling);
    this.#settling = setTimeout(() => this.#refresh().catch(() => {}), SETTLING_MILLISECONDS);
  }

  async #refresh(): Promise<void> {
    const window = await this.#helper.call((chrome, id) => chrome.windows.get(id), this.#windowId);
    const state = STATES[window.state];
    const bounds = state === 'normal' && this.#isPlaced ? boundsOf(window) : this.#normalBounds;
    const width = Math.max(bounds.width, this.#minimumSize.width);
    const height = Math.max(bounds.height, this.#minimumSize.height);
    // a desktop that refuses leaves the bounds as they were, and is not asked again
    const isTooSmall = width !== bounds.width || height !== bounds.height;
    if (isTooSmall && !isSame(bounds, this.#normalBounds)) {
      this.#normalBounds = bounds;
      await this.#change({ width, height });
      return;
    }
    const hasChanged = state !== this.#state || !isSame(bounds, this.#normalBounds);
    this.#state = state;
    this.#normalBounds = bounds;
    if (hasChanged) this.#boundsChanged.tell();
    if (window.focused === this.#isFocused) return;
    this.#isFocused = window.focused;
    this.#focusChanged.tell(window.focused);
  }
}

const boundsOf = ({ left, top, width, height }: ExtensionWindow): Bounds => ({ x: left, y: top, width, height });
const isSame = (a: Bounds, b: Bounds): boolean => a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height;
