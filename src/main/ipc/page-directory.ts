import type { ChatWindowTarget } from '@tevu/contracts/app-records';
import type { EndpointCaller } from '@tevu/contracts/ipc-endpoints/endpoint';
import type { Page, PageCrash } from '@tevu/shell/page';
import { Subscription } from '@tevu/shell/subscription';
import { createTevuLogger } from '../../backend/core/logger.ts';

const logger = createTevuLogger('pages');
/** A failure that comes with every frame would fill the log. */
const LOGGED_FAILURES = 50;

/** Which pages the application has open, and as what each of them counts. */
export class PageDirectory {
  readonly #roles = new Map<Page, readonly EndpointCaller[]>();
  readonly #crashed = new Subscription<PageCrash>();
  /** The process of one of them ended without being asked to. */
  readonly onCrashed = this.#crashed.subscribe;
  readonly #ownChats = new WeakMap<Page, ChatWindowTarget>();

  /**
   * Until it closes, the page may call what these callers may, and hears their events. A page with a chat of its own stays on the
   * server of that chat, whichever server is the active one.
   */
  add(page: Page, roles: readonly EndpointCaller[], ownChat?: ChatWindowTarget): void {
    this.#roles.set(page, roles);
    if (ownChat !== undefined) this.#ownChats.set(page, ownChat);
    page.onClosed(() => this.#roles.delete(page));
    page.onCrashed((crash) => this.#crashed.tell(crash));
    let failures = 0;
    page.onException((failure) => {
      failures += 1;
      if (failures <= LOGGED_FAILURES) logger.error('A script of a page failed.', { roles, failure });
    });
  }

  has(page: Page): boolean {
    return this.#roles.has(page);
  }

  rolesOf(page: Page): readonly EndpointCaller[] {
    return this.#roles.get(page) ?? [];
  }

  /** The one chat that the page is for. */
  ownChatOf(page: Page): ChatWindowTarget | undefined {
    return this.#ownChats.get(page);
  }

  /** The pages that an endpoint names, the main window first, then in the order in which they were opened. */
  matching(callers: readonly EndpointCaller[]): Page[] {
    const pages = [...this.#roles].filter(([, roles]) => callers.includes('any') || callers.some((role) => roles.includes(role)));
    const isOther = (roles: readonly EndpointCaller[]) => Number(!roles.includes('main'));
    return pages.sort(([, one], [, other]) => isOther(one) - isOther(other)).map(([page]) => page);
  }
}
