/*
 * Builds a working mailbox for one test: a temporary database, real files in a folder beside it,
 * and short helpers for sending and attaching. `temporaryMailbox` opens the store through the same
 * inner function that `reopen` uses, so both runs share one database and one file root. The
 * helpers stay bound to the first store; after `reopen`, a test works with the store it returns.
 */
import { randomUUID } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { Effect } from 'effect';
import { onTestFinished } from 'vitest';
import { temporaryDatabase } from '../../database/testing/temporary-database.ts';
import type { TevuDatabase } from '../../database/tevu-database.ts';
import type { MailboxHooks } from '../hooks.ts';
import type { MailboxFiles } from '../mailbox-files.ts';
import { createMailboxStore, type MailboxStore } from '../mailbox-store.ts';
import type { NewMessage } from '../sending.ts';
import { silentHooks } from './silent-hooks.ts';

/** Real files, each in a folder of its own below the database's. */
export const filesBeside = ({ userDataPath }: TevuDatabase): MailboxFiles => {
  const root = join(userDataPath, 'Transfers');
  const keep = (name: string, write: (path: string) => void) => {
    // The random id names the folder, so two files called 'notes' never overwrite each other. It
    // also fills `sha256`, which means equal contents do not get equal values there.
    const id = randomUUID();
    const path = join(root, id, name);
    mkdirSync(dirname(path), { recursive: true });
    write(path);
    // Measured after `write`, since the size comes from the file that now exists.
    const { size } = statSync(path);
    return { id, name, size, kind: 'file', mimeType: 'text/plain', previewKind: 'text', path, sha256: id } as const;
  };
  return {
    initialize: () => Effect.void,
    // Drafts come back with the copied paths first and the data entries after them, each group in
    // its given order. An entry with neither `file` nor `bytes` becomes an empty file.
    prepareDrafts: (paths, data) =>
      Effect.sync(() => [
        ...paths.map((from) => keep(basename(from), (path) => copyFileSync(from, path))),
        ...data.map((one) =>
          keep(one.name, (path) =>
            writeFileSync(path, 'file' in one ? readFileSync(one.file.fd) : 'bytes' in one ? one.bytes : ''),
          ),
        ),
      ]),
    // Removes the file's whole folder, which holds nothing else. `force` makes a second removal
    // succeed quietly.
    removeFile: (path) => Effect.sync(() => rmSync(dirname(path), { recursive: true, force: true })),
  };
};

export interface TemporaryMailbox {
  readonly database: TevuDatabase;
  readonly mailbox: MailboxStore;
  /** The same files with a new store, as after a restart. */
  readonly reopen: () => Promise<MailboxStore>;
  /** Sends as the person at this computer; answers the delivery's id. */
  readonly say: (agentId: string, text: string, more?: Partial<NewMessage>) => string;
  /** Sends from one agent to others; answers the message's id. */
  readonly tell: (senderId: string, recipientAgentIds: string[], text: string, more?: Partial<NewMessage>) => string;
  /** Keeps a file as a draft; answers its id and where it lies. */
  readonly attach: (name: string) => Promise<{ id: string; path: string; exists: () => boolean }>;
}

/** A mailbox over a new database, for one test. */
export const temporaryMailbox = async (hooks: Partial<MailboxHooks> = {}): Promise<TemporaryMailbox> => {
  const database = temporaryDatabase();
  const open = async (): Promise<MailboxStore> => {
    // Hooks passed by the test replace the silent ones one by one; the rest stay silent.
    const mailbox = createMailboxStore({ database, files: filesBeside(database), hooks: { ...silentHooks, ...hooks } });
    // Registered before `initialize`, so the store is disposed even when that fails. Every
    // reopened store registers its own disposal.
    onTestFinished(() => mailbox.dispose());
    await Effect.runPromise(mailbox.initialize());
    return mailbox;
  };
  const mailbox = await open();
  return {
    database,
    mailbox,
    // The database is closed first, so the new store has to rebuild its state from what was
    // stored.
    reopen: () => {
      database.close();
      return open();
    },
    say: (agentId, text, more) => {
      // `more` is spread last and can override the defaults: `recipientAgentIds: ['ann', 'ben']`
      // replaces the single agent. The id returned is then that of the first delivery only.
      const message = { sender: { kind: 'user' }, recipientAgentIds: [agentId], text, typedInWindow: true, ...more } as const;
      return mailbox.enqueueNow(message).deliveries[0]?.id ?? '';
    },
    // Returns the message's id rather than a delivery's, because `replyToMessageId` refers to
    // messages.
    tell: (agentId, recipientAgentIds, text, more) =>
      mailbox.enqueueNow({ sender: { kind: 'agent', agentId }, recipientAgentIds, text, ...more }).messageId,
    attach: async (name) => {
      // The content is the name itself, so 'notes' gives a file of 5 bytes.
      const data = [{ name, mimeType: 'text/plain', bytes: Buffer.from(name) }];
      const [draft] = await Effect.runPromise(mailbox.prepareImportedAttachments([], data));
      const id = draft?.id ?? '';
      const path = mailbox.resolveAttachment(id)?.path ?? '';
      // `exists` looks at the disk on each call, so a test can ask before and after a deletion.
      return { id, path, exists: () => existsSync(path) };
    },
  };
};
