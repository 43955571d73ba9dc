/** What a page needs to show a file without the program that made it. */
import { schemeAddress } from './custom-schemes.ts';
import {
  boolean,
  bytes,
  type Decoder,
  decoder,
  nullable,
  number,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  uuid,
  when,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { FILE_PREVIEW_KINDS } from './ipc-attachments.ts';
import { isString } from './runtime-values.ts';

export const filePreviewPageUrl = (id: string): string => schemeAddress('visual', `preview/${id}`);
export const isFilePreviewPageUrl: Predicate<string> = (value): value is string => {
  const id = isString(value) ? value.slice(value.lastIndexOf('/') + 1) : null;
  return uuid.is(id) && value === filePreviewPageUrl(id);
};

const LONGEST_DOCUMENT = 20_971_520;
const preview = record({
  name: text(INPUT_LIMITS.attachmentName),
  size: number,
  mimeType: text(INPUT_LIMITS.mimeType),
  previewKind: oneOf(FILE_PREVIEW_KINDS),
  /** Null when there is nothing to show, and for a document that comes as `html` or has a page. */
  bytes: nullable(bytes),
  /** `bytes` is only the start of a longer text. */
  truncated: optional(boolean),
  /** Shows the file as the web page that it is. Whoever no longer needs it gives it back. */
  pageUrl: optional(when(isFilePreviewPageUrl)),
  /** Of a word processor's document. */
  html: optional(text(LONGEST_DOCUMENT)),
});
export interface FilePreview extends TypeOf<typeof preview> {}
const filePreview: Rule<FilePreview> = where(preview, ({ html, previewKind }) => html === undefined || previewKind === 'docx');
export const decodeFilePreview: Decoder<FilePreview> = decoder(filePreview, 'Invalid file preview response.');
