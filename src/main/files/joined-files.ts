/** Files of joined servers: they come over the network, and programs of this computer read a copy. */
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import type { AttachmentImport } from '@tevu/contracts/attachment-imports';
import type { FilePreview } from '@tevu/contracts/file-previews';
import type { DownloadAttachments, FileAction, ImportedFileData, OpenAttachment } from '@tevu/contracts/file-requests';
import { ATTACHMENT_LIMITS } from '@tevu/contracts/input-limits';
import {
  ARCHIVE_ATTACHMENT_EXTENSIONS,
  type AttachmentSummary,
  type AttachmentSupport,
  assertSupportedAttachmentName,
  attachmentFileExtension,
  attachmentMimeTypeForName,
  isSupportedAttachmentNameFor,
  MEDIA_ATTACHMENT_EXTENSIONS,
  MP4_ATTACHMENT_EXTENSIONS,
  validateRemoteImportSizes,
} from '@tevu/contracts/ipc-attachments';
import type { SourceKey } from '@tevu/i18n/messages/en/source';
import { sourceText } from '@tevu/i18n/source-text';
import { writeArchive } from '../../backend/attachments/attachment-archive.ts';
import { filePreviewFromBytes } from '../../backend/attachments/file-preview.ts';
import type { RemoteFileCache } from '../../backend/attachments/remote-file-cache.ts';
import type { DocumentPreview } from '../../backend/neighbours/document-preview.ts';
import type { JoinedServerFiles, RemoteFile } from '../../backend/neighbours/joined-server-files.ts';
import type { FileDesk } from './file-desk.ts';

/** Kinds of files that older servers do not take, and what the person then reads. */
const GATES: readonly (readonly [keyof AttachmentSupport, readonly string[], SourceKey])[] = [
  ['media', MEDIA_ATTACHMENT_EXTENSIONS, 'error.attachment.mediaUnsupported'],
  ['zip', ARCHIVE_ATTACHMENT_EXTENSIONS, 'error.attachment.zipUnsupported'],
  ['mp4', MP4_ATTACHMENT_EXTENSIONS, 'error.attachment.mp4Unsupported'],
  ['eml', ['eml'], 'error.attachment.emlUnsupported'],
];
export const assertRemoteAttachmentSupport = (support: AttachmentSupport, names: readonly string[]): void => {
  for (const [kind, extensions, refusal] of GATES) {
    const isRefused = (name: string) => !support[kind] && extensions.includes(attachmentFileExtension(name));
    if (names.some(isRefused)) throw new Error(sourceText(refusal));
  }
  const unsupported = names.find((name) => !isSupportedAttachmentNameFor(name, support));
  if (unsupported !== undefined) throw new Error(sourceText('error.attachment.fileUnsupported', { name: unsupported }));
};

export interface JoinedFilesOptions {
  readonly servers: JoinedServerFiles;
  readonly cache: RemoteFileCache;
  readonly desk: FileDesk;
  readonly documents: DocumentPreview;
}

export class JoinedFiles {
  readonly #options: JoinedFilesOptions;

  constructor(options: JoinedFilesOptions) {
    this.#options = options;
  }

  /** First those with a path, in the order given. Nothing is sent unless all of them may be. */
  async import(serverId: string, { paths, data }: AttachmentImport): Promise<AttachmentSummary[]> {
    const { servers } = this.#options;
    const names = [...paths.map((path) => basename(path)), ...data.map(({ name }) => name)];
    for (const name of names) assertSupportedAttachmentName(name);
    assertRemoteAttachmentSupport(servers.support(serverId), names);
    const sizes = await Promise.all(paths.map(async (path) => (await stat(path)).size));
    validateRemoteImportSizes([...sizes, ...data.map(({ bytes }) => bytes.length)]);
    const read = async (path: string): Promise<ImportedFileData> => {
      const name = basename(path);
      return { name, mimeType: attachmentMimeTypeForName(name), bytes: await readFile(path) };
    };
    const files = [...(await Promise.all(paths.map(read))), ...data];
    return Promise.all(files.map((file) => servers.upload(serverId, file)));
  }

  async openAttachment(serverId: string, { attachmentId, action }: OpenAttachment): Promise<void> {
    const { cache, desk, servers } = this.#options;
    const file = await servers.download(serverId, attachmentId);
    if (action !== 'copy' && action !== 'copy-path') return this.act(serverId, attachmentId, file, action);
    const path = await cache.keep(serverId, attachmentId, file);
    await (action === 'copy' ? desk.copy(path) : desk.copyPath(path));
  }

  /** `key` names the file among those of its server. */
  async act(serverId: string, key: string, file: RemoteFile, action: FileAction): Promise<void> {
    const { cache, desk } = this.#options;
    if (action === 'download') return desk.save(file.name, file);
    const path = await cache.keep(serverId, key, file);
    await (action === 'open' ? desk.open(path) : desk.reveal(path));
  }

  async saveArchive(serverId: string, { attachments }: DownloadAttachments, place: string): Promise<void> {
    const { servers } = this.#options;
    const entries = attachments.map(({ id, name }) => ({
      name,
      size: 0,
      read: async function* () {
        yield (await servers.download(serverId, id)).bytes;
      },
    }));
    await writeArchive(place, entries, {
      ...ATTACHMENT_LIMITS,
      fileTooLarge: () => sourceText('error.attachment.fileTooLarge'),
      totalTooLarge: sourceText('error.attachment.totalTooLarge'),
    });
  }

  async preview(file: Promise<RemoteFile>): Promise<FilePreview> {
    const { name, bytes } = await file;
    return filePreviewFromBytes(name, bytes, this.#options.documents);
  }
}
