import { randomUUID } from 'node:crypto';
import type { DatabaseCore } from '../database/database-core.ts';
import { optionalStringColumn, requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';

export interface ThreadSummary {
  readonly id: string;
  readonly threadId: string;
  /** The last message that it covers. */
  readonly throughMessageId: string | null;
  readonly text: string;
  readonly estimatedTokens: number;
  readonly createdAt: string;
}

/** Summaries of what was said earlier in a thread. */
export class ThreadSummaries {
  readonly #database: DatabaseCore;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  saveThreadSummary(summarized: Omit<ThreadSummary, 'id' | 'createdAt'>): ThreadSummary {
    const summary = { id: randomUUID(), ...summarized, createdAt: new Date().toISOString() };
    const { id, threadId, throughMessageId, text, estimatedTokens, createdAt } = summary;
    this.#database.dispatch(
      `thread-summary:${id}`,
      [{ aggregateType: 'thread', aggregateId: threadId, eventType: 'thread.summary-created', payload: summary }],
      (connection, [sequence = 0]) => {
        connection.run(
          `INSERT INTO projection_thread_summaries
             (summary_id, thread_id, through_message_id, summary_text, estimated_tokens, created_at, last_event_sequence)
           VALUES (?, ?, ?, ?, ?, ?, ?)`,
          id,
          threadId,
          throughMessageId,
          text,
          estimatedTokens,
          createdAt,
          sequence,
        );
      },
    );
    return summary;
  }

  latestThreadSummary(threadId: string): ThreadSummary | null {
    const row = this.#database.connection.row(
      'SELECT * FROM projection_thread_summaries WHERE thread_id = ? ORDER BY created_at DESC, last_event_sequence DESC LIMIT 1',
      threadId,
    );
    return (
      row && {
        id: requiredStringColumn(row, 'summary_id'),
        threadId,
        throughMessageId: optionalStringColumn(row, 'through_message_id'),
        text: requiredStringColumn(row, 'summary_text'),
        estimatedTokens: requiredNumberColumn(row, 'estimated_tokens'),
        createdAt: requiredStringColumn(row, 'created_at'),
      }
    );
  }
}
