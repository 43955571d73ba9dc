import { randomUUID } from 'node:crypto';
import type { ModelId, ProviderRef } from '@tevu/contracts/agents';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import type { Connection } from '../../database/connection.ts';
import type { DatabaseCore, OrchestrationEventInput } from '../../database/database-core.ts';
import { deleteReceiptsOf } from '../../database/event-history.ts';
import { requiredNumberColumn, requiredStringColumn } from '../../database/rows.ts';
import { claimSpaceOwner, type SpaceWriteScope } from '../../spaces/ownership.ts';
import { deleteAgentRows } from './agent-rows.ts';
import type { StoredAgent } from './stored-agent.ts';

const ROSTER = { aggregateType: 'agents', aggregateId: 'agents' };

interface Runtime {
  readonly provider: ProviderRef;
  readonly model: ModelId;
}
export interface ModelChange {
  readonly agentId: string;
  readonly from: Runtime;
  readonly to: Runtime;
  /** The agent that asked for it; a person did when there is none. */
  readonly initiatingAgentId?: string;
}

export interface RosterWrite {
  /** All agents in their order. */
  readonly agents: readonly StoredAgent[];
  readonly eventType: string;
  /** Kept for good, while of the roster's own events only the newest stays. */
  readonly modelChange?: ModelChange;
  /** The space of a new agent; without one it lands in the default space. */
  readonly claim?: { readonly scope: SpaceWriteScope; readonly agentId: string };
}

/**
 * The list of agents in the database. Each write appends the whole list as one event, so the newest event is the list, and
 * rewrites `projection_agents` from it.
 */
export class AgentRoster {
  readonly #database: DatabaseCore;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  /** The records as they were stored, in their order. */
  read(): unknown[] {
    return this.#database.connection
      .rows('SELECT agent_json FROM projection_agents ORDER BY sort_order, agent_id')
      .map((row) => JSON.parse(requiredStringColumn(row, 'agent_json')));
  }

  /**
   * The list as it was written last, for a table that lost its rows; null when there never was one. Older events name agents that
   * were deleted since.
   */
  readNewestEvent(): unknown[] | null {
    const row = this.#database.connection.row(
      `SELECT payload_json FROM orchestration_events WHERE aggregate_type = :aggregateType AND aggregate_id = :aggregateId
       ORDER BY sequence DESC LIMIT 1`,
      ROSTER,
    );
    if (row === null) return null;
    const payload: unknown = JSON.parse(requiredStringColumn(row, 'payload_json'));
    return isDynamicRecord(payload) && Array.isArray(payload.agents) ? payload.agents : [];
  }

  write({ agents, eventType, modelChange, claim }: RosterWrite): void {
    const events: OrchestrationEventInput[] = [{ ...ROSTER, eventType, payload: { agents } }];
    if (modelChange) {
      const { agentId, ...payload } = modelChange;
      events.push({ aggregateType: 'agent-model', aggregateId: agentId, eventType: 'agent.model-changed', payload });
    }
    this.#database.dispatch(`agents:${eventType}:${randomUUID()}`, events, (connection, [sequence = 0]) => {
      assertRoom(connection, agents.length);
      // First, or the agent would land in the default space.
      if (claim) claimSpaceOwner(connection, claim.scope, 'agent', claim.agentId);
      const ids = agents.map(({ id }) => id);
      connection.run('DELETE FROM projection_agents WHERE agent_id NOT IN (SELECT value FROM json_each(?))', JSON.stringify(ids));
      agents.forEach((agent, index) => {
        const { changes } = connection.run(
          `INSERT INTO projection_agents (agent_id, thread_id, model, updated_at, sort_order, agent_json, last_event_sequence)
           VALUES (?, ?, ?, ?, ?, ?, ?)
           ON CONFLICT (agent_id) DO UPDATE SET thread_id = excluded.thread_id, model = excluded.model,
             updated_at = excluded.updated_at, sort_order = excluded.sort_order, agent_json = excluded.agent_json,
             last_event_sequence = excluded.last_event_sequence
           WHERE sort_order <> excluded.sort_order OR agent_json <> excluded.agent_json`,
          agent.id,
          agent.threadId,
          agent.model,
          agent.updatedAt,
          index,
          JSON.stringify(agent),
          sequence,
        );
        if (changes > 0) keepThread(connection, agent, sequence);
      });
      deleteOlderEvents(connection, sequence);
    });
  }

  /** Takes the agent off the list together with everything that is stored of it. */
  delete(agentId: string, remaining: readonly StoredAgent[]): void {
    this.#database.transaction((connection) => {
      deleteAgentRows(connection, agentId);
      this.write({ agents: remaining, eventType: 'agent.deleted' });
    });
  }

  /** Chats of agents that no agent calls its own. Nobody would ever see them, though their messages are all there. */
  unclaimedThreads(): { readonly threadId: string; readonly agentId: string }[] {
    return this.#database.connection
      .rows(
        `SELECT thread_id, agent_id FROM projection_threads
         WHERE thread_id NOT IN (SELECT thread_id FROM projection_agents WHERE thread_id IS NOT NULL)
           AND thread_id NOT IN (SELECT thread_id FROM projection_channel_contexts)
           AND thread_id NOT IN (SELECT thread_id FROM projection_messaging_threads)
           AND thread_id NOT IN (SELECT thread_id FROM projection_agent_threads)
         ORDER BY thread_id`,
      )
      .map((row) => ({ threadId: requiredStringColumn(row, 'thread_id'), agentId: requiredStringColumn(row, 'agent_id') }));
  }
}

/** A longer list than pages and members read would cost them all agents. One that is too long already may still shrink. */
const assertRoom = (connection: Connection, count: number): void => {
  if (count <= INPUT_LIMITS.agents) return;
  const row = connection.row('SELECT count(*) AS count FROM projection_agents');
  if (row === null || count > requiredNumberColumn(row, 'count')) {
    throw new Error(sourceText('error.agent.hostLimit', { limit: INPUT_LIMITS.agents }));
  }
};

const keepThread = (connection: Connection, { id, threadId, name, updatedAt }: StoredAgent, sequence: number): void => {
  if (threadId === null) return;
  connection.run(
    `INSERT INTO projection_threads (thread_id, agent_id, title, created_at, updated_at, last_event_sequence)
     VALUES (:threadId, :id, :name, :time, :time, :sequence)
     ON CONFLICT (thread_id) DO UPDATE SET agent_id = excluded.agent_id, title = excluded.title
       WHERE agent_id <> excluded.agent_id OR title <> excluded.title`,
    { threadId, id, name, time: updatedAt ?? new Date().toISOString(), sequence },
  );
};

const deleteOlderEvents = (connection: Connection, newest: number): void => {
  const older = connection.rows(
    `SELECT sequence, command_id FROM orchestration_events
     WHERE aggregate_type = :aggregateType AND aggregate_id = :aggregateId AND sequence < :newest`,
    { ...ROSTER, newest },
  );
  for (const row of older) {
    connection.run('DELETE FROM orchestration_events WHERE sequence = ?', requiredNumberColumn(row, 'sequence'));
  }
  deleteReceiptsOf(
    connection,
    older.map((row) => requiredStringColumn(row, 'command_id')),
  );
};
