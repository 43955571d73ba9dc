/** What a page shows of a file. Never more of it is read than that. */
import { open } from 'node:fs/promises';
import type { FilePreview } from '@tevu/contracts/file-previews';
import { ATTACHMENT_LIMITS, DOCX_PREVIEW_LIMITS, FILE_PREVIEW_LIMITS } from '@tevu/contracts/input-limits';
import {
  attachmentFileExtension,
  type FilePreviewKind,
  filePreviewKindForFile,
  mimeTypeForName,
} from '@tevu/contracts/ipc-attachments';
import { decodeText } from '@tevu/contracts/text-encoding';
import { sourceText } from '@tevu/i18n/source-text';
import type { DocumentPreview } from '../neighbours/document-preview.ts';

export interface PreviewOptions {
  readonly documents: DocumentPreview;
  /** Serves a file to a frame, as the web page or document that it is; answers its address, or null for any other file. */
  readonly pageOf?: (mimeType: string, bytes: Uint8Array) => string | null;
  readonly maxBytes?: number;
}
interface LocalFile {
  readonly path: string;
  readonly name: string;
  readonly size: number;
}
type Facts = Pick<FilePreview, 'name' | 'size' | 'mimeType'>;

const { textBytes, archiveBytes } = FILE_PREVIEW_LIMITS;
const LARGEST: Partial<Record<FilePreviewKind, number>> = { docx: DOCX_PREVIEW_LIMITS.fileBytes, archive: archiveBytes };
const isText = (kind: FilePreviewKind): boolean => kind === 'text' || kind === 'markdown';
const isWebPage = (name: string): boolean => ['html', 'htm'].includes(attachmentFileExtension(name));

/** At most that many bytes from the start of the file, fewer when it is shorter. */
export const readFilePrefix = async (path: string, limit: number): Promise<Uint8Array> => {
  const file = await open(path);
  try {
    const buffer = Buffer.allocUnsafe(limit);
    let filled = 0;
    while (filled < limit) {
      const { bytesRead } = await file.read(buffer, filled, limit - filled, filled);
      if (bytesRead === 0) break;
      filled += bytesRead;
    }
    return buffer.subarray(0, filled);
  } finally {
    await file.close();
  }
};

/** A file without a known ending can still hold words. */
export const isPlainText = (bytes: Uint8Array): boolean =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no text holds them
  !/[\0-\x08\x0e-\x1a\x1c-\x1f]/.test(decodeText(bytes));

const nothing = (facts: Facts): FilePreview => ({ ...facts, previewKind: 'none', bytes: null });

const documentPreview = async (facts: Facts, bytes: Uint8Array, documents: DocumentPreview): Promise<FilePreview> => {
  const html = facts.size > DOCX_PREVIEW_LIMITS.fileBytes ? null : await documents.convert(bytes);
  return html === null ? nothing(facts) : { ...facts, previewKind: 'docx', bytes: null, html };
};

/** Of a file on this computer. */
export const localFilePreview = async ({ path, name, size }: LocalFile, options: PreviewOptions): Promise<FilePreview> => {
  const { documents, pageOf, maxBytes = ATTACHMENT_LIMITS.fileBytes } = options;
  const mimeType = isWebPage(name) ? 'text/html' : mimeTypeForName(name);
  const facts = { name, size, mimeType };
  const kind = filePreviewKindForFile(name, mimeType);
  if (options.maxBytes !== undefined && size > maxBytes) return nothing(facts);

  if (isText(kind)) {
    const limit = Math.min(textBytes, maxBytes);
    const bytes = await readFilePrefix(path, limit + 1);
    if (bytes.length > limit) {
      return limit === options.maxBytes
        ? nothing(facts)
        : { ...facts, previewKind: kind, bytes: bytes.subarray(0, limit), truncated: true };
    }
    const pageUrl = pageOf?.(mimeType, bytes) ?? null;
    return { ...facts, previewKind: kind, bytes, ...(pageUrl !== null && { pageUrl }) };
  }
  const limit = kind === 'none' ? Math.min(textBytes, maxBytes) : Math.min(LARGEST[kind] ?? maxBytes, maxBytes);
  if (size > limit || (kind === 'none' && mimeType !== 'application/octet-stream')) return nothing(facts);
  const bytes = await readFilePrefix(path, size + 1);
  // It grew since it was measured.
  if (bytes.length > size) return nothing(facts);
  if (kind === 'docx') return documentPreview(facts, bytes, documents);
  const pageUrl = kind === 'pdf' ? (pageOf?.(mimeType, bytes) ?? null) : null;
  if (pageUrl !== null) return { ...facts, previewKind: kind, bytes: null, pageUrl };
  if (kind !== 'none') return { ...facts, previewKind: kind, bytes };
  return isPlainText(bytes) ? { ...facts, previewKind: 'text', bytes } : nothing(facts);
};

/** Of a file that came from a joined server. It is never served as a web page. */
export const filePreviewFromBytes = async (name: string, bytes: Uint8Array, documents: DocumentPreview): Promise<FilePreview> => {
  const size = bytes.length;
  if (size > ATTACHMENT_LIMITS.fileBytes) throw new Error(sourceText('error.attachment.previewTooLarge'));
  const mimeType = mimeTypeForName(name);
  const facts = { name, size, mimeType };
  const kind = filePreviewKindForFile(name, mimeType);
  if (kind === 'docx') return documentPreview(facts, bytes, documents);
  if (isText(kind) && size > textBytes) {
    return { ...facts, previewKind: kind, bytes: bytes.subarray(0, textBytes), truncated: true };
  }
  if (kind === 'none') {
    const hasWords = mimeType === 'application/octet-stream' && size <= textBytes && isPlainText(bytes);
    return hasWords ? { ...facts, previewKind: 'text', bytes } : nothing(facts);
  }
  return kind === 'archive' && size > archiveBytes ? nothing(facts) : { ...facts, previewKind: kind, bytes };
};
