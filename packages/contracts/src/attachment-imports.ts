/** Files that a person drops on a page or pastes into it, on their way to becoming attachments of a draft. */
import { bytes, type Decoder, decoder, filled, list, record, type TypeOf, text } from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type AttachmentSummary, attachmentSummary } from './ipc-attachments.ts';

/** What a page's own `File` offers. */
export interface PageFile {
  readonly name: string;
  readonly type: string;
  readonly size: number;
  arrayBuffer(): Promise<ArrayBuffer>;
}

const input = record({
  /** Files on this computer's disk. */
  paths: list(filled(INPUT_LIMITS.path)),
  /** Files without a path, such as a picture from the clipboard. */
  data: list(record({ name: text(INPUT_LIMITS.attachmentName), mimeType: text(INPUT_LIMITS.mimeType), bytes })),
});
export interface AttachmentImport extends TypeOf<typeof input> {}
export const decodeAttachmentImport: Decoder<AttachmentImport> = decoder<AttachmentImport>(input, 'Invalid attachment data.');
/** First the files with a path, then the others, each in the order of the request. */
export const decodeAttachment: Decoder<AttachmentSummary> = decoder(attachmentSummary, 'Invalid attachment.');
export const decodeAttachments: Decoder<AttachmentSummary[]> = decoder(list(attachmentSummary), 'Invalid attachment list.');

/** One import has one id, begins once and ends once. `serverId` is the server that the page showed when it began. */
export type AttachmentImportEvent = { readonly requestId: string; readonly serverId: string } & (
  | { readonly type: 'started' }
  /** `message` tells why some of the files stayed out. */
  | { readonly type: 'completed'; readonly attachments: AttachmentSummary[]; readonly message?: string }
  | { readonly type: 'error'; readonly message: string }
);
