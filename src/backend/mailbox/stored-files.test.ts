/*
 * Checks when a file really leaves the disk as the records that show it go away. The tests attach
 * real files, delete agents or single files through the mailbox, and compare what the records say
 * with what still exists. The last one writes to the tables directly to set up a removal that
 * never finished, then reopens the mailbox.
 */
import { describe, expect, test } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { temporaryMailbox } from './testing/temporary-mailbox.ts';

describe('stored files', () => {
  test('deleting an agent keeps every file that something else still shows', async () => {
    const { attach, database, mailbox, say, tell } = await temporaryMailbox();
    const [own, shared, sent, passed] = [
      await attach('own'),
      await attach('shared'),
      await attach('sent'),
      await attach('passed'),
    ];
    // The deletion looks up whether a message's sender still has a row here, so both agents need
    // one.
    for (const agentId of ['ann', 'ben']) {
      database.connection.run(
        `INSERT INTO projection_agents (agent_id, model, sort_order, agent_json, last_event_sequence) VALUES (?, '', 0, '{}', 0)`,
        agentId,
      );
    }
    say('ann', 'Only for Ann', { draftIds: [own.id] });
    say('ann', 'For both', { draftIds: [shared.id], recipientAgentIds: ['ann', 'ben'] });
    tell('ann', ['ben'], 'From Ann', { draftIds: [sent.id] });
    tell('ben', ['ann'], 'From Ben', { draftIds: [passed.id] });

    await runCauseEffect(mailbox.deleteAgentData('ann'));
    // Only the first file had no one but Ann: Ben also received the second, received the third
    // from her, and sent the fourth himself.
    expect([own, shared, sent, passed].map((file) => file.exists())).toEqual([false, true, true, true]);
    expect(mailbox.listStoredFiles().map(({ attachment }) => attachment.name)).toEqual(['shared', 'sent', 'passed']);

    // With Ann's row gone, her message to Ben has no remaining sender and goes with his data.
    database.connection.run(`DELETE FROM projection_agents WHERE agent_id = 'ann'`);
    await runCauseEffect(mailbox.deleteAgentData('ben'));
    expect([shared, sent, passed].map((file) => file.exists())).toEqual([false, false, false]);
    expect(database.connection.rows('SELECT * FROM projection_mailbox_messages')).toEqual([]);
  });

  test('a file that two records share goes with the last of them', async () => {
    const { attach, mailbox, say } = await temporaryMailbox();
    const file = await attach('picture');
    say('ann', 'Look', { draftIds: [file.id] });
    const [stored] = mailbox.listStoredFiles();
    // A second record under its own id that points to the same path.
    mailbox.addGeneratedAttachments([
      { id: 'copy', name: 'copy', size: 1, kind: 'file', mimeType: '', previewKind: 'none', path: file.path, sha256: '' },
    ]);
    await runCauseEffect(mailbox.deleteStoredFile(stored?.attachment.id ?? ''));
    expect(mailbox.resolveAttachment(file.id)).toBeNull();
    // The message's record is marked as deleted, but the copy still uses the path.
    expect(file.exists()).toBe(true);
    await runCauseEffect(mailbox.deleteStoredFile('copy'));
    expect(file.exists()).toBe(false);
  });

  test('a file whose removal was cut off goes at the next start, and the files of unsent messages stay', async () => {
    const { attach, database, reopen, say } = await temporaryMailbox();
    const [released, used, draft] = [await attach('released'), await attach('used'), await attach('draft')];
    say('ann', 'Hello', { draftIds: [used.id] });
    // Takes away the record but leaves the file on disk, as after a stop between the write and the
    // removal.
    database.connection.run(`DELETE FROM projection_attachments WHERE attachment_id = ?`, released.id);
    for (const { id, path } of [released, used]) {
      database.connection.run(
        `INSERT INTO file_deletion_outbox (id, path, event_type, created_at) VALUES (?, ?, 'mailbox.file-deleted', '')`,
        id,
        path,
      );
    }
    const restarted = await reopen();
    // The used file was noted as well, but a message shows it, so just its note goes. The draft
    // was never noted.
    expect([released, used, draft].map((file) => file.exists())).toEqual([false, true, true]);
    expect(restarted.draftName(draft.id)).toBe('draft');
  });
});
