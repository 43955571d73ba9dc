import type { AgentEvent } from '@tevu/contracts/agent-events';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import type { SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import type { Page } from '@tevu/shell/page';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { ProjectSpaceError } from '../../backend/spaces/project-space-error.ts';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';
import type { ShownSpaces } from '../../backend/spaces/shown-spaces.ts';
import { spaceLayoutKey, visibleProjectEvent } from '../../backend/spaces/sidebar-layouts/space-view.ts';
import { type ChatEvents, optionsOf } from './page-agent-events.ts';
import type { PageDirectory } from './page-directory.ts';
import type { PageEvents } from './page-events.ts';

const logger = createTevuLogger('agent-events');

export interface ForwarderOptions {
  readonly events: PageEvents;
  readonly pages: PageDirectory;
  readonly shownSpaces: ShownSpaces<Page>;
  readonly chats: ChatEvents;
}

/** Tells every window what happens to the agents of this computer, as far as they are in the space that it shows. */
export class AgentEventForwarder {
  readonly #options: ForwarderOptions;

  constructor(options: ForwarderOptions) {
    this.#options = options;
  }

  forward(whole: AgentEvent): void {
    const event = this.#options.chats.forPages(whole);
    const pages = this.#options.pages.matching(['any']);
    // Trouble of no agent is told once.
    const told = event.type === 'error' && event.agentId === undefined ? pages.slice(0, 1) : pages;
    if (event.type === 'status' || event.type === 'usage-changed') for (const page of told) this.#send(page, event);
    else this.#eachSpace(told, (scope) => visibleProjectEvent(event, scope));
  }

  /** The layout of one space; of the first one under the key null. */
  forwardLayout(layoutKey: string | null, layout: SidebarLayoutSnapshot): void {
    const event = { type: 'sidebar-layout-changed', layout } as const;
    this.#eachSpace(this.#options.pages.matching(['any']), (scope) =>
      spaceLayoutKey(scope) === layoutKey ? visibleProjectEvent(event, scope) : null,
    );
  }

  /** Windows without a chat of their own have gone to another space: what they hold of the old one is of no use. */
  replay(stateOf: (scope: ResourceScope) => readonly AgentEvent[]): void {
    const { pages } = this.#options;
    const moved = pages.matching(['any']).filter((page) => pages.ownChatOf(page) === undefined);
    const states = new Map<string, readonly AgentEvent[]>();
    for (const page of moved) {
      const scope = this.#scopeOf(page);
      if (scope === null) continue;
      const { spaceId } = scope.context;
      const state = states.get(spaceId) ?? stateOf(scope).flatMap((event) => visibleProjectEvent(event, scope) ?? []);
      states.set(spaceId, state);
      for (const event of state) this.#send(page, event);
    }
  }

  /** Cut once for all windows that show the same space. */
  #eachSpace(pages: readonly Page[], cut: (scope: ResourceScope) => AgentEvent | null): void {
    const views = new Map<string, AgentEvent | null>();
    for (const page of pages) {
      const scope = this.#scopeOf(page);
      if (scope === null) continue;
      const { spaceId } = scope.context;
      if (!views.has(spaceId)) views.set(spaceId, cut(scope));
      const event = views.get(spaceId);
      if (event) this.#send(page, event);
    }
  }

  /** Null for a window whose space is gone: it hears of another one once it shows it. */
  #scopeOf(page: Page): ResourceScope | null {
    try {
      return this.#options.shownSpaces.scopeOf(page);
    } catch (failure) {
      if (!(failure instanceof ProjectSpaceError)) logger.error('The space of a window could not be read.', failure);
      return null;
    }
  }

  #send(page: Page, unnumbered: AgentEvent): void {
    const event = this.#options.chats.numbered(unnumbered, page.document ?? page);
    this.#options.events.sendTo(page, 'agent', 'scopedEvent', { serverId: LOCAL_SERVER_ID, event }, optionsOf(event));
  }
}
