import { localCapability } from './principal.ts';
import { ProjectSpaceError } from './project-space-error.ts';
import type { ProjectSpaces } from './project-spaces.ts';
import type { ResourceScope } from './resource-scope.ts';

export interface ShownSpacesOptions<Window> {
  readonly spaces: ProjectSpaces;
  /** The one agent that a chat window is for; undefined for every other window. */
  readonly agentOf: (window: Window) => string | undefined;
}

/**
 * Which space of this computer each window shows. A chat window stays with the space of its agent, whatever the main window
 * shows; the other windows follow that one.
 */
export class ShownSpaces<Window> {
  readonly #options: ShownSpacesOptions<Window>;
  readonly #listeners = new Set<() => void>();
  /** Undefined until a page has chosen, null when there is no space to show. */
  #chosen: string | null | undefined;

  constructor(options: ShownSpacesOptions<Window>) {
    this.#options = options;
  }

  show(window: Window, spaceId: string | null): void {
    if (this.#options.agentOf(window) !== undefined || spaceId === this.#chosen) return;
    if (spaceId !== null) this.#options.spaces.capture(localCapability, spaceId);
    this.#chosen = spaceId;
    for (const listener of this.#listeners) listener();
  }

  /** What a request or an event of the window may touch: captured once, it does not follow a later choice. */
  scopeOf(window: Window): ResourceScope {
    const { agentOf, spaces } = this.#options;
    const agentId = agentOf(window);
    const chosen = this.#chosen === undefined ? spaces.defaultSpaceId : this.#chosen;
    const spaceId = agentId === undefined ? chosen : spaces.spaceOf('agent', agentId);
    if (spaceId === null) throw new ProjectSpaceError('not_found');
    return spaces.capture(localCapability, spaceId);
  }

  /** Hears when the main window shows another space: all that it knows of agents and chats must be sent anew. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }
}
