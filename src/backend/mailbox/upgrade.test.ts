import { expect, test } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { temporaryFolder } from '../core/testing/temporary-folder.ts';
import { databasePath, openConnection } from '../database/open-database.ts';
import { migrateTevuDatabase } from '../database/schema/migrate.ts';
import { MIGRATIONS } from '../database/schema/registry.ts';
import { TevuDatabase } from '../database/tevu-database.ts';
import { createMailboxStore } from './mailbox-store.ts';
import { silentHooks } from './testing/silent-hooks.ts';
import { filesBeside } from './testing/temporary-mailbox.ts';

/** Mail as builds stored it that called agents bots and kept all idempotency keys in one text. */
const createOldMailbox = (userDataPath: string): void => {
  const connection = openConnection(databasePath(userDataPath));
  migrateTevuDatabase(connection, { migrations: MIGRATIONS.filter(({ version }) => version <= 56) });
  const common = { createdAt: '2025-01-01T00:00:00.000Z', attachments: [], replyToMessageId: '' };
  const messages = [
    { ...common, id: 'asked', text: 'Ask the bot', sender: { kind: 'user' } },
    { ...common, id: 'sent', text: 'Done', sender: { kind: 'bot', botId: 'ben' } },
    { ...common, id: 'task', text: 'In a task', sender: { kind: 'user' }, taskId: 'task' },
  ];
  for (const message of messages) {
    connection.run(
      `INSERT INTO projection_mailbox_messages
         (message_id, sender_kind, sender_agent_id, text, reply_to_message_id, created_at, message_json, last_event_sequence)
       VALUES (?, ?, ?, ?, '', ?, ?, 0)`,
      message.id,
      message.sender.kind,
      message.sender.botId ?? null,
      message.text,
      message.createdAt,
      JSON.stringify(message),
    );
    const delivery = {
      id: `to-${message.id}`,
      messageId: message.id,
      recipientBotId: 'ann',
      status: 'completed',
      turnId: null,
      error: null,
      createdAt: message.createdAt,
      queueOrder: 0,
    };
    connection.run(
      `INSERT INTO projection_deliveries
         (delivery_id, message_id, recipient_agent_id, status, created_at, delivery_json, last_event_sequence)
       VALUES (?, ?, 'ann', 'completed', ?, ?, 0)`,
      delivery.id,
      message.id,
      message.createdAt,
      JSON.stringify(delivery),
    );
  }
  connection.run(
    `INSERT INTO projection_queue_state (agent_id, paused, metadata_json, last_event_sequence) VALUES ('mailbox:metadata', 0, ?, 0)`,
    JSON.stringify({ idempotency: { 'user-send:1': 'asked', 'user-send:2': 'gone' } }),
  );
  connection.close();
};

test('mail of older builds is found after the upgrade', async () => {
  const userDataPath = await temporaryFolder();
  createOldMailbox(userDataPath);
  const database = new TevuDatabase({ userDataPath });
  const mailbox = createMailboxStore({ database, files: filesBeside(database), hooks: silentHooks });
  await runCauseEffect(mailbox.initialize());
  expect(mailbox.listQueue('ann').deliveries).toMatchObject([
    { text: 'Ask the bot', replyToMessageId: null },
    { text: 'Done', sender: { kind: 'agent', agentId: 'ben' } },
  ]);
  expect(mailbox.senderAgentIdsForRecipient('ann')).toEqual(['ben']);
  expect(mailbox.hasTaskMessages('ann', 'task')).toBe(true);
  expect(mailbox.receiptForKey('user-send:1')?.messageId).toBe('asked');
  expect(mailbox.receiptForKey('user-send:2')).toBeNull();
  database.close();
});
