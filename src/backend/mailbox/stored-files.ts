/*
 * Answers where the files of the mailbox lie and who shows them, and deletes them singly, with an
 * agent or with a channel. The three deletions share one path: a write changes the records and
 * returns the paths they gave up, those are noted in the same write, and the disk is touched after
 * it. The returned paths may therefore repeat or still be in use elsewhere, because the noting
 * drops repeats and the removal checks each path again.
 */
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import type { DatabaseRow } from '../database/connection.ts';
import { optionalStringColumn, requiredStringColumn } from '../database/rows.ts';
import type { MailboxFiles } from './mailbox-files.ts';
import { filesOf, type MailboxRows } from './mailbox-rows.ts';
import { type MailboxState, readStored } from './mailbox-state.ts';
import { type StoredAttachment, type StoredGeneratedAttachment, storedAttachment, storedGeneratedAttachment } from './records.ts';
import { releaseFiles, removeReleasedFiles } from './released-files.ts';
import { attachmentSummaryOf } from './views.ts';

const { sync } = causeHelpers(StoredStateFailure);

export interface StoredFile {
  readonly attachment: AttachmentSummary;
  readonly path: string;
  readonly source: 'attachment' | 'generated';
  /** Null for a generated file. */
  readonly messageId: string | null;
  /** The sender, else the first recipient; the agent that made a generated file. */
  readonly agentId: string | null;
  /**
   * The time of the message; null for a generated file.
   */
  readonly createdAt: string | null;
}

/** The files of messages and those that agents made. Several records can share one file. */
export interface StoredFiles {
  /** Call it inside the transaction that writes the chat which shows them. */
  addGeneratedAttachments(attachments: readonly StoredGeneratedAttachment[]): void;
  /** Where a file lies that a message, a recording, an agent's answer or a draft shows. */
  resolveAttachment(attachmentId: string): { path: string; name: string; mimeType: string } | null;
  /** The agents in whose own chats the file is shown. */
  agentsShowing(attachmentId: string): string[];
  /** All that the person has not deleted. */
  listStoredFiles(): StoredFile[];
  /** The records stay and say when; the file goes when no other record uses it. */
  deleteStoredFile(fileId: string): Effect.Effect<void, StoredStateFailure>;
  /**
   * Generated files that belong to one of `channelThreadIds` are kept, although the agent made
   * them.
   */
  deleteAgentData(agentId: string, channelThreadIds?: readonly string[]): Effect.Effect<void, StoredStateFailure>;
  /**
   * `threadIds` names the threads whose generated files go along with the channel's messages.
   */
  deleteChannelData(channelId: string, threadIds?: readonly string[]): Effect.Effect<void, StoredStateFailure>;
}

const textOf = (column: string, row: DatabaseRow): string => requiredStringColumn(row, column);

export const storedFiles = (state: MailboxState, files: MailboxFiles): StoredFiles => {
  const { database } = state;

  // The condition becomes part of the SQL text as it stands, so callers pass fixed text and bind
  // what varies through `values`. A record that `readStored` answers with null is left out.
  const generatedFiles = (condition: string, ...values: string[]): StoredGeneratedAttachment[] =>
    database.connection
      .rows(
        `SELECT attachment_id AS id, metadata_json FROM projection_attachments WHERE owner_kind = 'generated' AND ${condition}`,
        ...values,
      )
      .flatMap((row) => readStored<StoredGeneratedAttachment>(storedGeneratedAttachment, row, 'metadata_json') ?? []);

  /** Runs the deletion as one write, then removes the files that it answers, as far as no record uses them. */
  const release = Effect.fn('MailboxStore.release')(function* (
    eventType: string,
    change: (rows: MailboxRows) => readonly string[],
  ) {
    // Change and notes belong to one write: a stop right after it leaves notes from which the
    // removal can still be done. If the write fails, the removal below does not run.
    yield* sync(() => state.write(eventType, (rows) => releaseFiles(rows, eventType, change(rows))));
    yield* removeReleasedFiles(state, files);
  });

  // Returns the same object for any other file, and for one that is already marked, so a second
  // deletion does not move the first time.
  const markDeleted = <File extends StoredAttachment>(file: File, fileId: string, deletedAt: string): File =>
    file.id === fileId && file.deletedAt === undefined ? { ...file, deletedAt } : file;

  return {
    addGeneratedAttachments: (attachments) =>
      state.write('attachment.generated-batch', (rows) => {
        for (const attachment of attachments) rows.putGenerated(attachment);
      }),

    resolveAttachment: (attachmentId) => {
      // Drafts count here too, unlike in `listStoredFiles`. Once a record has `deletedAt` it no
      // longer resolves, even while another record keeps the file on disk.
      const row = database.connection.row(
        `SELECT path, name, metadata_json ->> '$.mimeType' AS mime_type FROM projection_attachments
         WHERE owner_kind IN ('mailbox-message', 'generated', 'draft') AND attachment_id = ?
           AND metadata_json ->> '$.deletedAt' IS NULL LIMIT 1`,
        attachmentId,
      );
      return row && { path: textOf('path', row), name: textOf('name', row), mimeType: textOf('mime_type', row) };
    },

    // TODO(channels): the files of a channel's chat, for those who may see the channel.
    agentsShowing: (attachmentId) =>
      database.connection
        .rows(
          `WITH shown AS (
             SELECT message_id, sender_agent_id FROM projection_mailbox_messages
             WHERE channel_id IS NULL AND message_id IN (SELECT owner_id FROM projection_attachments
               WHERE owner_kind = 'mailbox-message' AND attachment_id = :attachmentId))
           SELECT sender_agent_id AS agent_id FROM shown WHERE sender_agent_id IS NOT NULL
           UNION SELECT recipient_agent_id FROM projection_deliveries WHERE message_id IN (SELECT message_id FROM shown)
           UNION SELECT metadata_json ->> '$.ownerAgentId' FROM projection_attachments
             WHERE owner_kind = 'generated' AND attachment_id = :attachmentId AND metadata_json ->> '$.ownerAgentId' IS NOT NULL`,
          { attachmentId },
        )
        .map((row) => textOf('agent_id', row)),

    listStoredFiles: () => {
      // A message without a sending agent is listed under its first recipient, by the order in
      // which the deliveries were stored. The row ids settle the order of messages with the same
      // time and of files within one message.
      const sent = database.connection.rows(
        `SELECT attachment.attachment_id AS id, attachment.metadata_json, message.message_id, message.created_at,
           coalesce(message.sender_agent_id, (SELECT recipient_agent_id FROM projection_deliveries
             WHERE message_id = message.message_id ORDER BY rowid LIMIT 1)) AS agent_id
         FROM projection_attachments AS attachment
         JOIN projection_mailbox_messages AS message ON message.message_id = attachment.owner_id
         WHERE attachment.owner_kind = 'mailbox-message' AND attachment.metadata_json ->> '$.deletedAt' IS NULL
         ORDER BY message.created_at, message.rowid, attachment.rowid`,
      );
      // Files of messages come first, oldest message first; generated files follow, as they have
      // no time to sort by.
      return [
        ...sent.flatMap((row): StoredFile | [] => {
          const file = readStored<StoredAttachment>(storedAttachment, row, 'metadata_json');
          if (file === null) return [];
          return {
            attachment: attachmentSummaryOf(file),
            path: file.path,
            source: 'attachment',
            messageId: textOf('message_id', row),
            agentId: optionalStringColumn(row, 'agent_id'),
            createdAt: textOf('created_at', row),
          };
        }),
        ...generatedFiles(`metadata_json ->> '$.deletedAt' IS NULL`).map(
          (file): StoredFile => ({
            attachment: attachmentSummaryOf(file),
            path: file.path,
            source: 'generated',
            messageId: null,
            agentId: file.ownerAgentId ?? null,
            createdAt: null,
          }),
        ),
      ];
    },

    // The id is looked up among generated files and message files alike. An unknown id changes no
    // record, but the removal still runs and retries files noted earlier.
    deleteStoredFile: (fileId) =>
      release('mailbox.file-deleted', (rows) => {
        const deletedAt = new Date().toISOString();
        const generated = generatedFiles('attachment_id = ?', fileId);
        const messages = state.messages(
          `WHERE message_id IN (SELECT owner_id FROM projection_attachments
             WHERE owner_kind = 'mailbox-message' AND attachment_id = ?)`,
          fileId,
        );
        for (const file of generated) rows.putGenerated(markDeleted(file, fileId, deletedAt));
        // The mark is set in the message itself, on its attachments and its voice recording, and
        // the whole message is stored again.
        for (const message of messages) {
          rows.putMessage({
            ...message,
            attachments: message.attachments.map((file) => markDeleted(file, fileId, deletedAt)),
            voiceRecording: message.voiceRecording && markDeleted(message.voiceRecording, fileId, deletedAt),
          });
        }
        const all = [...generated, ...messages.flatMap(filesOf)];
        // `filesOf` gives all files of a message, so the filter keeps the others from being noted.
        // For a message with files a and b, deleting a returns just the path of a.
        return all.filter(({ id }) => id === fileId).map(({ path }) => path);
      }),

    // A message goes when no other agent received it and it was either sent by this agent or sent
    // to it by someone without an agent row, such as the person. Messages in channels are not
    // touched. For example, a message from the person to Ann and Ben survives Ann's deletion, and
    // goes with Ben's.
    deleteAgentData: (agentId, channelThreadIds = []) =>
      release('mailbox.agent-data-deleted', (rows) => {
        // What other agents sent stays in their chats, and so do its files.
        const messages = rows.connection.rows(
          `SELECT message_id FROM projection_mailbox_messages AS message
           WHERE channel_id IS NULL
             AND (sender_agent_id = :agentId
               OR message_id IN (SELECT message_id FROM projection_deliveries WHERE recipient_agent_id = :agentId)
                 AND NOT EXISTS (SELECT 1 FROM projection_agents WHERE agent_id = message.sender_agent_id))
             AND NOT EXISTS (SELECT 1 FROM projection_deliveries
               WHERE message_id = message.message_id AND recipient_agent_id <> :agentId)`,
          { agentId },
        );
        // The query above finds messages through the agent's deliveries, so it must run before
        // those are deleted. In the reverse order, what the person sent to this agent would no
        // longer match and would stay.
        const paths = rows.deleteMessages(messages.map((row) => textOf('message_id', row)));
        // Clears what is left: the agent's deliveries of messages that stay because others sent or
        // received them.
        rows.deleteDeliveriesTo(agentId);
        rows.connection.run('DELETE FROM projection_reactions WHERE agent_id = ?', agentId);
        rows.connection.run('DELETE FROM projection_queue_state WHERE agent_id = ?', agentId);
        rows.connection.run('DELETE FROM delegation_budget_requests WHERE agent_id = ?', agentId);
        rows.connection.run('DELETE FROM delegation_autonomous_roots WHERE agent_id = ?', agentId);
        // What the agent made for a channel is shown there, so files whose owner thread is among
        // the given ones are filtered out and survive.
        const generated = generatedFiles(`metadata_json ->> '$.ownerAgentId' = ?`, agentId).filter(
          ({ ownerThreadId }) => !channelThreadIds.some((threadId) => threadId === ownerThreadId),
        );
        for (const { id } of generated) rows.deleteGenerated(id);
        return [...paths, ...generated.map(({ path }) => path)];
      }),

    deleteChannelData: (channelId, threadIds = []) =>
      release('mailbox.channel-data-deleted', (rows) => {
        // Who sent or received a message plays no part here; the channel id alone decides.
        const messages = rows.connection.rows(
          'SELECT message_id FROM projection_mailbox_messages WHERE channel_id = ?',
          channelId,
        );
        const paths = rows.deleteMessages(messages.map((row) => textOf('message_id', row)));
        // The ids are bound as one JSON array, which takes a list of any length in a single
        // parameter. Without threads it is `[]`, which matches no file.
        const generated = generatedFiles(
          `metadata_json ->> '$.ownerThreadId' IN (SELECT value FROM json_each(?))`,
          JSON.stringify(threadIds),
        );
        for (const { id } of generated) rows.deleteGenerated(id);
        // The records are already gone from the tables at this point, so these paths are all that
        // leads to the files.
        return [...paths, ...generated.map(({ path }) => path)];
      }),
  };
};
