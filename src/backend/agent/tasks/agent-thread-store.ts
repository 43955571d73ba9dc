import { randomUUID } from 'node:crypto';
import type { AGENT_TASK_OUTCOMES } from '@tevu/contracts/conversation-snapshot';
import type { Connection, DatabaseRow } from '../../database/connection.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import { deleteAggregateHistory } from '../../database/event-history.ts';
import { optionalStringColumn, requiredStringColumn } from '../../database/rows.ts';

const ORIGINS = ['user', 'agent'] as const;
const TITLE_SOURCES = ['auto', 'agent', 'user'] as const;
const OUTCOMES = ['completed', 'failed', 'interrupted'] as const satisfies typeof AGENT_TASK_OUTCOMES;

export type TaskOutcome = (typeof OUTCOMES)[number];

/** A conversation in which an agent works beside its own chat. */
export interface SideThreadRecord {
  /** The thread's own id, but for threads from before there was one. Every lookup takes either. */
  readonly taskId: string;
  readonly agentId: string;
  readonly threadId: string;
  readonly origin: (typeof ORIGINS)[number];
  readonly title: string;
  readonly titleSource: (typeof TITLE_SOURCES)[number];
  /** How its last turn ended. */
  readonly outcome: TaskOutcome | null;
  readonly error: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly closedAt: string | null;
}

const known = <const Value extends string>(value: string, values: readonly Value[], name: string): Value => {
  const found = values.find((one) => one === value);
  if (found === undefined) throw new Error(`Unknown thread ${name}: ${value}`);
  return found;
};

const decodeThread = (row: DatabaseRow): SideThreadRecord => {
  const threadId = requiredStringColumn(row, 'thread_id');
  const outcome = optionalStringColumn(row, 'outcome');
  return {
    taskId: optionalStringColumn(row, 'legacy_task_id') ?? threadId,
    agentId: requiredStringColumn(row, 'agent_id'),
    threadId,
    origin: known(requiredStringColumn(row, 'origin'), ORIGINS, 'origin'),
    title: requiredStringColumn(row, 'title'),
    titleSource: known(requiredStringColumn(row, 'title_source'), TITLE_SOURCES, 'title source'),
    outcome: outcome === null ? null : known(outcome, OUTCOMES, 'outcome'),
    error: optionalStringColumn(row, 'error'),
    createdAt: requiredStringColumn(row, 'created_at'),
    updatedAt: requiredStringColumn(row, 'updated_at'),
    closedAt: optionalStringColumn(row, 'archived_at'),
  };
};

/** The side threads of all agents, each beside the row that every conversation has. */
export class AgentThreadStore {
  readonly #database: DatabaseCore;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  task(taskId: string): SideThreadRecord | null {
    return this.#rows('WHERE thread_id = :taskId OR legacy_task_id = :taskId', { taskId })[0] ?? null;
  }

  taskForThread(threadId: string): SideThreadRecord | null {
    return this.#rows('WHERE thread_id = :threadId', { threadId })[0] ?? null;
  }

  /** Closed ones too; the newest work first. */
  tasksOf(agentId: string): SideThreadRecord[] {
    return this.#rows('WHERE agent_id = :agentId ORDER BY updated_at DESC, thread_id', { agentId });
  }

  openTaskIds(agentId: string): string[] {
    return this.#rows('WHERE agent_id = :agentId AND archived_at IS NULL ORDER BY created_at, thread_id', { agentId }).map(
      ({ taskId }) => taskId,
    );
  }

  create({ agentId, origin, title, titleSource }: Pick<SideThreadRecord, 'agentId' | 'origin' | 'title' | 'titleSource'>) {
    const threadId = `tevu-thread-${randomUUID()}`;
    const event = {
      aggregateType: 'agent-thread',
      aggregateId: threadId,
      eventType: 'agent-thread.created',
      payload: { agentId, origin },
    };
    this.#database.dispatch(`agent-thread:${threadId}`, [event], (connection, [sequence = 0]) => {
      const row = { threadId, agentId, title, time: new Date().toISOString(), sequence };
      connection.run(
        `INSERT INTO projection_threads (thread_id, agent_id, title, created_at, updated_at, last_event_sequence)
         VALUES (:threadId, :agentId, :title, :time, :time, :sequence)`,
        row,
      );
      connection.run(
        `INSERT INTO projection_agent_threads
           (thread_id, agent_id, origin, title, title_source, created_at, updated_at, last_event_sequence)
         VALUES (:threadId, :agentId, :origin, :title, :titleSource, :time, :time, :sequence)`,
        { ...row, origin, titleSource },
      );
    });
    const created = this.taskForThread(threadId);
    if (created === null) throw new Error('The thread was not stored.');
    return created;
  }

  /** The title that a person gave stays, whatever is said in the thread. */
  rename({ threadId }: SideThreadRecord, title: string): void {
    const event = { aggregateType: 'agent-thread', aggregateId: threadId, eventType: 'agent-thread.renamed', payload: {} };
    this.#database.dispatch(`agent-thread-renamed:${threadId}:${randomUUID()}`, [event], (connection, [sequence = 0]) => {
      const row = { threadId, title, sequence };
      connection.run(
        `UPDATE projection_agent_threads SET title = :title, title_source = 'user', last_event_sequence = :sequence
         WHERE thread_id = :threadId`,
        row,
      );
      connection.run('UPDATE projection_threads SET title = :title WHERE thread_id = :threadId', { threadId, title });
    });
  }

  setOutcome({ threadId }: SideThreadRecord, outcome: TaskOutcome): void {
    this.#set('outcome = :value', threadId, outcome);
  }

  setError({ threadId }: SideThreadRecord, error: string | null): void {
    this.#set('error = :value', threadId, error);
  }

  touch({ threadId }: SideThreadRecord): void {
    this.#set('updated_at = :value', threadId, new Date().toISOString());
  }

  close({ threadId }: SideThreadRecord): void {
    this.#set('archived_at = :value', threadId, new Date().toISOString());
  }

  reopen({ threadId }: SideThreadRecord): void {
    this.#set('archived_at = :value', threadId, null);
  }

  /** The caller has ended whatever ran in the thread or waited for it. Joins the open transaction. */
  delete({ agentId, taskId, threadId }: SideThreadRecord): void {
    // Stored with the agent: the thread's own history goes.
    const event = {
      aggregateType: 'agent-threads',
      aggregateId: agentId,
      eventType: 'agent-thread.deleted',
      payload: { threadIds: [threadId] },
    };
    this.#database.dispatch(`agent-thread-deleted:${threadId}:${randomUUID()}`, [event], (connection) => {
      if (taskId !== threadId) deleteAggregateHistory(connection, 'agent-task', [taskId]);
      deleteAggregateHistory(connection, 'agent-thread', [threadId]);
      deleteAggregateHistory(connection, 'thread', [threadId]);
      deleteThreadRows(connection, threadId);
    });
  }

  #set(assignment: string, threadId: string, value: string | null): void {
    this.#database.transaction((connection) => {
      connection.run(`UPDATE projection_agent_threads SET ${assignment} WHERE thread_id = :threadId`, { threadId, value });
    });
  }

  #rows(condition: string, values: Readonly<Record<string, string>>): SideThreadRecord[] {
    return this.#database.connection.rows(`SELECT * FROM projection_agent_threads ${condition}`, values).map(decodeThread);
  }
}

const deleteThreadRows = (connection: Connection, threadId: string): void => {
  connection.run(
    `DELETE FROM projection_attachments
     WHERE owner_kind = 'thread-message' AND owner_id >= :threadId || ':' AND owner_id < :threadId || ';'`,
    { threadId },
  );
  connection.run('DELETE FROM projection_turn_step_io WHERE thread_id = ?', threadId);
  // Its messages, its sessions and the row of the side thread hang on this one.
  connection.run('DELETE FROM projection_threads WHERE thread_id = ?', threadId);
};
