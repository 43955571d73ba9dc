import type { DatabaseCore } from '../database/database-core.ts';
import { optionalStringColumn, requiredStringColumn } from '../database/rows.ts';
import { resourceIdsOf, type SpaceWriteScope, spaceOwns } from './ownership.ts';
import { ProjectSpaceError } from './project-space-error.ts';

/** Where a piece of work acts, and on whose behalf. Only an object that `ProjectSpaces` issued counts. */
export interface SpaceContext {
  readonly hostId: string;
  readonly spaceId: string;
  readonly principalId: string;
}

export type SpaceResourceKind =
  | 'agent'
  | 'channel'
  | 'workflow'
  | 'thread'
  | 'agent-routine'
  | 'wait'
  | 'channel-routine'
  | 'channel-memory'
  | 'sidebar-layout'
  | 'shared-root'
  | 'shared-tables'
  | 'browser-session';

export interface ResourceScopeOptions {
  readonly database: DatabaseCore;
  readonly context: SpaceContext;
  /** Throws when what the context was issued for no longer holds. */
  readonly check: () => void;
  /** Whether this space alone holds everything there is. */
  readonly isOnlyOwner: () => boolean;
}

/** What one space holds, as a request may use it: captured when the request begins, and asked again before it writes. */
export class ResourceScope {
  readonly context: SpaceContext;
  /** For stores that write in this space. */
  readonly writeScope: SpaceWriteScope;
  readonly #options: ResourceScopeOptions;

  constructor(options: ResourceScopeOptions) {
    this.#options = options;
    this.context = options.context;
    this.writeScope = { spaceId: this.context.spaceId, validate: () => this.#isActive() };
  }

  get #connection() {
    return this.#options.database.connection;
  }

  /** Fails when the space was archived, or the person lost the right, since the request began. */
  assertActive(): void {
    this.#options.check();
  }

  #isActive(): boolean {
    try {
      this.assertActive();
      return true;
    } catch (failure) {
      if (failure instanceof ProjectSpaceError) return false;
      throw failure;
    }
  }

  /** One indexed read: for the events, of which there are many. */
  owns(kind: SpaceResourceKind, id: string): boolean {
    return spaceOwns(this.#connection, this.context.spaceId, kind, id);
  }

  resourceIds(kind: SpaceResourceKind): ReadonlySet<string> {
    return new Set(resourceIdsOf(this.#connection, this.context.spaceId, kind));
  }

  assertResource(kind: SpaceResourceKind, id: string): void {
    this.assertActive();
    if (!this.owns(kind, id)) throw new ProjectSpaceError('not_found');
  }

  /** The thread of an agent's task, by the id of either. */
  assertAgentThread(agentId: string, taskId: string): string {
    this.assertResource('agent', agentId);
    const row = this.#connection.row(
      `SELECT thread_id FROM projection_agent_threads JOIN projection_threads USING (thread_id, agent_id)
       WHERE agent_id = :agentId AND (thread_id = :taskId OR legacy_task_id = :taskId)`,
      { agentId, taskId },
    );
    if (row === null) throw new ProjectSpaceError('not_found');
    const threadId = requiredStringColumn(row, 'thread_id');
    this.assertResource('thread', threadId);
    return threadId;
  }

  /** Fails unless the thread is the agent's, in that channel or, without one, in none. */
  assertExecutionThread(agentId: string, threadId: string, channelId: string | null = null): void {
    this.assertResource('agent', agentId);
    this.assertResource('thread', threadId);
    if (channelId !== null) this.assertResource('channel', channelId);
    const row = this.#connection.row(
      `SELECT channel_id FROM projection_threads AS thread
       LEFT JOIN projection_channel_contexts AS context ON context.thread_id = thread.thread_id
       WHERE thread.thread_id = ? AND thread.agent_id = ?`,
      threadId,
      agentId,
    );
    if (row === null || optionalStringColumn(row, 'channel_id') !== channelId) throw new ProjectSpaceError('not_found');
  }

  /** Guards what exists once for the whole server: there, things of two spaces would meet. */
  assertLegacyDefault(): void {
    this.assertActive();
    if (!this.#options.isOnlyOwner()) throw new ProjectSpaceError('update_required');
  }
}
