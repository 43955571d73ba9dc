/** The messages that members of this host's team write to each other: one thread for each pair. */
import { createHash } from 'node:crypto';
import type { PageAnchor } from '@tevu/contracts/conversation-snapshot';
import { count, decoder, literal, record } from '@tevu/contracts/decoder-kit';
import {
  type DirectConversation,
  type DirectConversationPage,
  type DirectMessage,
  type DirectReadState,
  type DirectThreadSummary,
  directMessage,
} from '@tevu/contracts/direct-messages';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { sourceText } from '@tevu/i18n/source-text';
import type { Connection, DatabaseRow } from '../../database/connection.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import { optionalStringColumn, requiredNumberColumn, requiredStringColumn } from '../../database/rows.ts';

export interface NewDirectMessage {
  readonly clientMessageId: string;
  readonly senderMemberId: string;
  readonly recipientMemberId: string;
  readonly text: string;
}

const decodeStored = decoder(directMessage, 'Invalid direct-message payload.');
const storedMessage = (row: DatabaseRow): DirectMessage => decodeStored(JSON.parse(requiredStringColumn(row, 'message_json')));

const sortedPair = (one: string, other: string): [string, string] => (one < other ? [one, other] : [other, one]);
/** The same for both of them. */
const threadOf = (one: string, other: string): string => {
  const pair = JSON.stringify(sortedPair(one, other));
  return `direct-${createHash('sha256').update(pair).digest('hex')}`;
};

const cursor = decoder(record({ version: literal(1), sequence: count }), 'The direct-message page cursor is invalid.');
const encodeCursor = (sequence: number): string => Buffer.from(JSON.stringify({ version: 1, sequence })).toString('base64url');
const decodeCursor = (text: string): number => {
  try {
    return cursor(JSON.parse(Buffer.from(text, 'base64url').toString('utf8'))).sequence;
  } catch {
    throw new Error('The direct-message page cursor is invalid.');
  }
};

/** What others wrote after the reader's mark. */
const UNREAD = `message.thread_id = :threadId AND message.sender_member_id <> :memberId
  AND message.last_event_sequence > coalesce((SELECT last_read_sequence FROM projection_direct_reads
    WHERE thread_id = :threadId AND member_id = :memberId), 0)`;

export class TeamChatStore {
  readonly #database: DatabaseCore;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  get #connection(): Connection {
    return this.#database.connection;
  }

  /** A repeat with the same id answers what was stored first. */
  sendMessage({ clientMessageId: id, senderMemberId, recipientMemberId, text: given }: NewDirectMessage): DirectMessage {
    const text = given.trim();
    const limit = INPUT_LIMITS.directMessageText;
    if (text === '') throw new Error(sourceText('error.backend.directMessageRequired'));
    if (text.length > limit) throw new Error(sourceText('error.backend.directMessageTooLong', { limit }));
    if (senderMemberId === recipientMemberId) throw new Error(sourceText('error.backend.directMessageSelf'));

    const threadId = threadOf(senderMemberId, recipientMemberId);
    const createdAt = new Date().toISOString();
    const message = { id, threadId, senderMemberId, recipientMemberId, text, createdAt, sequence: 0 };
    const sent = {
      aggregateType: 'direct-thread',
      aggregateId: threadId,
      eventType: 'direct-message.sent',
      occurredAt: createdAt,
      payload: message,
    };
    return this.#database.dispatch(`direct-message:${senderMemberId}:${id}`, [sent], (connection, [sequence = 0]) => {
      const stored = { ...message, sequence };
      const [memberA, memberB] = sortedPair(senderMemberId, recipientMemberId);
      connection.run(
        `INSERT INTO projection_direct_threads
           (thread_id, member_a_id, member_b_id, created_at, updated_at, last_message_id, last_event_sequence)
         VALUES (:threadId, :memberA, :memberB, :createdAt, :createdAt, :id, :sequence)
         ON CONFLICT (thread_id) DO UPDATE SET updated_at = excluded.updated_at,
           last_message_id = excluded.last_message_id, last_event_sequence = excluded.last_event_sequence`,
        { threadId, memberA, memberB, createdAt, id, sequence },
      );
      connection.run(
        `INSERT INTO projection_direct_messages (message_id, thread_id, sender_member_id, recipient_member_id, text,
           created_at, message_json, last_event_sequence) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
        ...[id, threadId, senderMemberId, recipientMemberId, text, createdAt, JSON.stringify(stored), sequence],
      );
      return stored;
    });
  }

  /** Newest first. */
  listThreads(memberId: string): DirectThreadSummary[] {
    return this.#connection
      .rows(
        `SELECT thread.thread_id, thread.updated_at, message.message_json,
           iif(thread.member_a_id = :memberId, thread.member_b_id, thread.member_a_id) AS other_member_id
         FROM projection_direct_threads AS thread
         JOIN projection_direct_messages AS message ON message.message_id = thread.last_message_id
         WHERE :memberId IN (thread.member_a_id, thread.member_b_id)
         ORDER BY thread.updated_at DESC, thread.last_event_sequence DESC`,
        { memberId },
      )
      .map((row) => {
        const threadId = requiredStringColumn(row, 'thread_id');
        return {
          threadId,
          otherMemberId: requiredStringColumn(row, 'other_member_id'),
          lastMessage: storedMessage(row),
          unreadCount: this.#readState(threadId, memberId).unreadCount,
          updatedAt: requiredStringColumn(row, 'updated_at'),
        };
      });
  }

  readConversation(memberId: string, otherMemberId: string): DirectConversation {
    const threadId = threadOf(memberId, otherMemberId);
    return { ...this.#about(threadId, memberId, otherMemberId), messages: this.#newest(threadId, null, -1) };
  }

  readConversationPage(memberId: string, otherMemberId: string, anchor: PageAnchor, limit: number): DirectConversationPage {
    const threadId = threadOf(memberId, otherMemberId);
    const messages = this.#newest(threadId, this.#endOfPage(threadId, anchor, limit), limit);
    const [first] = messages;
    const older = this.#connection.row(
      `SELECT count(*) AS count, min(created_at) AS oldest FROM projection_direct_messages
       WHERE thread_id = ? AND last_event_sequence < ?`,
      threadId,
      first?.sequence ?? 0,
    )!;
    const olderCount = requiredNumberColumn(older, 'count');
    const oldestAt = optionalStringColumn(older, 'oldest') ?? first?.createdAt;
    return {
      ...this.#about(threadId, memberId, otherMemberId),
      messages,
      pageInfo: {
        hasOlder: olderCount > 0,
        olderCursor: first && olderCount > 0 ? encodeCursor(first.sequence) : null,
        olderCount,
        ...(oldestAt !== undefined && { oldestAt }),
      },
    };
  }

  /** Only ever forwards. */
  markRead(memberId: string, otherMemberId: string, throughSequence: number): DirectReadState {
    const threadId = threadOf(memberId, otherMemberId);
    const before = this.#readState(threadId, memberId);
    const position = Math.min(throughSequence, this.#lastSequence(threadId));
    if (position <= before.throughSequence) return before;
    const read = {
      aggregateType: 'direct-thread',
      aggregateId: threadId,
      eventType: 'direct-thread.read',
      payload: { memberId, throughSequence: position },
    };
    this.#database.dispatch(`direct-read:${threadId}:${memberId}:${position}`, [read], (connection) => {
      connection.run(
        `INSERT INTO projection_direct_reads (thread_id, member_id, last_read_sequence, updated_at) VALUES (?, ?, ?, ?)
         ON CONFLICT (thread_id, member_id) DO UPDATE SET updated_at = excluded.updated_at,
           last_read_sequence = max(last_read_sequence, excluded.last_read_sequence)`,
        threadId,
        memberId,
        position,
        new Date().toISOString(),
      );
    });
    return this.#readState(threadId, memberId);
  }

  #about(threadId: string, memberId: string, otherMemberId: string) {
    const readState = this.#readState(threadId, memberId);
    return { threadId, otherMemberId, revision: this.#lastSequence(threadId), readState };
  }

  #lastSequence(threadId: string): number {
    const row = this.#connection.row('SELECT last_event_sequence FROM projection_direct_threads WHERE thread_id = ?', threadId);
    return row ? requiredNumberColumn(row, 'last_event_sequence') : 0;
  }

  #readState(threadId: string, memberId: string): DirectReadState {
    const row = this.#connection.row(
      `SELECT count(*) AS unread,
         (SELECT message_id FROM projection_direct_messages AS message WHERE ${UNREAD}
          ORDER BY last_event_sequence, message_id LIMIT 1) AS first_unread,
         coalesce((SELECT last_read_sequence FROM projection_direct_reads
           WHERE thread_id = :threadId AND member_id = :memberId), 0) AS position
       FROM projection_direct_messages AS message WHERE ${UNREAD}`,
      { threadId, memberId },
    )!;
    return {
      unreadCount: requiredNumberColumn(row, 'unread'),
      firstUnreadMessageId: optionalStringColumn(row, 'first_unread'),
      throughSequence: requiredNumberColumn(row, 'position'),
    };
  }

  /** The sequence before which a page ends; null: at the newest message. */
  #endOfPage(threadId: string, anchor: PageAnchor, limit: number): number | null {
    if (anchor.type === 'latest') return null;
    if (anchor.type === 'before') return decodeCursor(anchor.cursor);
    // The message stands in the middle of its page.
    const row = this.#connection.row(
      `SELECT last_event_sequence FROM projection_direct_messages WHERE thread_id = :threadId AND last_event_sequence >=
         (SELECT last_event_sequence FROM projection_direct_messages WHERE thread_id = :threadId AND message_id = :messageId)
       ORDER BY last_event_sequence LIMIT 1 OFFSET :newer`,
      { threadId, messageId: anchor.messageId, newer: Math.ceil(limit / 2) },
    );
    return row && requiredNumberColumn(row, 'last_event_sequence');
  }

  /** The oldest of them first. */
  #newest(threadId: string, before: number | null, limit: number): DirectMessage[] {
    return this.#connection
      .rows(
        `SELECT message_json FROM projection_direct_messages
         WHERE thread_id = ? AND last_event_sequence < ? ORDER BY last_event_sequence DESC, message_id DESC LIMIT ?`,
        threadId,
        before ?? Number.MAX_SAFE_INTEGER,
        limit,
      )
      .map(storedMessage)
      .reverse();
  }
}
