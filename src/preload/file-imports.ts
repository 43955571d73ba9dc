import {
  type AttachmentImport,
  type AttachmentImportEvent,
  decodeAttachments,
  type PageFile,
} from '@tevu/contracts/attachment-imports';
import { ATTACHMENT_LIMITS, INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { channelOf } from '@tevu/contracts/ipc-endpoints/endpoint';
import type { PageTransport } from '@tevu/contracts/page-transport';

const MEGABYTE = 1_048_576;

/**
 * Before a byte is read: one large file in memory would freeze the window. Those that fit are taken, and the person is told of the
 * others. The sentences are known to the translations.
 */
const thatFit = (files: readonly PageFile[]): { readonly taken: readonly PageFile[]; readonly message?: string } => {
  const taken: PageFile[] = [];
  let message: string | undefined;
  let total = 0;
  for (const file of files) {
    if (file.size > ATTACHMENT_LIMITS.fileBytes) {
      message ??= `${file.name} is larger than ${ATTACHMENT_LIMITS.fileBytes / MEGABYTE} MB.`;
    } else if (taken.length === INPUT_LIMITS.attachments) {
      message ??= `You can attach ${INPUT_LIMITS.attachments} files at most.`;
    } else if (total + file.size > ATTACHMENT_LIMITS.totalBytes) {
      message ??= `Together, these files are larger than ${ATTACHMENT_LIMITS.totalBytes / MEGABYTE} MB.`;
    } else {
      total += file.size;
      taken.push(file);
    }
  }
  return { taken, ...(message !== undefined && { message }) };
};

/** The answer holds the files with a path first. Here they are back in the order in which the person gave them. */
const inGivenOrder = (attachments: readonly AttachmentSummary[], hasPath: readonly boolean[]): AttachmentSummary[] => {
  if (attachments.length !== hasPath.length) return [...attachments];
  const withPath = hasPath.filter(Boolean).length;
  const next = { true: 0, false: withPath };
  return hasPath.map((fromDisk) => attachments[next[`${fromDisk}`]++]!);
};

/** Makes attachments of the files that a page holds. The main process reads those on the disk itself. */
export class FileImports {
  readonly #transport: PageTransport;
  readonly #shownServerId: () => string;
  readonly #listeners = new Set<{ readonly tell: (event: AttachmentImportEvent) => void }>();

  constructor(transport: PageTransport, shownServerId: () => string) {
    this.#transport = transport;
    this.#shownServerId = shownServerId;
  }

  /** Whether anything on the page takes attachments now. */
  get isAwaited(): boolean {
    return this.#listeners.size > 0;
  }

  listen(tell: (event: AttachmentImportEvent) => void): () => void {
    const entry = { tell };
    this.#listeners.add(entry);
    return () => this.#listeners.delete(entry);
  }

  async importFiles(files: readonly PageFile[]): Promise<void> {
    if (files.length === 0) return;
    // Whatever the window shows later, the files belong to this server.
    const about = { requestId: crypto.randomUUID(), serverId: this.#shownServerId() };
    this.#tell({ ...about, type: 'started' });
    try {
      const { taken, message } = thatFit(files);
      if (taken.length === 0) throw new Error(message);
      const attachments = await this.#send(about.serverId, taken);
      this.#tell({ ...about, type: 'completed', attachments, ...(message !== undefined && { message }) });
    } catch (failure) {
      this.#tell({ ...about, type: 'error', message: failure instanceof Error ? failure.message : String(failure) });
    }
  }

  async #send(serverId: string, files: readonly PageFile[]): Promise<AttachmentSummary[]> {
    const payload: AttachmentImport = { paths: [], data: [] };
    const hasPath: boolean[] = [];
    for (const file of files) {
      const path = await this.#transport.pathForFile(file);
      hasPath.push(path !== '');
      if (path !== '') payload.paths.push(path);
      else {
        const bytes = new Uint8Array(await file.arrayBuffer());
        payload.data.push({ name: file.name || `pasted-${Date.now()}.png`, mimeType: file.type, bytes });
      }
    }
    const answer = await this.#transport.request(channelOf('attachmentImports', 'importAttachments'), { serverId, payload });
    return inGivenOrder(decodeAttachments(answer), hasPath);
  }

  #tell(event: AttachmentImportEvent): void {
    for (const { tell } of [...this.#listeners]) tell(event);
  }
}
