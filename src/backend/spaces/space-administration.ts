import { randomUUID } from 'node:crypto';
import {
  type ArchiveImpact,
  type MoveSpaceResource,
  PROJECT_SPACE_LIMITS,
  type ProjectSpaceOrder,
  type ProjectSpaceOwnership,
  type ProjectSpacesSnapshot,
  type Space,
  type SpaceRevision,
} from '@tevu/contracts/project-spaces';
import { Effect } from 'effect';
import type { Connection } from '../database/connection.ts';
import type { DatabaseCore } from '../database/database-core.ts';
import { requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';
import { activeRoutines, activeTurnsOfSpace, hasOpenWait, pauseRoutines } from './archive-checks.ts';
import { moveToSpace, ownersOf, resourceIdsOf, spaceOf } from './ownership.ts';
import { requireOwner, requirePrincipal, type SpaceCapability } from './principal.ts';
import { ProjectSpaceError } from './project-space-error.ts';
import type { ProjectSpaces } from './project-spaces.ts';
import { activeSpaces, archivedSpaces, defaultSpaceId, keepDefaultActive, requireSpace } from './space-rows.ts';
import type { SpaceWork } from './space-work.ts';

export interface SpaceAdministrationOptions {
  readonly database: DatabaseCore;
  readonly spaces: ProjectSpaces;
  readonly work: SpaceWork;
}

/** What people do with spaces. Only the owner of the server changes them; everybody orders them for themselves. */
export class SpaceAdministration {
  readonly #database: DatabaseCore;
  readonly #spaces: ProjectSpaces;
  readonly #work: SpaceWork;
  readonly #archiving = new Set<string>();

  constructor({ database, spaces, work }: SpaceAdministrationOptions) {
    this.#database = database;
    this.#spaces = spaces;
    this.#work = work;
  }

  /** Badges count the agents that `sees` lets through. */
  snapshot(capability: SpaceCapability, sees: (agentId: string) => boolean): ProjectSpacesSnapshot {
    const { id, isOwner } = requirePrincipal(capability);
    const { connection } = this.#database;
    const { spaceIds, revision } = savedOrder(connection, id);
    const place = (space: Space) => (spaceIds.includes(space.id) ? spaceIds.indexOf(space.id) : spaceIds.length);
    const spaces = activeSpaces(connection).sort((one, other) => place(one) - place(other));
    return {
      spaces,
      orderRevision: revision,
      archived: archivedSpaces(connection),
      badges: spaces.map((space) => {
        const agentIds = resourceIdsOf(connection, space.id, 'agent').filter(sees);
        return { spaceId: space.id, unread: this.#work.unread(id, agentIds), needsYou: this.#needsYou(agentIds) };
      }),
      canManage: isOwner,
      limit: PROJECT_SPACE_LIMITS.spaces,
    };
  }

  ownership(capability: SpaceCapability): ProjectSpaceOwnership {
    requirePrincipal(capability);
    const { connection } = this.#database;
    return { agents: ownersOf(connection, 'agent'), channels: ownersOf(connection, 'channel') };
  }

  archiveImpact(capability: SpaceCapability, spaceId: string): ArchiveImpact {
    requireOwner(capability);
    const { connection } = this.#database;
    requireSpace(connection, spaceId, 'active');
    return {
      runningTasks: activeTurnsOfSpace(connection, spaceId).length,
      activeRoutines: activeRoutines(connection, spaceId),
    };
  }

  /** A repeated operation answers its space and makes no second one. */
  create(capability: SpaceCapability, { name, operationId }: { readonly name: string; readonly operationId: string }): Space {
    const { id: principalId } = requireOwner(capability);
    return this.#database.transaction((connection) => {
      const receipt = connection.row('SELECT * FROM space_creation_receipts WHERE operation_id = ?', operationId);
      if (receipt !== null) {
        if (receipt.input_name !== name || receipt.principal_id !== principalId) throw new ProjectSpaceError('conflict');
        return requireSpace(connection, requiredStringColumn(receipt, 'space_id'));
      }
      assertRoom(connection);
      const id = randomUUID();
      connection.run(
        `INSERT INTO spaces (id, name, state, revision, created_at, updated_at, archived_at, is_default)
         VALUES (:id, :name, 'active', 0, :now, :now, NULL, 0)`,
        { id, name: name.trim(), now: now() },
      );
      connection.run(
        'INSERT INTO space_creation_receipts (operation_id, space_id, input_name, principal_id) VALUES (?, ?, ?, ?)',
        operationId,
        id,
        name,
        principalId,
      );
      keepDefaultActive(connection);
      return requireSpace(connection, id);
    });
  }

  rename(capability: SpaceCapability, { spaceId, name, expectedRevision }: SpaceRevision & { readonly name: string }): Space {
    requireOwner(capability);
    return this.#database.transaction((connection) => {
      assertUnchanged(requireSpace(connection, spaceId, 'active'), expectedRevision);
      connection.run(
        'UPDATE spaces SET name = ?, revision = revision + 1, updated_at = ? WHERE id = ?',
        name.trim(),
        now(),
        spaceId,
      );
      return requireSpace(connection, spaceId);
    });
  }

  order(
    capability: SpaceCapability,
    { spaceIds, expectedRevision }: { readonly spaceIds: readonly string[]; readonly expectedRevision: number },
  ): ProjectSpaceOrder {
    const { id } = requirePrincipal(capability);
    return this.#database.transaction((connection) => {
      const active = activeSpaces(connection).map((space) => space.id);
      const isComplete = spaceIds.length === active.length && active.every((spaceId) => spaceIds.includes(spaceId));
      if (!isComplete) throw new ProjectSpaceError('invalid_input');
      if (savedOrder(connection, id).revision !== expectedRevision) throw new ProjectSpaceError('conflict');
      const revision = expectedRevision + 1;
      connection.run(
        `INSERT INTO space_principal_orders (principal_id, space_ids_json, revision) VALUES (?, ?, ?)
         ON CONFLICT (principal_id) DO UPDATE SET space_ids_json = excluded.space_ids_json, revision = excluded.revision`,
        id,
        JSON.stringify(spaceIds),
        revision,
      );
      return { spaceIds: [...spaceIds], revision };
    });
  }

  /** Nothing in an archived space starts any more. A turn that runs is stopped first, or else refuses the archive. */
  archive(
    capability: SpaceCapability,
    { stopTasks, ...request }: SpaceRevision & { readonly stopTasks: boolean },
  ): Effect.Effect<Space, unknown> {
    const { spaceId } = request;
    const begin = attempt(() => {
      if (this.#archiving.has(spaceId)) throw new ProjectSpaceError('conflict');
      this.#assertArchivable(capability, request);
      this.#archiving.add(spaceId);
    });
    const stop = Effect.tryPromise({
      try: () => this.#work.stopTurns(activeTurnsOfSpace(this.#database.connection, spaceId)),
      catch: (failure) => failure,
    });
    return Effect.acquireUseRelease(
      begin,
      () => Effect.andThen(stopTasks ? stop : Effect.void, () => attempt(() => this.#commitArchive(capability, request))),
      () => Effect.sync(() => this.#archiving.delete(spaceId)),
    );
  }

  #assertArchivable(capability: SpaceCapability, { spaceId, expectedRevision }: SpaceRevision): void {
    requireOwner(capability);
    const { connection } = this.#database;
    assertUnchanged(requireSpace(connection, spaceId, 'active'), expectedRevision);
    const needsYou = this.#needsYou(resourceIdsOf(connection, spaceId, 'agent'));
    if (needsYou > 0 || hasOpenWait(connection, spaceId)) throw new ProjectSpaceError('blocked');
  }

  #commitArchive(capability: SpaceCapability, request: SpaceRevision): Space {
    const { spaceId } = request;
    return this.#database.transaction((connection) => {
      this.#assertArchivable(capability, request);
      if (activeTurnsOfSpace(connection, spaceId).length > 0) throw new ProjectSpaceError('running_tasks');
      pauseRoutines(connection, spaceId);
      connection.run(
        `UPDATE spaces SET state = 'archived', revision = revision + 1, updated_at = :now, archived_at = :now
         WHERE id = :spaceId`,
        { now: now(), spaceId },
      );
      keepDefaultActive(connection);
      this.#database.afterCommit(() => this.#spaces.endRequestsOf(spaceId));
      return requireSpace(connection, spaceId);
    });
  }

  restore(capability: SpaceCapability, { spaceId, expectedRevision }: SpaceRevision): Space {
    requireOwner(capability);
    return this.#database.transaction((connection) => {
      assertUnchanged(requireSpace(connection, spaceId, 'archived'), expectedRevision);
      assertRoom(connection);
      connection.run(
        `UPDATE spaces SET state = 'active', revision = revision + 1, updated_at = ?, archived_at = NULL WHERE id = ?`,
        now(),
        spaceId,
      );
      keepDefaultActive(connection);
      this.#database.afterCommit(() => this.#work.resume(resourceIdsOf(connection, spaceId, 'agent')));
      return requireSpace(connection, spaceId);
    });
  }

  /** Takes an agent or a channel out of the default space. One that is elsewhere stays there. */
  moveResource(capability: SpaceCapability, { spaceId, kind, resourceId }: MoveSpaceResource): void {
    requireOwner(capability);
    this.#database.transaction((connection) => {
      requireSpace(connection, spaceId, 'active');
      const from = defaultSpaceId(connection);
      if (from === null || spaceOf(connection, kind, resourceId) !== from) return;
      moveToSpace(connection, { kind, resourceId, from, to: spaceId });
    });
  }

  #needsYou(agentIds: readonly string[]): number {
    return agentIds.reduce((sum, agentId) => sum + this.#work.needsYou(agentId), 0);
  }
}

const now = (): string => new Date().toISOString();

const attempt = <Value>(run: () => Value): Effect.Effect<Value, unknown> => Effect.try({ try: run, catch: (failure) => failure });

const assertUnchanged = (space: Space, expectedRevision: number): void => {
  if (space.revision !== expectedRevision) throw new ProjectSpaceError('conflict', space.name);
};

const assertRoom = (connection: Connection): void => {
  if (activeSpaces(connection).length >= PROJECT_SPACE_LIMITS.spaces) throw new ProjectSpaceError('limit');
};

const savedOrder = (connection: Connection, principalId: string): ProjectSpaceOrder => {
  const row = connection.row('SELECT * FROM space_principal_orders WHERE principal_id = ?', principalId);
  if (row === null) return { spaceIds: [], revision: 0 };
  return { spaceIds: JSON.parse(requiredStringColumn(row, 'space_ids_json')), revision: requiredNumberColumn(row, 'revision') };
};
