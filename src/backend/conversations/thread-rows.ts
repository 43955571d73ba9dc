import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { Connection } from '../database/connection.ts';
import { refreshThreadOrder } from '../database/message-order.ts';
import { optionalNumberColumn } from '../database/rows.ts';
import { turnMessageRank } from './display-order.ts';
import { storedMessages } from './stored-messages.ts';
import { deleteStreamedEvent } from './thread-events.ts';

/** Room for the messages of one event, so that messages are numbered in the order of storing without counting them. */
const ORDINALS_PER_EVENT = 1000;

/** Writes and removes whole messages of a thread, with everything that the tables keep about them. */
export const writeMessageRows = (
  connection: Connection,
  threadId: string,
  sequence: number,
  messages: readonly ConversationMessage[],
  removedMessageIds: readonly string[] = [],
): void => {
  const stored = storedMessages(connection, threadId, [...messages.map(({ id }) => id), ...removedMessageIds]);
  /** Times of messages that came, went or moved: whatever stands after the first of them may stand elsewhere now. */
  const moved: string[] = [];
  for (const messageId of removedMessageIds) {
    deleteStreamedPieces(connection, threadId, messageId);
    writeAttachmentRows(connection, threadId, sequence, { id: messageId });
    connection.run('DELETE FROM projection_thread_messages WHERE thread_id = ? AND message_id = ?', threadId, messageId);
    moved.push(stored.get(messageId)?.createdAt ?? '');
  }
  for (const [index, message] of messages.entries()) {
    const before = stored.get(message.id);
    deleteStreamedPieces(connection, threadId, message.id);
    writeMessageRow(connection, threadId, sequence, message, sequence * ORDINALS_PER_EVENT + index);
    if (before === undefined || hasMoved(before, message)) moved.push(message.createdAt, before?.createdAt ?? message.createdAt);
    if (before?.attachments?.length || before?.voiceRecording || message.attachments?.length || message.voiceRecording) {
      writeAttachmentRows(connection, threadId, sequence, message);
    }
  }
  const [earliest] = moved.sort();
  if (earliest !== undefined) refreshThreadOrder(connection, threadId, earliest);
};

const hasMoved = (before: ConversationMessage, message: ConversationMessage): boolean =>
  before.createdAt !== message.createdAt ||
  before.turnId !== message.turnId ||
  turnMessageRank(before) !== turnMessageRank(message);

/** A message keeps its number in the order of storing. */
const writeMessageRow = (
  connection: Connection,
  threadId: string,
  sequence: number,
  message: ConversationMessage,
  ordinal: number,
): void => {
  connection.run(
    `INSERT INTO projection_thread_messages
       (thread_id, message_id, turn_id, author, status, item_type, created_at, ordinal, message_json, last_event_sequence)
     VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
     ON CONFLICT (thread_id, message_id) DO UPDATE SET turn_id = excluded.turn_id, author = excluded.author,
       status = excluded.status, item_type = excluded.item_type, created_at = excluded.created_at,
       message_json = excluded.message_json, last_event_sequence = excluded.last_event_sequence`,
    threadId,
    message.id,
    message.turnId ?? null,
    message.author,
    message.status,
    message.itemType ?? null,
    message.createdAt,
    ordinal,
    JSON.stringify(message),
    sequence,
  );
};

/** Adds text to a message whose row stays as it is until the answer is complete. */
export const appendStreamedText = (
  connection: Connection,
  threadId: string,
  messageId: string,
  sequence: number,
  text: string,
): void => {
  deleteNewestStreamedEvent(connection, threadId, messageId);
  connection.run('INSERT INTO projection_streamed_text VALUES (?, ?, ?, ?)', threadId, messageId, sequence, text);
};

/** The message is about to be written whole. */
const deleteStreamedPieces = (connection: Connection, threadId: string, messageId: string): void => {
  deleteNewestStreamedEvent(connection, threadId, messageId);
  connection.run('DELETE FROM projection_streamed_text WHERE thread_id = ? AND message_id = ?', threadId, messageId);
};

const deleteNewestStreamedEvent = (connection: Connection, threadId: string, messageId: string): void => {
  const row = connection.row(
    `SELECT coalesce(
       (SELECT max(event_sequence) FROM projection_streamed_text WHERE thread_id = :threadId AND message_id = :messageId),
       (SELECT last_event_sequence FROM projection_thread_messages WHERE thread_id = :threadId AND message_id = :messageId)
     ) AS sequence`,
    { threadId, messageId },
  );
  const sequence = row && optionalNumberColumn(row, 'sequence');
  if (sequence !== null) deleteStreamedEvent(connection, sequence);
};

/** The files of the message, by which they are searched. */
const writeAttachmentRows = (
  connection: Connection,
  threadId: string,
  sequence: number,
  message: Pick<ConversationMessage, 'id'> & Partial<ConversationMessage>,
): void => {
  const ownerId = `${threadId}:${message.id}`;
  connection.run(`DELETE FROM projection_attachments WHERE owner_kind = 'thread-message' AND owner_id = ?`, ownerId);
  const { attachments = [], voiceRecording, createdAt = '' } = message;
  for (const attachment of voiceRecording ? [...attachments, voiceRecording] : attachments) {
    connection.run(
      `INSERT INTO projection_attachments
         (owner_kind, owner_id, attachment_id, name, created_at, metadata_json, last_event_sequence)
       VALUES ('thread-message', ?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
      ownerId,
      `${ownerId}:${attachment.id}`,
      attachment.name,
      createdAt,
      JSON.stringify(attachment),
      sequence,
    );
  }
};

export interface ThreadChange {
  readonly agentId: string;
  readonly threadId: string;
  readonly activeTurnId: string | null;
  /** How turns end that are no longer active; by their ids. Any other was interrupted. */
  readonly endedTurn?: { readonly turnId: string; readonly status: string };
}

/** Brings the thread's revision and its turns up to the event. */
export const writeThreadRow = (connection: Connection, sequence: number, change: ThreadChange): void => {
  const { agentId, threadId, activeTurnId, endedTurn } = change;
  const before = connection.row(
    'SELECT active_turn_id FROM projection_threads WHERE thread_id = ? AND agent_id = ?',
    threadId,
    agentId,
  );
  // Whoever starts a thread writes its row first.
  if (before === null) throw new Error('The agent has no such thread.');
  connection.run(
    'UPDATE projection_threads SET active_turn_id = ?, updated_at = ?, last_event_sequence = ? WHERE thread_id = ?',
    activeTurnId,
    new Date().toISOString(),
    sequence,
    threadId,
  );
  connection.run(
    `UPDATE projection_turns SET status = iif(turn_id IS :endedTurnId, :endedStatus, 'interrupted'), last_event_sequence = :sequence
     WHERE thread_id = :threadId AND status = 'running' AND turn_id IS NOT :activeTurnId`,
    { threadId, activeTurnId, sequence, endedTurnId: endedTurn?.turnId ?? null, endedStatus: endedTurn?.status ?? null },
  );
  if (activeTurnId === null || before.active_turn_id === activeTurnId) return;
  connection.run(
    `INSERT INTO projection_turns (turn_id, thread_id, provider_session_id, status, last_event_sequence)
     VALUES (:activeTurnId, :threadId,
       (SELECT id FROM projection_provider_sessions WHERE thread_id = :threadId AND state = 'active'
        ORDER BY created_at DESC, last_event_sequence DESC LIMIT 1),
       'running', :sequence)
     ON CONFLICT (turn_id, thread_id) DO UPDATE SET status = 'running', last_event_sequence = excluded.last_event_sequence`,
    { threadId, activeTurnId, sequence },
  );
};
