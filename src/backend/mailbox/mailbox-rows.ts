/*
 * Turns mailbox records into SQL statements on one connection and repeats the changes to messages
 * and deliveries in the in-memory OpenMail. Each stored record is kept whole as JSON, beside
 * columns that queries can filter by, and is stamped with the sequence number of the write.
 * Messages and deliveries are checked against their rules before any statement runs, and memory is
 * changed only after the statements of that method. Attachments of messages, drafts and generated
 * files share one table, told apart by the kind and id of their owner.
 */
import type { Rule } from '@tevu/contracts/decoder-kit';
import type { Connection } from '../database/connection.ts';
import { requiredStringColumn } from '../database/rows.ts';
import type { OpenMail } from './open-mail.ts';
import {
  isExecutionWork,
  type Mail,
  type StoredAttachment,
  type StoredDraft,
  type StoredGeneratedAttachment,
  type StoredMessage,
  senderAgentId,
  storedDelivery,
  storedMessage,
} from './records.ts';

/** A record that the next start could not read would be lost: better refuse it while its sender still has it. */
const assertReadable = <T>(rule: Rule<T>, record: T): void => {
  // Throwing here comes before the first statement of the calling method, so that method has
  // changed neither rows nor memory.
  if (!rule.is(record)) throw new Error('Invalid mailbox record.');
};

type AttachmentOwner = 'mailbox-message' | 'draft' | 'generated';

/** The rows of one write, which also takes over into memory what has not ended. */
export class MailboxRows {
  readonly connection: Connection;
  readonly #open: OpenMail;
  /**
   * Stays the same for the whole write, so all rows put through this object bear one number.
   */
  readonly sequence: number;

  constructor(connection: Connection, open: OpenMail, sequence: number) {
    this.connection = connection;
    this.#open = open;
    this.sequence = sequence;
  }

  /** Behind everything that the agent was ever sent: the numbers of events only rise. */
  nextQueueOrder(agentId: string): number {
    // Relies on the agent's open mail being listed with the highest order last.
    const last = this.#open.of(agentId).at(-1);
    // With sequence 40 and nothing open, the answer is max(40, 0) = 40. If a delivery with order
    // 40 is then put in the same write and is still open, the next answer is 41, although the
    // sequence has not moved.
    return Math.max(this.sequence, (last?.delivery.queueOrder ?? -1) + 1);
  }

  putMessage(message: StoredMessage): void {
    assertReadable(storedMessage, message);
    // Putting a known message again changes its text, JSON and sequence only. The columns for
    // sender, reply and creation time keep what the first insert gave them.
    this.connection.run(
      `INSERT INTO projection_mailbox_messages
         (message_id, sender_kind, sender_agent_id, text, reply_to_message_id, created_at, message_json, last_event_sequence)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (message_id) DO UPDATE SET text = excluded.text, message_json = excluded.message_json,
         last_event_sequence = excluded.last_event_sequence`,
      message.id,
      message.sender.kind,
      senderAgentId(message),
      message.text,
      message.replyToMessageId,
      message.createdAt,
      JSON.stringify(message),
      this.sequence,
    );
    // The flag is derived from the message but stored with its deliveries, so those that already
    // have a row must follow when the message changes. New ones get it in putDelivery.
    this.connection.run(
      'UPDATE projection_deliveries SET in_chat = ? WHERE message_id = ?',
      isExecutionWork(message) ? 0 : 1,
      message.id,
    );
    // All attachment rows are dropped and written anew, so a file that the message no longer has
    // loses its row too.
    this.#deleteAttachments('mailbox-message', message.id);
    for (const attachment of filesOf(message)) {
      this.#putAttachment('mailbox-message', message.id, attachment, message.createdAt);
    }
    this.#open.putMessage(message);
  }

  /** Writes the delivery; its message must have a row. */
  putDelivery(mail: Mail): void {
    const { delivery, message } = mail;
    assertReadable(storedDelivery, delivery);
    // On a conflict the message, recipient, creation time, sender and in_chat columns stay as
    // inserted. A later change of in_chat comes through putMessage.
    this.connection.run(
      `INSERT INTO projection_deliveries
         (delivery_id, message_id, recipient_agent_id, status, turn_id, error, created_at, delivery_json, last_event_sequence,
          sender_agent_id, in_chat)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (delivery_id) DO UPDATE SET status = excluded.status, turn_id = excluded.turn_id, error = excluded.error,
         delivery_json = excluded.delivery_json, last_event_sequence = excluded.last_event_sequence`,
      delivery.id,
      delivery.messageId,
      delivery.recipientAgentId,
      delivery.status,
      delivery.turnId,
      delivery.error,
      delivery.createdAt,
      JSON.stringify(delivery),
      this.sequence,
      senderAgentId(message),
      isExecutionWork(message) ? 0 : 1,
    );
    this.#open.put(mail);
  }

  /** Whoever sends with this key again gets this message. */
  putKey(idempotencyKey: string, { id, createdAt }: StoredMessage): void {
    // Takes the creation time of the message, not of this write, so an imported key is as old as
    // its message.
    this.connection.run(
      'INSERT INTO mailbox_idempotency_keys (idempotency_key, message_id, created_at) VALUES (?, ?, ?)',
      idempotencyKey,
      id,
      createdAt,
    );
  }

  /** Deletes messages with all that belongs to them, and answers the files that they had. */
  deleteMessages(messageIds: readonly string[]): string[] {
    // One JSON array is bound as a single parameter, whatever the number of ids. An empty list
    // becomes "[]" and matches no row.
    const ids = JSON.stringify(messageIds);
    // The paths must be read before their rows are deleted below. A file that several of these
    // messages name is listed once. Nothing is removed from disk here: the caller gets the paths.
    const paths = this.connection.rows(
      `SELECT DISTINCT path FROM projection_attachments
       WHERE owner_kind = 'mailbox-message' AND owner_id IN (SELECT value FROM json_each(?))`,
      ids,
    );
    // A message bears the id of its delivery in the recipient's chat, and its own in the sender's.
    this.connection.run(
      `DELETE FROM projection_reactions WHERE (agent_id, message_id) IN (
         SELECT recipient_agent_id, delivery_id FROM projection_deliveries WHERE message_id IN (SELECT value FROM json_each(:ids))
         UNION ALL SELECT sender_agent_id, message_id FROM projection_mailbox_messages
         WHERE message_id IN (SELECT value FROM json_each(:ids)) AND sender_agent_id IS NOT NULL)`,
      { ids },
    );
    // Must come after the reactions, whose query finds them through the delivery and message rows.
    this.connection.run('DELETE FROM projection_deliveries WHERE message_id IN (SELECT value FROM json_each(?))', ids);
    this.connection.run('DELETE FROM mailbox_idempotency_keys WHERE message_id IN (SELECT value FROM json_each(?))', ids);
    this.connection.run(
      `DELETE FROM projection_attachments
       WHERE owner_kind = 'mailbox-message' AND owner_id IN (SELECT value FROM json_each(?))`,
      ids,
    );
    this.connection.run('DELETE FROM projection_mailbox_messages WHERE message_id IN (SELECT value FROM json_each(?))', ids);
    // Memory lets go of the deliveries too; otherwise they would still count as open mail and
    // affect the next queue order.
    for (const id of messageIds) for (const { delivery } of this.#open.ofMessage(id)) this.#open.remove(delivery.id);
    return paths.map((row) => requiredStringColumn(row, 'path'));
  }

  /** The messages stay, for their other recipients. */
  deleteDeliveriesTo(agentId: string): void {
    // Only delivery rows go: messages, their attachments and their keys are not touched.
    this.connection.run('DELETE FROM projection_deliveries WHERE recipient_agent_id = ?', agentId);
    for (const { delivery } of this.#open.of(agentId)) this.#open.remove(delivery.id);
  }

  putDraft(draft: StoredDraft): void {
    // A draft is its own owner: its id serves as owner id and attachment id alike, so it can be
    // found and deleted by that one id. The time counts only for a new row.
    this.#putAttachment('draft', draft.id, draft, new Date().toISOString());
  }

  deleteDraft(draftId: string): void {
    this.#deleteAttachments('draft', draftId);
  }

  putGenerated(attachment: StoredGeneratedAttachment): void {
    // Stored like a draft, under its own id as owner, but with another kind, so deleting a draft
    // never reaches it.
    this.#putAttachment('generated', attachment.id, attachment, new Date().toISOString());
  }

  deleteGenerated(attachmentId: string): void {
    this.#deleteAttachments('generated', attachmentId);
  }

  #putAttachment(owner: AttachmentOwner, ownerId: string, attachment: StoredAttachment, createdAt: string): void {
    // Owner kind, owner id and attachment id together make the key, so the same attachment can
    // have a row under several owners. A conflict refreshes name, metadata and sequence but keeps
    // the first creation time.
    this.connection.run(
      `INSERT INTO projection_attachments
         (owner_kind, owner_id, attachment_id, name, created_at, metadata_json, last_event_sequence)
       VALUES (?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (owner_kind, owner_id, attachment_id) DO UPDATE SET name = excluded.name,
         metadata_json = excluded.metadata_json, last_event_sequence = excluded.last_event_sequence`,
      owner,
      ownerId,
      attachment.id,
      attachment.name,
      createdAt,
      JSON.stringify(attachment),
      this.sequence,
    );
  }

  #deleteAttachments(owner: AttachmentOwner, ownerId: string): void {
    // Takes every row of the owner: all files of a message, but just the one row of a draft or
    // generated file.
    this.connection.run('DELETE FROM projection_attachments WHERE owner_kind = ? AND owner_id = ?', owner, ownerId);
  }
}

/** The attachments and the recording of a spoken message. */
export const filesOf = ({ attachments, voiceRecording }: StoredMessage): readonly StoredAttachment[] =>
  voiceRecording === undefined ? attachments : [...attachments, voiceRecording];
