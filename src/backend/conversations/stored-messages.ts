import { type ConversationMessage, conversationMessage } from '@tevu/contracts/conversation-message';
import { REFUSED } from '@tevu/contracts/decoder-kit';
import { createTevuLogger } from '../core/logger.ts';
import type { Connection, DatabaseRow } from '../database/connection.ts';
import { optionalStringColumn, requiredStringColumn } from '../database/rows.ts';

const logger = createTevuLogger('conversations');

/** The columns of `projection_thread_messages AS message` that make a message. The pieces of a growing answer stand apart. */
export const MESSAGE_COLUMNS = `message.message_id, message.message_json, iif(message.status = 'streaming',
  (SELECT group_concat(piece.text, '' ORDER BY piece.event_sequence) FROM projection_streamed_text AS piece
   WHERE piece.thread_id = message.thread_id AND piece.message_id = message.message_id), NULL) AS streamed_text`;

/** Null for a row that holds no valid message: it must not cost people the rest of the chat. */
export const storedMessage = (row: DatabaseRow): ConversationMessage | null => {
  const message = conversationMessage.read(parse(requiredStringColumn(row, 'message_json')));
  if (message === REFUSED) {
    logger.warn('A stored message could not be read.', { messageId: row.message_id });
    return null;
  }
  const streamed = optionalStringColumn(row, 'streamed_text');
  return streamed === null ? message : { ...message, text: message.text + streamed };
};

const parse = (json: string): unknown => {
  try {
    return JSON.parse(json);
  } catch {
    return null;
  }
};

/** In the order of time. Those that the thread does not have are missing. */
export const storedMessages = (
  connection: Connection,
  threadId: string,
  messageIds: readonly string[],
  /** A further condition, in SQL. */
  filter = '',
): Map<string, ConversationMessage> => {
  const rows =
    messageIds.length === 0
      ? []
      : connection.rows(
          `SELECT ${MESSAGE_COLUMNS} FROM projection_thread_messages AS message
           WHERE thread_id = ? AND message_id IN (SELECT value FROM json_each(?))${filter}
           -- The sign keeps SQLite from walking through the whole thread in this order.
           ORDER BY +created_at, ordinal, message_id`,
          threadId,
          JSON.stringify(messageIds),
        );
  return new Map(rows.flatMap((row) => storedMessage(row) ?? []).map((message) => [message.id, message]));
};
