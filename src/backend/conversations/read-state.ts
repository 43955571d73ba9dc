import { randomUUID } from 'node:crypto';
import type { ConversationReadState } from '@tevu/contracts/conversation-snapshot';
import type { MarkerExclusions } from '@tevu/contracts/team-protocol/markers';
import type { DatabaseCore } from '../database/database-core.ts';
import { optionalStringColumn, requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';
import { placeOf } from './conversation-pages.ts';
import type { ConversationQueries } from './conversation-queries.ts';
import { itemTypeSqlFilter } from './item-type-filter.ts';
import { NEWEST_FIRST, ORDER_COLUMNS, ORDER_VALUES } from './page-cursors.ts';

const UNREAD = itemTypeSqlFilter('unread');
const NOTHING_TO_READ: ConversationReadState = { unreadCount: 0, firstUnreadMessageId: null, throughMessageId: null };

/**
 * How far each member has read each chat. A member who comes to a chat for the first time has read what existed before read
 * marks did. The marks that clients get are ones that they can show; counts do not depend on that.
 */
export class ConversationReadStore {
  readonly #database: DatabaseCore;
  readonly #queries: ConversationQueries;

  constructor(database: DatabaseCore, queries: ConversationQueries) {
    this.#database = database;
    this.#queries = queries;
  }

  /** By agent: the state of its own chat. */
  listStates(
    memberId: string,
    agents: readonly { readonly id: string; readonly threadId: string | null }[],
    exclusions?: MarkerExclusions,
  ): Record<string, ConversationReadState> {
    return Object.fromEntries(agents.map(({ id, threadId }) => [id, this.readStateForThread(memberId, threadId, exclusions)]));
  }

  readStateForThread(memberId: string, threadId: string | null, exclusions?: MarkerExclusions): ConversationReadState {
    if (!threadId) return NOTHING_TO_READ;
    const stored = this.#mark(memberId, threadId);
    if (stored === undefined) {
      return this.#saveAndCount(memberId, threadId, 'initialized', this.#initialMark(threadId), exclusions);
    }
    if (stored !== null && placeOf(this.#database.connection, threadId, stored) === null) {
      // The message is gone: whoever had read it is not sent back to the beginning.
      return this.#saveAndCount(memberId, threadId, 'initialized', this.#newestMessageId(threadId), exclusions);
    }
    return this.#count(threadId, stored, exclusions);
  }

  /** Never moves a mark back. A message that the thread does not have changes nothing. */
  markReadForThread(
    memberId: string,
    threadId: string | null,
    throughMessageId: string | null,
    exclusions?: MarkerExclusions,
  ): ConversationReadState {
    if (!threadId) return NOTHING_TO_READ;
    const { connection } = this.#database;
    const requested = throughMessageId === null ? null : placeOf(connection, threadId, throughMessageId);
    if (throughMessageId !== null && requested === null) return this.readStateForThread(memberId, threadId, exclusions);
    const stored = this.#mark(memberId, threadId) ?? null;
    const isFurther =
      requested !== null &&
      (stored === null ||
        connection.row(
          `SELECT 1 FROM projection_thread_messages
           WHERE thread_id = :threadId AND message_id = :stored AND (${ORDER_COLUMNS}) > ${ORDER_VALUES}`,
          { threadId, stored, ...requested },
        ) === null);
    return this.#saveAndCount(memberId, threadId, 'marked', isFurther ? throughMessageId : stored, exclusions);
  }

  markUnreadForThread(memberId: string, threadId: string | null): ConversationReadState {
    return threadId ? this.#saveAndCount(memberId, threadId, 'marked', null) : NOTHING_TO_READ;
  }

  /** Gives a member what another one has read, where the member has no mark yet. */
  adoptMemberState(sourceMemberId: string, targetMemberId: string): void {
    this.#database.transaction((connection) => {
      const marks = connection.rows(
        `SELECT thread_id, through_message_id FROM projection_thread_reads WHERE member_id = ? AND thread_id NOT IN
           (SELECT thread_id FROM projection_thread_reads WHERE member_id = ?)`,
        sourceMemberId,
        targetMemberId,
      );
      for (const row of marks) {
        const threadId = requiredStringColumn(row, 'thread_id');
        this.#save(targetMemberId, threadId, 'initialized', optionalStringColumn(row, 'through_message_id'));
      }
    });
  }

  /** Undefined: the member has never come to this chat. Null: nothing is read. */
  #mark(memberId: string, threadId: string): string | null | undefined {
    const row = this.#database.connection.row(
      'SELECT through_message_id FROM projection_thread_reads WHERE thread_id = ? AND member_id = ?',
      threadId,
      memberId,
    );
    return row === null ? undefined : optionalStringColumn(row, 'through_message_id');
  }

  #initialMark(threadId: string): string | null {
    const { connection } = this.#database;
    const row = connection.row('SELECT through_message_id FROM projection_thread_read_baselines WHERE thread_id = ?', threadId);
    const baseline = row && optionalStringColumn(row, 'through_message_id');
    if (baseline === null || placeOf(connection, threadId, baseline) !== null) return baseline;
    return this.#newestMessageId(threadId);
  }

  #newestMessageId(threadId: string): string | null {
    const row = this.#database.connection.row(
      `SELECT message_id FROM projection_thread_messages WHERE thread_id = ? ORDER BY ${NEWEST_FIRST} LIMIT 1`,
      threadId,
    );
    return row && requiredStringColumn(row, 'message_id');
  }

  #saveAndCount(
    memberId: string,
    threadId: string,
    event: 'initialized' | 'marked',
    mark: string | null,
    exclusions?: MarkerExclusions,
  ): ConversationReadState {
    this.#save(memberId, threadId, event, mark);
    return this.#count(threadId, mark, exclusions);
  }

  #save(memberId: string, threadId: string, event: 'initialized' | 'marked', throughMessageId: string | null): void {
    // A chat without a stored thread has nothing to read, and no row could refer to it.
    if (this.#database.connection.row('SELECT 1 FROM projection_threads WHERE thread_id = ?', threadId) === null) return;
    if (this.#mark(memberId, threadId) === throughMessageId) return;
    this.#database.dispatch(
      `thread-read:${event}:${threadId}:${memberId}:${randomUUID()}`,
      [
        {
          aggregateType: 'thread-read',
          aggregateId: `${threadId}:${memberId}`,
          eventType: `thread-read.${event}`,
          payload: { threadId, memberId, throughMessageId },
        },
      ],
      (connection) => {
        connection.run(
          `INSERT INTO projection_thread_reads (thread_id, member_id, through_message_id, updated_at) VALUES (?, ?, ?, ?)
           ON CONFLICT (thread_id, member_id) DO UPDATE SET through_message_id = excluded.through_message_id,
             updated_at = excluded.updated_at`,
          threadId,
          memberId,
          throughMessageId,
          new Date().toISOString(),
        );
      },
    );
  }

  #count(threadId: string, mark: string | null, exclusions?: MarkerExclusions): ConversationReadState {
    const { connection } = this.#database;
    const place = mark === null ? null : placeOf(connection, threadId, mark);
    const unread = `FROM projection_thread_messages
      WHERE thread_id = :threadId AND author <> 'user' AND ${UNREAD}${place ? ` AND (${ORDER_COLUMNS}) > ${ORDER_VALUES}` : ''}`;
    const values = { threadId, ...place };
    const first = connection.row(`SELECT message_id ${unread} ORDER BY ${ORDER_COLUMNS} LIMIT 1`, values);
    const count = first && connection.row(`SELECT count(*) AS count ${unread}`, values);
    return {
      unreadCount: count === null ? 0 : requiredNumberColumn(count, 'count'),
      firstUnreadMessageId: first && requiredStringColumn(first, 'message_id'),
      throughMessageId: exclusions ? this.#queries.supportedConversationCursor(threadId, mark, exclusions) : mark,
    };
  }
}
