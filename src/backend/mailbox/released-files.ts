/*
 * Keeps a list in the database of files that records gave up, and works it off against the disk.
 * Noting runs on the connection of the caller's write, next to the change that releases the files;
 * removal reads the list back on its own, so it also picks up what earlier runs left behind. A row
 * leaves the list once its file is removed or turns out to be in use.
 */
import { randomUUID } from 'node:crypto';
import { errorMessage } from '@tevu/contracts/user-errors';
import { Effect, Result } from 'effect';
import { createTevuLogger } from '../core/logger.ts';
import type { Connection } from '../database/connection.ts';
import { requiredStringColumn } from '../database/rows.ts';
import type { MailboxFiles } from './mailbox-files.ts';
import type { MailboxRows } from './mailbox-rows.ts';
import type { MailboxState } from './mailbox-state.ts';

const logger = createTevuLogger('mailbox');
const LAST_ERROR = 2000;

/**
 * A record marked with `deletedAt` keeps its row but no longer counts as a use of the file.
 */
const isInUse = (connection: Connection, path: string): boolean =>
  connection.row(
    `SELECT 1 FROM projection_attachments WHERE path = ? AND metadata_json ->> '$.deletedAt' IS NULL LIMIT 1`,
    path,
  ) !== null;

/** Notes down files that records of this write gave up. */
export const releaseFiles = ({ connection }: MailboxRows, eventType: string, paths: readonly string[]): void => {
  for (const path of new Set(paths)) {
    connection.run(
      'INSERT INTO file_deletion_outbox (id, path, event_type, created_at) VALUES (?, ?, ?, ?)',
      randomUUID(),
      path,
      eventType,
      new Date().toISOString(),
    );
  }
};

/** Removes the noted files that no record uses any more. One that cannot be removed now is tried again after the next release and the next start. */
export const removeReleasedFiles = Effect.fn('MailboxStore.removeReleasedFiles')(function* (
  { database }: MailboxState,
  files: MailboxFiles,
) {
  const released = database.connection.rows('SELECT id, path FROM file_deletion_outbox ORDER BY created_at, rowid');
  for (const row of released) {
    const id = requiredStringColumn(row, 'id');
    const path = requiredStringColumn(row, 'path');
    // A path that a record uses counts as done: the file stays and its note is dropped.
    const removed = isInUse(database.connection, path) ? Result.void : yield* Effect.result(files.removeFile(path));
    if (Result.isSuccess(removed)) {
      database.connection.run('DELETE FROM file_deletion_outbox WHERE id = ?', id);
      continue;
    }
    // The row stays for the next run, and the loop goes on, so one stubborn file does not hold up
    // the others.
    const reason = errorMessage(removed.failure.cause, 'The file could not be removed.');
    logger.warn('A released file could not be removed.', { path, reason });
    database.connection.run(
      'UPDATE file_deletion_outbox SET attempts = attempts + 1, last_error = ? WHERE id = ?',
      reason.slice(0, LAST_ERROR),
      id,
    );
  }
});
