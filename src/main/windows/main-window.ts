import { schemeAddress } from '@tevu/contracts/custom-schemes';
import type { PageWindow } from '@tevu/shell/page-window';
import type { Windows } from '@tevu/shell/windows';
import { createTevuLogger } from '../../backend/core/logger.ts';
import type { PageDirectory } from '../ipc/page-directory.ts';
import { PageRecovery } from './page-recovery.ts';
import type { WindowPlacement } from './window-placement.ts';
import type { WindowStyle } from './window-style.ts';

const logger = createTevuLogger('windows');

const DEFAULT_SIZE = { width: 1280, height: 800 };
const MINIMUM_SIZE = { width: 480, height: 480 };
/** A page that is silent for this long will not come back by itself. */
const HANG_PATIENCE_MS = 25_000;

export interface MainWindowOptions {
  readonly windows: Windows;
  readonly pages: PageDirectory;
  readonly placement: WindowPlacement;
  readonly style: WindowStyle;
  readonly isQuitting: () => boolean;
  /** The page begins to load: whatever was said to the one before is forgotten. */
  readonly onLoading: () => void;
  readonly mayClose: () => boolean;
  readonly onClosed: () => void;
  /** Resolves when the person asks to try again. */
  readonly askAfterFailure: (window: PageWindow) => Promise<void>;
}

/** The one window that shows the whole workspace. */
export class MainWindow {
  readonly #options: MainWindowOptions;
  #window: PageWindow | null = null;
  #opening: Promise<PageWindow> | null = null;

  constructor(options: MainWindowOptions) {
    this.#options = options;
  }

  get current(): PageWindow | null {
    return this.#window;
  }

  /** Opens the window when there is none. However many ask, there is only one. */
  ensure(): Promise<PageWindow> {
    if (this.#window) return Promise.resolve(this.#window);
    this.#opening ??= this.#open().finally(() => {
      this.#opening = null;
    });
    return this.#opening;
  }

  /** In front, whether it was open, minimised or closed. */
  async present(): Promise<void> {
    const window = await this.ensure();
    await window.present();
  }

  async #open(): Promise<PageWindow> {
    const { windows, pages, placement, style, mayClose, onClosed } = this.#options;
    const bounds = placement.current?.bounds ?? DEFAULT_SIZE;
    const window = await windows.open({
      bounds: {
        ...bounds,
        width: Math.max(bounds.width, MINIMUM_SIZE.width),
        height: Math.max(bounds.height, MINIMUM_SIZE.height),
      },
      backgroundColor: style.backgroundColor,
    });
    this.#window = window;
    window.setMinimumSize(MINIMUM_SIZE);
    window.guardClosing(mayClose);
    window.onClosed(() => {
      this.#window = null;
      onClosed();
    });
    pages.add(window, ['main', 'owner']);
    style.apply(window);
    this.#recover(window);
    const state = placement.current?.state ?? 'normal';
    try {
      if (state !== 'normal') await window.setState(state);
      placement.follow(window);
      this.#options.onLoading();
      await window.load(schemeAddress('app', ''));
      return window;
    } catch (failure) {
      await window.close();
      throw failure;
    }
  }

  #recover(window: PageWindow): void {
    const recovery = new PageRecovery({
      canReload: () => !window.isClosed && !this.#options.isQuitting(),
      reload: () => {
        this.#options.onLoading();
        window.reload().catch((failure) => logger.error('The main window did not load again.', failure));
      },
      showFailure: () => void this.#options.askAfterFailure(window).then(() => recovery.restart()),
    });
    window.onLoaded(() => recovery.loaded());
    window.onCrashed((crash) => recovery.gone(crash));

    let patience: NodeJS.Timeout | undefined;
    const stopWaiting = () => clearTimeout(patience);
    window.onHung(() => {
      logger.warn('The main window does not answer.');
      patience = setTimeout(() => recovery.gone({ reason: 'hung', exitCode: 0 }), HANG_PATIENCE_MS);
    });
    window.onResponsive(stopWaiting);
    window.onClosed(stopWaiting);
  }
}
