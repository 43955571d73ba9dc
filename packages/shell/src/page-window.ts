import type { Bounds } from './bounds.ts';
import type { ExtensionWindow } from './extension-api.ts';
import type { Helper } from './helper.ts';
import { Page, type PageOptions } from './page.ts';
import type { PageDocument } from './page-document.ts';
import type { DevToolsSession } from './pipe.ts';
import type { WindowBounds } from './protocol.ts';
import { Subscription } from './subscription.ts';

export type WindowState = 'normal' | 'minimised' | 'maximised' | 'fullScreen';

const BROWSER_STATES = { normal: 'normal', minimised: 'minimized', maximised: 'maximized', fullScreen: 'fullscreen' } as const;
const STATES = { normal: 'normal', minimized: 'minimised', maximized: 'maximised', fullscreen: 'fullScreen' } as const;

/** Where a window is in the browser. */
export interface WindowPlace {
  readonly window: ExtensionWindow;
  readonly tabId: number;
  readonly targetId: string;
}

/** A page in a window of its own, without any part of a browser around it. */
export class PageWindow extends Page {
  readonly #browser: DevToolsSession;
  readonly #helper: Helper;
  readonly #windowId: number;
  readonly #tabId: number;
  readonly #changed = new Subscription<void>();
  readonly #focusChanged = new Subscription<boolean>();
  #state: WindowState;
  #normalBounds: Bounds;
  #isFocused = false;
  #zoom = 1;

  /** The window moved, changed its size or its state. */
  readonly onBoundsChanged = this.#changed.subscribe;
  readonly onFocusChanged = this.#focusChanged.subscribe;

  constructor(browser: DevToolsSession, helper: Helper, session: DevToolsSession, place: WindowPlace, options: PageOptions) {
    super(place.targetId, session, options);
    this.#browser = browser;
    this.#helper = helper;
    this.#windowId = place.window.id;
    this.#tabId = place.tabId;
    this.#state = STATES[place.window.state];
    this.#normalBounds = boundsOf(place.window);
    const stops = [
      helper.on('windowChanged', (window) => this.#follow(window)),
      helper.on('focusChanged', (id) => this.#focus(id === this.#windowId)),
    ];
    this.onClosed(() => {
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

  /** Brings the window back if it is minimised, in front of others, and gives it the keyboard. */
  async present(): Promise<void> {
    if (this.#state === 'minimised') await this.setState('normal');
    await this.#helper.call((chrome, id) => chrome.windows.update(id, { focused: true }), this.#windowId);
  }

  async setState(state: WindowState): Promise<void> {
    // the browser changes between two other states only by way of the normal one
    if (state !== 'normal' && this.#state !== 'normal' && state !== this.#state) await this.#setBounds({ windowState: 'normal' });
    await this.#setBounds({ windowState: BROWSER_STATES[state] });
    this.#state = state;
  }

  async setBounds({ x, y, width, height }: Bounds): Promise<void> {
    await this.#setBounds({ left: x, top: y, width, height });
  }

  /** The size of everything in the page, 1 being the usual one. Holds over reloads and for this window only. */
  async setZoom(factor: number): Promise<void> {
    this.#zoom = factor;
    await this.#applyZoom();
  }

  protected override arrive(document: PageDocument): void {
    super.arrive(document);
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

  async #setBounds(bounds: WindowBounds): Promise<void> {
    await this.#browser.send('Browser.setWindowBounds', { windowId: this.#windowId, bounds });
  }

  #follow(window: ExtensionWindow): void {
    if (window.id !== this.#windowId) return;
    this.#state = STATES[window.state];
    if (this.#state === 'normal') this.#normalBounds = boundsOf(window);
    this.#changed.tell();
  }

  #focus(isFocused: boolean): void {
    if (isFocused === this.#isFocused) return;
    this.#isFocused = isFocused;
    this.#focusChanged.tell(isFocused);
  }
}

const boundsOf = ({ left, top, width, height }: ExtensionWindow): Bounds => ({ x: left, y: top, width, height });
