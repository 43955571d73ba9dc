import { randomUUID } from 'node:crypto';
import { isProviderId, type ProviderId } from '@tevu/contracts/agents';
import type { DatabaseRow } from '../database/connection.ts';
import type { DatabaseCore } from '../database/database-core.ts';
import { optionalStringColumn, requiredStringColumn } from '../database/rows.ts';

const STATES = ['active', 'inactive', 'failed'] as const;

/** Which session of which agent program serves a thread. */
export interface ProviderSession {
  readonly id: string;
  readonly threadId: string;
  readonly provider: ProviderId;
  /** The program's own id. */
  readonly externalSessionId: string;
  readonly model: string;
  readonly effort: string;
  readonly state: (typeof STATES)[number];
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly resumeCursor: string | null;
}

export class ProviderSessions {
  readonly #database: DatabaseCore;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  activeProviderSession(threadId: string, provider: ProviderId): ProviderSession | null {
    const [session = null] = this.#list(
      `WHERE thread_id = ? AND provider = ? AND state = 'active' ORDER BY created_at DESC, last_event_sequence DESC LIMIT 1`,
      threadId,
      provider,
    );
    return session;
  }

  listProviderSessions(threadId: string): ProviderSession[] {
    return this.#list('WHERE thread_id = ? ORDER BY created_at, last_event_sequence', threadId);
  }

  /** The agent's threads that have an active session. */
  activeProviderSessionThreads(agentId: string): string[] {
    return this.#texts(
      `SELECT DISTINCT thread_id AS value FROM projection_provider_sessions JOIN projection_threads USING (thread_id)
       WHERE agent_id = ? AND state = 'active' ORDER BY thread_id`,
      agentId,
    );
  }

  /** All that the agent ever had, in all of its threads. */
  agentSessions(agentId: string): ProviderSession[] {
    return this.#list('WHERE thread_id IN (SELECT thread_id FROM projection_threads WHERE agent_id = ?)', agentId);
  }

  listProviderSessionIds(): string[] {
    return this.#texts('SELECT id AS value FROM projection_provider_sessions ORDER BY id');
  }

  listExternalSessionIds(): string[] {
    return this.#texts('SELECT DISTINCT external_session_id AS value FROM projection_provider_sessions ORDER BY value');
  }

  /** Makes the program's session the thread's active one with this provider. A known session keeps its id. */
  bindProviderSession(
    binding: Pick<ProviderSession, 'threadId' | 'provider' | 'externalSessionId' | 'model' | 'effort'>,
  ): ProviderSession {
    const { threadId, provider, externalSessionId, model, effort } = binding;
    const [known] = this.#list('WHERE provider = ? AND external_session_id = ?', provider, externalSessionId);
    const isBound = known?.threadId === threadId && known.state === 'active' && known.model === model && known.effort === effort;
    if (known !== undefined && isBound) return known;
    const now = new Date().toISOString();
    const session: ProviderSession = {
      id: randomUUID(),
      createdAt: now,
      resumeCursor: null,
      ...known,
      ...binding,
      state: 'active',
      updatedAt: now,
    };
    this.#dispatch(threadId, 'thread.provider-session-bound', session, (sequence) => {
      const { connection } = this.#database;
      connection.run(
        `UPDATE projection_provider_sessions SET state = 'inactive', updated_at = ?, last_event_sequence = ?
         WHERE thread_id = ? AND provider = ? AND state = 'active' AND id <> ?`,
        now,
        sequence,
        threadId,
        provider,
        session.id,
      );
      connection.run(
        `INSERT INTO projection_provider_sessions (id, thread_id, provider, external_session_id, model, effort, state,
           created_at, updated_at, resume_cursor, last_event_sequence)
         VALUES (?, ?, ?, ?, ?, ?, 'active', ?, ?, ?, ?)
         ON CONFLICT (id) DO UPDATE SET thread_id = excluded.thread_id, model = excluded.model, effort = excluded.effort,
           state = excluded.state, updated_at = excluded.updated_at, last_event_sequence = excluded.last_event_sequence`,
        session.id,
        threadId,
        provider,
        externalSessionId,
        model,
        effort,
        session.createdAt,
        now,
        session.resumeCursor,
        sequence,
      );
    });
    return session;
  }

  /** The next turn of the thread starts a new session. */
  deactivateProviderSessions(threadId: string): void {
    const sessionIds = this.#list(`WHERE thread_id = ? AND state = 'active'`, threadId).map(({ id }) => id);
    if (sessionIds.length === 0) return;
    this.#dispatch(threadId, 'thread.provider-sessions-deactivated', { sessionIds }, (sequence) => {
      this.#database.connection.run(
        `UPDATE projection_provider_sessions SET state = 'inactive', updated_at = ?, last_event_sequence = ?
         WHERE thread_id = ? AND state = 'active'`,
        new Date().toISOString(),
        sequence,
        threadId,
      );
    });
  }

  #dispatch(threadId: string, eventType: string, payload: unknown, project: (sequence: number) => void): void {
    this.#database.dispatch(
      `${eventType}:${randomUUID()}`,
      [{ aggregateType: 'thread', aggregateId: threadId, eventType, payload }],
      (_connection, [sequence = 0]) => project(sequence),
    );
  }

  #list(condition: string, ...values: string[]): ProviderSession[] {
    return this.#database.connection
      .rows(`SELECT * FROM projection_provider_sessions ${condition}`, ...values)
      .map(providerSessionOf);
  }

  #texts(sql: string, ...values: string[]): string[] {
    return this.#database.connection.rows(sql, ...values).map((row) => requiredStringColumn(row, 'value'));
  }
}

const providerSessionOf = (row: DatabaseRow): ProviderSession => {
  const provider = requiredStringColumn(row, 'provider');
  if (!isProviderId(provider)) throw new Error('Invalid provider column.');
  const state = STATES.find((one) => one === row.state);
  if (state === undefined) throw new Error('Invalid provider session state column.');
  return {
    id: requiredStringColumn(row, 'id'),
    threadId: requiredStringColumn(row, 'thread_id'),
    provider,
    externalSessionId: requiredStringColumn(row, 'external_session_id'),
    model: requiredStringColumn(row, 'model'),
    effort: requiredStringColumn(row, 'effort'),
    state,
    createdAt: requiredStringColumn(row, 'created_at'),
    updatedAt: requiredStringColumn(row, 'updated_at'),
    resumeCursor: optionalStringColumn(row, 'resume_cursor'),
  };
};
