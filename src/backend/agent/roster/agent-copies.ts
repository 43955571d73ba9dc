import type { SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { Effect } from 'effect';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { StoredStateFailure } from '../../core/stored-state-failure.ts';
import type { SpaceWriteScope } from '../../spaces/ownership.ts';
import type { SidebarLayoutStore } from '../../spaces/sidebar-layouts/sidebar-layout-store.ts';
import type { AgentAvatars } from './agent-avatars.ts';
import type { AgentStore } from './agent-store.ts';
import type { AgentWorkspaces } from './agent-workspaces.ts';
import { copyFolder } from './copied-folder.ts';
import { type CopyNaming, copyName } from './copy-names.ts';
import { type StoredAgent, withChanges } from './stored-agent.ts';

const { io, sync } = causeHelpers(StoredStateFailure);

export interface AgentCopy<Failure> {
  readonly sourceId: string;
  readonly namings: readonly [CopyNaming, ...CopyNaming[]];
  /** Without one the copy lands in the default space. */
  readonly space?: SpaceWriteScope;
  /** Of the space. */
  readonly layouts: SidebarLayoutStore;
  /** The chats that its sidebar shows, in the order in which it lists what nobody has ordered. */
  readonly chatIds: () => readonly string[];
  /** For what must be there when the copy appears. */
  readonly prepare: (copyId: string) => Effect.Effect<unknown, Failure>;
}
export interface CopiedAgent {
  readonly agent: StoredAgent;
  readonly layout: SidebarLayoutSnapshot;
}

/** Copies of agents with their settings, files and pictures. What was said to an agent, its copy does not know. */
export class AgentCopies {
  readonly #agents: AgentStore;
  readonly #avatars: AgentAvatars;
  readonly #workspaces: AgentWorkspaces;

  constructor(parts: { readonly agents: AgentStore; readonly avatars: AgentAvatars; readonly workspaces: AgentWorkspaces }) {
    this.#agents = parts.agents;
    this.#avatars = parts.avatars;
    this.#workspaces = parts.workspaces;
  }

  /** The copy is there, whole and right below its source, or not at all. */
  make<Failure>(copy: AgentCopy<Failure>): Effect.Effect<CopiedAgent, StoredStateFailure | Failure> {
    const { sourceId, chatIds, layouts, namings, prepare, space } = copy;
    return this.#workspaces
      .inNewFolder((blank) =>
        Effect.gen({ self: this }, function* () {
          const { workspacePath } = yield* sync(() => this.#agents.require(sourceId));
          yield* io(() => copyFolder(workspacePath, blank.workspacePath));
          const avatarUrl = yield* this.#avatars.copy(sourceId, blank.id);
          yield* prepare(blank.id);
          const commit = (): StoredAgent => {
            const source = this.#agents.require(sourceId);
            const taken = this.#agents.list().map(({ name }) => name);
            const settings = settingsOfCopy(source, copyName(source.name, taken, namings));
            const agent = { ...withChanges(blank, settings), avatarUrl, updatedAt: new Date().toISOString() };
            return this.#agents.add(agent, { space });
          };
          const chats = () => [...chatIds(), blank.id];
          const { result: agent, layout } = yield* layouts.placeDuplicateAfter(sourceId, blank.id, chats, commit);
          return { agent, layout };
        }),
      )
      .pipe(Effect.withSpan('AgentCopies.make'));
  }
}

/** A change that waits for the end of the source's work has nothing to wait for here. */
const settingsOfCopy = ({ pendingRuntime, ...source }: StoredAgent, name: string) => ({
  ...source,
  ...(pendingRuntime && { providerAccountId: null, ...pendingRuntime }),
  name,
  preview: '',
  sessionSettingResets: null,
});
