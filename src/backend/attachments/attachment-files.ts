/**
 * The folder that keeps the files of chats. Each file lies in a folder of its own, under its own name, and never moves: what a
 * file is used for stands in the records that name it.
 */
import { createHash, randomUUID } from 'node:crypto';
import { constants, createWriteStream } from 'node:fs';
import { type FileHandle, lstat, mkdir, open, realpath, rm, rmdir, unlink } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { schemeAddress } from '@tevu/contracts/custom-schemes';
import { DISK_ATTACHMENT_LIMITS } from '@tevu/contracts/input-limits';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { isMissingFileError } from '../core/atomic-files.ts';
import { causeHelpers, wrappingFailure } from '../core/effect-boundary.ts';
import type { FileData, MailboxFiles } from '../mailbox/mailbox-files.ts';
import type { StoredAttachment, StoredGeneratedAttachment } from '../mailbox/records.ts';
import { attachmentMetadata } from './attachment-metadata.ts';
import { sanitizeName, uniqueName } from './file-names.ts';
import { isWithin } from './paths.ts';

export class AttachmentFailure extends wrappingFailure('AttachmentFailure') {}
const { io } = causeHelpers(AttachmentFailure);

/** A file to keep a copy of: on the disk, open already, in memory, or on its way here. */
export type FileSource =
  | { readonly path: string; readonly name?: string; readonly mimeType?: string }
  | { readonly file: FileHandle; readonly name: string; readonly mimeType?: string }
  | { readonly bytes: Uint8Array; readonly name: string; readonly mimeType?: string }
  | { readonly chunks: AsyncIterable<Uint8Array>; readonly name: string; readonly mimeType?: string };
export interface GeneratedFileOwner {
  readonly ownerAgentId?: string;
  readonly ownerThreadId?: string | null;
}

/** A pipe would never end, so opening does not wait for one. */
const openFile = async (path: string): Promise<FileHandle> => {
  try {
    return await open(path, constants.O_RDONLY | (constants.O_NONBLOCK ?? 0));
  } catch (failure) {
    throw isMissingFileError(failure) ? new Error(sourceText('error.attachment.unavailable')) : failure;
  }
};

export class AttachmentFiles implements MailboxFiles {
  readonly #root: string;

  constructor({ folder }: { readonly folder: string }) {
    this.#root = folder;
  }

  initialize(): Effect.Effect<void, AttachmentFailure> {
    return io(async () => void (await mkdir(this.#root, { recursive: true, mode: 0o700 })));
  }

  /** All of them, or none. */
  prepareDrafts(
    paths: readonly string[],
    data: readonly FileData[],
  ): Effect.Effect<readonly StoredAttachment[], AttachmentFailure> {
    return this.#keepAll([...paths.map((path) => ({ path })), ...data]);
  }

  /** Files that an agent made. Nothing names them yet: their records are stored with the chat that shows them. */
  keepGenerated(
    sources: readonly FileSource[],
    owner: GeneratedFileOwner,
  ): Effect.Effect<readonly StoredGeneratedAttachment[], AttachmentFailure> {
    return Effect.map(this.#keepAll(sources), (files) => files.map((file) => ({ ...file, ...owner })));
  }

  removeFile(path: string): Effect.Effect<void, AttachmentFailure> {
    return io(async () => {
      const file = await this.#managedFile(path);
      if (file === null) return;
      await unlink(file);
      // An older build kept several files in one folder.
      await rmdir(dirname(file)).catch(() => {});
    });
  }

  /** The real place of a file of this folder; null for anything else, and when it is gone. */
  async #managedFile(path: string): Promise<string | null> {
    try {
      const [root, folder] = await Promise.all([realpath(this.#root), realpath(dirname(path))]);
      const file = join(folder, basename(path));
      return isWithin(root, folder) && (await lstat(file)).isFile() ? file : null;
    } catch (failure) {
      if (isMissingFileError(failure)) return null;
      throw failure;
    }
  }

  #keepAll(sources: readonly FileSource[]): Effect.Effect<readonly StoredAttachment[], AttachmentFailure> {
    const keepAll = async (): Promise<readonly StoredAttachment[]> => {
      const used = new Set<string>();
      const kept: StoredAttachment[] = [];
      try {
        for (const source of sources) kept.push(await this.#keep(source, used));
        return kept;
      } catch (failure) {
        await Promise.all(kept.map(({ path }) => rm(dirname(path), { recursive: true, force: true })));
        throw failure;
      }
    };
    return Effect.uninterruptible(io(keepAll));
  }

  async #keep(source: FileSource, used: Set<string>): Promise<StoredAttachment> {
    const id = randomUUID();
    const name = uniqueName(sanitizeName(source.name ?? ('path' in source ? source.path : '')), used);
    const path = join(this.#root, id, name);
    await mkdir(dirname(path), { recursive: true, mode: 0o700 });
    try {
      const copy = await this.#copy(source, path);
      const previewUrl = schemeAddress('attachment', id);
      return { id, name, path, previewUrl, ...copy, ...attachmentMetadata(name, source.mimeType) };
    } catch (failure) {
      await rm(dirname(path), { recursive: true, force: true });
      throw failure;
    }
  }

  async #copy(source: FileSource, path: string): Promise<{ size: number; sha256: string }> {
    if ('bytes' in source) return this.#write([source.bytes], path);
    if ('chunks' in source) return this.#write(source.chunks, path);
    const file = 'file' in source ? source.file : await openFile(source.path);
    try {
      const details = await file.stat();
      const name = basename(path);
      if (!details.isFile()) throw new Error(sourceText('error.attachment.notAFile', { name }));
      return await this.#write(file.createReadStream({ autoClose: false, start: 0 }), path);
    } finally {
      if ('path' in source) await file.close();
    }
  }

  async #write(
    chunks: Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
    path: string,
  ): Promise<{ size: number; sha256: string }> {
    const hash = createHash('sha256');
    let size = 0;
    const measured = async function* (source: Iterable<Uint8Array> | AsyncIterable<Uint8Array>) {
      for await (const chunk of source) {
        size += chunk.length;
        if (size > DISK_ATTACHMENT_LIMITS.fileBytes) {
          throw new Error(sourceText('error.attachment.diskFileTooLarge', { name: basename(path) }));
        }
        hash.update(chunk);
        yield chunk;
      }
    };
    // On the disk before any record names it.
    await pipeline(chunks, measured, createWriteStream(path, { flags: 'wx', mode: 0o600, flush: true }));
    return { size, sha256: hash.digest('hex') };
  }
}
