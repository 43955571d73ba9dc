/*
 * Prepares the mailbox tables for lookups through indexes. It rewrites old bot records, exposes
 * fields of the message JSON as generated columns, copies the sender and a chat mark from each
 * message to its deliveries, builds the indexes and moves the idempotency keys into a table. The
 * order counts: the later statements read the rewritten JSON and name the columns added before
 * them.
 */
import type { Connection } from '../../connection.ts';
import { requiredStringColumn } from '../../rows.ts';
import { toCurrentMailboxMessage, withAgentNames } from '../mailbox-names.ts';
import type { SchemaMigration } from '../schema-migration.ts';
import { addMissingColumns } from '../table-changes.ts';

/**
 * Declares a column that SQLite works out from the JSON whenever it is read, so the two cannot
 * drift apart. It is VIRTUAL because ALTER TABLE cannot add a STORED one. A dotted path reaches
 * into nested objects: 'delegation.rootMessageId' becomes message_json ->>
 * '$.delegation.rootMessageId'. A missing field gives null. The arguments go into the SQL
 * unescaped, so they must be fixed names.
 */
const fromJson = (column: string, json: string, path: string): string =>
  `${column} TEXT GENERATED ALWAYS AS (${json} ->> '$.${path}') VIRTUAL`;

/**
 * The mailbox keeps only unfinished deliveries in memory and finds all others through these indexes. Its idempotency keys
 * become rows: as one text they were written anew with every message.
 */
export const mailboxLookups: SchemaMigration = {
  version: 57,
  up: (connection) => {
    // Comes first so that everything below reads the JSON in its current form.
    renameBots(connection);
    // The indexes below test these columns only for null, so presence counts and not the value: a
    // sentOutsideChat that is written as false is not null either.
    addMissingColumns(connection, 'projection_mailbox_messages', [
      fromJson('channel_id', 'message_json', 'channelId'),
      fromJson('task_id', 'message_json', 'taskId'),
      fromJson('source_turn_id', 'message_json', 'sourceTurnId'),
      fromJson('root_message_id', 'message_json', 'delegation.rootMessageId'),
      fromJson('result_task_id', 'message_json', 'taskResult.taskId'),
      fromJson('sent_outside_chat', 'message_json', 'sentOutsideChat'),
    ]);
    addMissingColumns(connection, 'projection_attachments', [fromJson('path', 'metadata_json', 'path')]);
    // These are ordinary columns, because a generated column can read only its own row and the
    // values come from the message. Code that inserts a delivery has to set them itself, or the
    // sender stays null and in_chat stays 0.
    addMissingColumns(connection, 'projection_deliveries', ['sender_agent_id TEXT', 'in_chat INTEGER NOT NULL DEFAULT 0']);
    // A message with none of channelId, messaging and taskId gives in_chat 1; one with just a
    // taskId gives 0. A delivery without a message row keeps the defaults. A query has to imply
    // the WHERE of a partial index to use it. An idempotency entry of k1 with the value m1 becomes
    // a row with the created_at of message m1; the join drops entries whose message is gone. The
    // old JSON is emptied last, since the copy reads from it.
    connection.execute(`
      UPDATE projection_deliveries AS delivery SET
        sender_agent_id = message.sender_agent_id,
        in_chat = message.message_json ->> '$.channelId' IS NULL AND message.message_json ->> '$.messaging' IS NULL
          AND message.message_json ->> '$.taskId' IS NULL
      FROM projection_mailbox_messages AS message WHERE message.message_id = delivery.message_id;

      CREATE INDEX IF NOT EXISTS mailbox_messages_sent
        ON projection_mailbox_messages (sender_agent_id, created_at)
        WHERE sender_agent_id IS NOT NULL AND channel_id IS NULL AND result_task_id IS NULL AND sent_outside_chat IS NULL;
      CREATE INDEX IF NOT EXISTS mailbox_messages_answers
        ON projection_mailbox_messages (reply_to_message_id) WHERE reply_to_message_id IS NOT NULL;
      CREATE INDEX IF NOT EXISTS mailbox_messages_channel
        ON projection_mailbox_messages (channel_id) WHERE channel_id IS NOT NULL;
      CREATE INDEX IF NOT EXISTS mailbox_messages_task ON projection_mailbox_messages (task_id) WHERE task_id IS NOT NULL;
      CREATE INDEX IF NOT EXISTS mailbox_messages_turn
        ON projection_mailbox_messages (source_turn_id) WHERE source_turn_id IS NOT NULL;
      CREATE INDEX IF NOT EXISTS mailbox_messages_root
        ON projection_mailbox_messages (root_message_id) WHERE root_message_id IS NOT NULL;
      CREATE INDEX IF NOT EXISTS mailbox_messages_results
        ON projection_mailbox_messages (sender_agent_id, created_at) WHERE result_task_id IS NOT NULL;

      CREATE INDEX IF NOT EXISTS deliveries_open
        ON projection_deliveries (created_at) WHERE status IN ('queued', 'starting', 'running');
      CREATE INDEX IF NOT EXISTS deliveries_chat ON projection_deliveries (recipient_agent_id, created_at) WHERE in_chat = 1;
      CREATE INDEX IF NOT EXISTS deliveries_stopped ON projection_deliveries (recipient_agent_id, created_at)
        WHERE in_chat = 1 AND status IN ('failed', 'interrupted', 'cancelled');
      CREATE INDEX IF NOT EXISTS deliveries_senders
        ON projection_deliveries (recipient_agent_id, sender_agent_id) WHERE sender_agent_id IS NOT NULL;
      CREATE INDEX IF NOT EXISTS deliveries_resumed
        ON projection_deliveries (recipient_agent_id) WHERE delivery_json ->> '$.resumeAfterUsageLimit' IS NOT NULL;
      CREATE INDEX IF NOT EXISTS deliveries_by_turn ON projection_deliveries (turn_id) WHERE turn_id IS NOT NULL;

      CREATE INDEX IF NOT EXISTS attachments_path ON projection_attachments (path) WHERE path IS NOT NULL;

      CREATE TABLE IF NOT EXISTS mailbox_idempotency_keys (
        idempotency_key TEXT PRIMARY KEY NOT NULL,
        message_id TEXT NOT NULL,
        -- The time of the message.
        created_at TEXT NOT NULL
      );

      INSERT INTO mailbox_idempotency_keys (idempotency_key, message_id, created_at)
        SELECT entry.key, entry.value, message.created_at
        FROM projection_queue_state AS state, json_each(state.metadata_json, '$.idempotency') AS entry
        JOIN projection_mailbox_messages AS message ON message.message_id = entry.value
        WHERE state.agent_id = 'mailbox:metadata' ON CONFLICT DO NOTHING;
      UPDATE projection_queue_state SET metadata_json = '{}' WHERE agent_id = 'mailbox:metadata';
    `);
  },
};

/** Mail of builds that called agents bots could no longer be read. */
const renameBots = (connection: Connection): void => {
  // The sender kind is changed below, so a message picked for it is not picked again if this runs
  // a second time.
  const messages = connection.rows(
    `SELECT message_id, message_json FROM projection_mailbox_messages
     WHERE sender_kind = 'bot' OR message_json ->> '$.replyToMessageId' = ''`,
  );
  for (const row of messages) {
    const message = toCurrentMailboxMessage(JSON.parse(requiredStringColumn(row, 'message_json')));
    // JSON and columns change in one statement, so they cannot disagree. A sender kind without
    // 'bot' in it passes through replace unchanged, which matters because the query also picks
    // messages by their reply id.
    connection.run(
      `UPDATE projection_mailbox_messages SET message_json = ?, reply_to_message_id = nullif(reply_to_message_id, ''),
         sender_kind = replace(sender_kind, 'bot', 'agent')
       WHERE message_id = ?`,
      JSON.stringify(message),
      requiredStringColumn(row, 'message_id'),
    );
  }
  // Deliveries carry the old name only inside their JSON, so they are found by that field and no
  // other column is written.
  const deliveries = connection.rows(
    `SELECT delivery_id, delivery_json FROM projection_deliveries WHERE delivery_json ->> '$.recipientBotId' IS NOT NULL`,
  );
  for (const row of deliveries) {
    connection.run(
      'UPDATE projection_deliveries SET delivery_json = ? WHERE delivery_id = ?',
      JSON.stringify(withAgentNames(JSON.parse(requiredStringColumn(row, 'delivery_json')))),
      requiredStringColumn(row, 'delivery_id'),
    );
  }
};
