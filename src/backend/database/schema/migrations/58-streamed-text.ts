import type { SchemaMigration } from '../schema-migration.ts';

/**
 * An answer grows several times a second. Its new text is kept in pieces until it is complete, so that a long answer is not
 * written anew each time.
 */
export const streamedText: SchemaMigration = {
  version: 58,
  tables: `
    CREATE TABLE IF NOT EXISTS projection_streamed_text (
      thread_id TEXT NOT NULL,
      message_id TEXT NOT NULL,
      -- The event that brought the piece; pieces follow the text of the message's own row in this order.
      event_sequence INTEGER NOT NULL,
      text TEXT NOT NULL,
      PRIMARY KEY (thread_id, message_id, event_sequence),
      FOREIGN KEY (thread_id, message_id) REFERENCES projection_thread_messages (thread_id, message_id) ON DELETE CASCADE
    );

    -- Placing a new message asks for the last ones and the first requests of its turn.
    DROP INDEX IF EXISTS thread_messages_turn;
    CREATE INDEX IF NOT EXISTS thread_messages_turn ON projection_thread_messages (thread_id, turn_id, created_at, ordinal, turn_rank);

    -- Counts what is unread or hidden without reading messages, and finds open questions and running subagents.
    CREATE INDEX IF NOT EXISTS thread_messages_kind ON projection_thread_messages (thread_id, item_type, author);
  `,
};
