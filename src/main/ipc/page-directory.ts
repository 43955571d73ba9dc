import type { EndpointCaller } from '@tevu/contracts/ipc-endpoints/endpoint';
import type { Page } from '@tevu/shell/page';

/** Which pages the application has open, and as what each of them counts. */
export class PageDirectory {
  readonly #roles = new Map<Page, readonly EndpointCaller[]>();
  readonly #ownServers = new WeakMap<Page, string>();

  /**
   * Until it closes, the page may call what these callers may, and hears their events. A page with a server of its own stays on
   * it, whichever server is the active one.
   */
  add(page: Page, roles: readonly EndpointCaller[], ownServerId?: string): void {
    this.#roles.set(page, roles);
    if (ownServerId !== undefined) this.#ownServers.set(page, ownServerId);
    page.onClosed(() => this.#roles.delete(page));
  }

  has(page: Page): boolean {
    return this.#roles.has(page);
  }

  rolesOf(page: Page): readonly EndpointCaller[] {
    return this.#roles.get(page) ?? [];
  }

  ownServerOf(page: Page): string | undefined {
    return this.#ownServers.get(page);
  }

  /** The pages that an endpoint names, the main window first, then in the order in which they were opened. */
  matching(callers: readonly EndpointCaller[]): Page[] {
    const pages = [...this.#roles].filter(([, roles]) => callers.includes('any') || callers.some((role) => roles.includes(role)));
    const isOther = (roles: readonly EndpointCaller[]) => Number(!roles.includes('main'));
    return pages.sort(([, one], [, other]) => isOther(one) - isOther(other)).map(([page]) => page);
  }
}
