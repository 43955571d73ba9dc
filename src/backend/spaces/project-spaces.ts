import type { Connection } from '../database/connection.ts';
import type { DatabaseCore } from '../database/database-core.ts';
import { moveToSpace, ownersOf, spaceOf } from './ownership.ts';
import { requirePrincipal, type SpaceCapability } from './principal.ts';
import { ProjectSpaceError } from './project-space-error.ts';
import { ResourceScope, type SpaceContext, type SpaceResourceKind } from './resource-scope.ts';
import { activeSpaces, defaultSpaceId, isSpaceActive } from './space-rows.ts';

interface Issued {
  readonly capability: SpaceCapability;
  /** Archives of the space before the context was issued. */
  readonly epoch: number;
  /** For a request that named no space. */
  readonly isLegacy: boolean;
}

/**
 * Every agent and channel of a server is in one space, and whatever belongs to them is there too. Work acts through the scope
 * of one space, which refuses everything of the others.
 */
export class ProjectSpaces {
  readonly #database: DatabaseCore;
  readonly #hostId: string;
  readonly #issued = new WeakMap<SpaceContext, Issued>();
  readonly #epochs = new Map<string, number>();

  constructor({ database, hostId }: { readonly database: DatabaseCore; readonly hostId: string }) {
    this.#database = database;
    this.#hostId = hostId;
  }

  get #connection(): Connection {
    return this.#database.connection;
  }

  /** The scope of a new request. One that names no space belongs to the only space there is. */
  capture(capability: SpaceCapability, spaceId: string | null): ResourceScope {
    const { id: principalId } = requirePrincipal(capability);
    const context = { hostId: this.#hostId, spaceId: spaceId ?? this.#legacySpaceId(), principalId };
    this.#issued.set(context, { capability, epoch: this.#epoch(context.spaceId), isLegacy: spaceId === null });
    return this.resourceScope(context);
  }

  resourceScope(context: SpaceContext): ResourceScope {
    const check = () => this.#check(context);
    check();
    const isOnlyOwner = () => this.#onlySpaceId() === context.spaceId && this.#holdsEverything(context.spaceId);
    return new ResourceScope({ database: this.#database, context, check, isOnlyOwner });
  }

  /** An archive ends what began before it, even when the space comes back. */
  endRequestsOf(spaceId: string): void {
    this.#epochs.set(spaceId, this.#epoch(spaceId) + 1);
  }

  spaceOf(kind: SpaceResourceKind, id: string): string | null {
    return spaceOf(this.#connection, kind, id);
  }

  /** The space that takes what nobody claims for another. */
  get defaultSpaceId(): string | null {
    return defaultSpaceId(this.#connection);
  }

  /** Whether somebody who knows nothing of spaces may hear of what happens here. */
  permitsLegacyResourceEvents(): boolean {
    return this.#onlySpaceId() !== null;
  }

  /** The agents that such a one must not see. */
  legacyHiddenAgentIds(): ReadonlySet<string> {
    const shown = this.defaultSpaceId;
    const owners = Object.entries(ownersOf(this.#connection, 'agent'));
    return new Set(owners.filter(([, spaceId]) => spaceId !== shown).map(([agentId]) => agentId));
  }

  /** Puts a copy, with what belongs to it, into the space of its source. */
  adoptLikeAgent(sourceId: string, duplicateId: string): void {
    this.#database.transaction((connection) => {
      const from = spaceOf(connection, 'agent', duplicateId);
      const to = spaceOf(connection, 'agent', sourceId);
      if (from !== null && to !== null) moveToSpace(connection, { kind: 'agent', resourceId: duplicateId, from, to });
    });
  }

  #check(context: SpaceContext): void {
    const issued = this.#issued.get(context);
    if (issued === undefined) throw new ProjectSpaceError('permission_denied');
    const isOpen = issued.epoch === this.#epoch(context.spaceId) && isSpaceActive(this.#connection, context.spaceId);
    if (!isOpen) throw new ProjectSpaceError('not_found');
    if (issued.isLegacy && this.#legacySpaceId() !== context.spaceId) throw new ProjectSpaceError('update_required');
    if (issued.capability()?.id !== context.principalId) throw new ProjectSpaceError('permission_denied');
  }

  #epoch(spaceId: string): number {
    return this.#epochs.get(spaceId) ?? 0;
  }

  #onlySpaceId(): string | null {
    const [only, ...others] = activeSpaces(this.#connection);
    return only !== undefined && others.length === 0 && only.id === this.defaultSpaceId ? only.id : null;
  }

  #legacySpaceId(): string {
    const id = this.#onlySpaceId();
    if (id === null) throw new ProjectSpaceError('update_required');
    return id;
  }

  #holdsEverything(spaceId: string): boolean {
    return this.#connection.row('SELECT 1 FROM project_resource_ownership WHERE space_id <> ? LIMIT 1', spaceId) === null;
  }
}
