import { randomUUID } from 'node:crypto';
import type { Rule } from '@tevu/contracts/decoder-kit';
import { createTevuLogger } from '../core/logger.ts';
import type { Connection, DatabaseRow } from '../database/connection.ts';
import type { DatabaseCore } from '../database/database-core.ts';
import { deleteReceiptsOf } from '../database/event-history.ts';
import { requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';
import { MailboxRows } from './mailbox-rows.ts';
import { OpenMail } from './open-mail.ts';
import { type Mail, type StoredDelivery, type StoredMessage, storedDelivery, storedMessage } from './records.ts';

const logger = createTevuLogger('mailbox');

type Value = string | number | null;

/** Reads a stored record. One that cannot be read is left alone and reported: it must not take the others along. */
export const readStored = <T>(rule: Rule<T>, row: DatabaseRow, column: string): T | null => {
  try {
    const value: unknown = JSON.parse(requiredStringColumn(row, column));
    if (rule.is(value)) return value;
  } catch {
    // Reported below, as any other record that does not fit.
  }
  logger.error('A stored mailbox record could not be read.', { column, id: row.id });
  return null;
};

const MAIL = `SELECT delivery.delivery_id AS id, delivery.delivery_json, message.message_json
  FROM projection_deliveries AS delivery JOIN projection_mailbox_messages AS message USING (message_id)`;

/**
 * What the mailbox knows: its rows in the database, and in memory the mail that has not ended. Everything that reads or
 * writes mail goes through here.
 */
export class MailboxState {
  readonly database: DatabaseCore;
  #open: OpenMail | null = null;

  constructor(database: DatabaseCore) {
    this.database = database;
  }

  /** Read anew after a rollback. */
  get open(): OpenMail {
    this.#open ??= new OpenMail(
      this.mails(`WHERE delivery.status IN ('queued', 'starting', 'running') ORDER BY delivery.created_at, delivery.rowid`),
    );
    return this.#open;
  }

  mail(deliveryId: string): Mail | null {
    return this.open.get(deliveryId) ?? this.mails('WHERE delivery.delivery_id = ?', deliveryId)[0] ?? null;
  }

  /** The deliveries of a message, oldest first. */
  mailOf(messageId: string): Mail[] {
    return this.mails('WHERE delivery.message_id = ? ORDER BY delivery.rowid', messageId);
  }

  /** What a turn of the agent reads. */
  mailOfTurn(agentId: string, turnId: string): Mail[] {
    return this.mails('WHERE delivery.recipient_agent_id = ? AND delivery.turn_id = ? ORDER BY delivery.rowid', agentId, turnId);
  }

  /** The agent's mail that went on after a usage limit had stopped its turn. */
  resumedMail(agentId: string): Mail[] {
    return this.mails(
      `WHERE delivery.recipient_agent_id = ? AND delivery.delivery_json ->> '$.resumeAfterUsageLimit' IS NOT NULL
       ORDER BY delivery.rowid`,
      agentId,
    );
  }

  /** `condition` is a fixed text over the tables `delivery` and `message`. */
  mails(condition: string, ...values: Value[]): Mail[] {
    return this.database.connection.rows(`${MAIL} ${condition}`, ...values).flatMap((row) => {
      const delivery = readStored<StoredDelivery>(storedDelivery, row, 'delivery_json');
      const message = readStored<StoredMessage>(storedMessage, row, 'message_json');
      return delivery === null || message === null ? [] : { delivery, message };
    });
  }

  message(messageId: string): StoredMessage | null {
    return this.open.ofMessage(messageId)[0]?.message ?? this.messages('WHERE message_id = ?', messageId)[0] ?? null;
  }

  /** `condition` is a fixed text over the table of messages. */
  messages(condition: string, ...values: Value[]): StoredMessage[] {
    return this.database.connection
      .rows(`SELECT message_id AS id, message_json FROM projection_mailbox_messages ${condition}`, ...values)
      .flatMap((row) => readStored<StoredMessage>(storedMessage, row, 'message_json') ?? []);
  }

  /**
   * The only way in which the mailbox changes: the rows and one event, together with the caller's transaction when there is
   * one. What was taken over into memory is forgotten when that transaction fails.
   */
  write(eventType: string, change: (rows: MailboxRows) => void): void {
    const event = { aggregateType: 'mailbox', aggregateId: 'mailbox', eventType, payload: {} };
    this.database.transaction(() => {
      const { open } = this;
      this.database.afterRollback(() => {
        this.#open = null;
      });
      this.database.dispatch(`mailbox:${eventType}:${randomUUID()}`, [event], (connection, [sequence = 0]) => {
        forgetEarlierEvents(connection, sequence);
        change(new MailboxRows(connection, open, sequence));
      });
    });
  }
}

/** The rows hold the state, so of the events only the newest one is worth keeping. */
const forgetEarlierEvents = (connection: Connection, sequence: number): void => {
  const earlier = connection.rows(
    `SELECT sequence, command_id FROM orchestration_events
     WHERE aggregate_type = 'mailbox' AND aggregate_id = 'mailbox' AND sequence < ?`,
    sequence,
  );
  for (const row of earlier) {
    connection.run('DELETE FROM orchestration_events WHERE sequence = ?', requiredNumberColumn(row, 'sequence'));
  }
  deleteReceiptsOf(
    connection,
    earlier.map((row) => requiredStringColumn(row, 'command_id')),
  );
};
