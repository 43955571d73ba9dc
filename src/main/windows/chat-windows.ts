import type { ChatWindowTarget } from '@tevu/contracts/app-records';
import { chatWindowQuery } from '@tevu/contracts/chat-window-address';
import { schemeAddress } from '@tevu/contracts/custom-schemes';
import type { PageWindow } from '@tevu/shell/page-window';
import type { Windows } from '@tevu/shell/windows';
import { createTevuLogger } from '../../backend/core/logger.ts';
import type { PageDirectory } from '../ipc/page-directory.ts';
import type { WindowStyle } from './window-style.ts';

const logger = createTevuLogger('windows');

const SIZE = { width: 560, height: 760 };

export interface ChatWindowsOptions {
  readonly windows: Windows;
  readonly pages: PageDirectory;
  readonly style: WindowStyle;
  readonly mayClose: () => boolean;
  /** Hears which chats have a window whenever one opens or closes. */
  readonly announce: (targets: readonly ChatWindowTarget[]) => void;
}

/** Windows that each show one chat, for as long as they are open. A chat has one at most. */
export class ChatWindows {
  readonly #options: ChatWindowsOptions;
  readonly #open = new Map<string, { readonly target: ChatWindowTarget; readonly window: Promise<PageWindow> }>();

  constructor(options: ChatWindowsOptions) {
    this.#options = options;
  }

  /** In the order in which they were opened. */
  get targets(): readonly ChatWindowTarget[] {
    return Array.from(this.#open.values(), ({ target }) => target);
  }

  async open({ serverId, agentId }: ChatWindowTarget): Promise<void> {
    const key = JSON.stringify([serverId, agentId]);
    const existing = this.#open.get(key);
    if (existing) {
      const window = await existing.window;
      await window.present();
      return;
    }
    const forget = () => {
      this.#open.delete(key);
      this.#options.announce(this.targets);
    };
    const window = this.#create({ serverId, agentId }, forget);
    this.#open.set(key, { target: { serverId, agentId }, window });
    this.#options.announce(this.targets);
    window.catch(forget);
    await window;
  }

  async #create(target: ChatWindowTarget, forget: () => void): Promise<PageWindow> {
    const { windows, pages, style } = this.#options;
    const window = await windows.open({ bounds: SIZE, backgroundColor: style.backgroundColor });
    window.onClosed(forget);
    window.guardClosing(this.#options.mayClose);
    window.onCrashed(() => void window.close());
    pages.add(window, [], target);
    style.apply(window);
    window.load(schemeAddress('app', chatWindowQuery(target))).catch((failure) => {
      logger.error('Could not load the chat window', failure);
      void window.close();
    });
    return window;
  }
}
