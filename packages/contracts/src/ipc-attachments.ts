/** Which files a chat accepts, how they are served and previewed, and the records that describe them. */
import {
  boolean,
  count,
  finite,
  identifier,
  list,
  nullable,
  number,
  oneOf,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { ATTACHMENT_LIMITS, INPUT_LIMITS } from './input-limits.ts';
import { isString, ownValue } from './runtime-values.ts';

/**
 * Keys are lower case without the dot, because attachmentFileExtension gives them that way. They
 * also join the list of supported extensions, so a new row makes its format attachable on every
 * host unless a gate below names it. The xlsx and docx values double as the test for their
 * previews.
 */
const MIME_TYPES: Readonly<Record<string, string>> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  avif: 'image/avif',
  mp3: 'audio/mpeg',
  m4a: 'audio/mp4',
  wav: 'audio/wav',
  aac: 'audio/aac',
  ogg: 'audio/ogg',
  oga: 'audio/ogg',
  opus: 'audio/ogg',
  flac: 'audio/flac',
  mov: 'video/quicktime',
  mp4: 'video/mp4',
  zip: 'application/zip',
  pdf: 'application/pdf',
  svg: 'image/svg+xml',
  eml: 'message/rfc822',
  doc: 'application/msword',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  odt: 'application/vnd.oasis.opendocument.text',
  rtf: 'application/rtf',
  xls: 'application/vnd.ms-excel',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  ods: 'application/vnd.oasis.opendocument.spreadsheet',
  ppt: 'application/vnd.ms-powerpoint',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  odp: 'application/vnd.oasis.opendocument.presentation',
  md: 'text/markdown',
  markdown: 'text/markdown',
  json: 'application/json',
  jsonl: 'application/json',
  ipynb: 'application/json',
};

/** Formats that are plain text and served as such. */
const TEXT_EXTENSIONS = (
  'txt text log csv tsv xml html htm css scss less js mjs cjs jsx ts mts cts tsx vue svelte py rb php java kt kts swift go rs c h ' +
  'cc cpp cxx hpp cs m mm scala clj ex exs erl hs lua pl pm r jl dart sh bash zsh fish ps1 bat cmd sql graphql gql proto yaml yml ' +
  'toml ini cfg conf properties env tex bib rst adoc org srt vtt diff patch'
).split(' ');

export const MEDIA_ATTACHMENT_EXTENSIONS = ['mp3', 'm4a', 'wav', 'mov'] as const;
export const ARCHIVE_ATTACHMENT_EXTENSIONS = ['zip'] as const;
export const MP4_ATTACHMENT_EXTENSIONS = ['mp4'] as const;
export const SVG_ATTACHMENT_EXTENSIONS = ['svg'] as const;
/** Audio formats that hosts learned together with SVG, after the other media. */
export const NAMED_AUDIO_ATTACHMENT_EXTENSIONS = ['aac', 'ogg', 'oga', 'opus', 'flac'] as const;
/**
 * The order here is the order in which a file picker gets its extensions.
 */
export const ATTACHMENT_FILE_EXTENSIONS: readonly string[] = [...Object.keys(MIME_TYPES), ...TEXT_EXTENSIONS];
const supported = new Set(ATTACHMENT_FILE_EXTENSIONS);

/** What one host accepts; this computer accepts everything. */
export interface AttachmentSupport {
  readonly eml: boolean;
  /**
   * Covers mp3, m4a, wav and mov, but not mp4, which has its own flag.
   */
  readonly media: boolean;
  readonly zip: boolean;
  readonly mp4: boolean;
  /**
   * Also decides over aac, ogg, oga, opus and flac.
   */
  readonly svg: boolean;
  /**
   * Concerns only names whose extension is in neither table. It does not open a closed gate: with
   * anyFile true and zip false, a.zip is still refused.
   */
  readonly anyFile: boolean;
}
export const FULL_ATTACHMENT_SUPPORT: AttachmentSupport = {
  eml: true,
  media: true,
  zip: true,
  mp4: true,
  svg: true,
  anyFile: true,
};

/**
 * No extension stands in two rows, so the order of the rows does not matter; a second mention
 * further down would have no effect, since the first match decides.
 */
const GATES: readonly (readonly [keyof AttachmentSupport, readonly string[]])[] = [
  ['eml', ['eml']],
  ['media', MEDIA_ATTACHMENT_EXTENSIONS],
  ['zip', ARCHIVE_ATTACHMENT_EXTENSIONS],
  ['mp4', MP4_ATTACHMENT_EXTENSIONS],
  ['svg', [...SVG_ATTACHMENT_EXTENSIONS, ...NAMED_AUDIO_ATTACHMENT_EXTENSIONS]],
];
/**
 * An extension without a gate, such as png, is accepted by every host. An unknown one gets true as
 * well, so callers check that it is supported first.
 */
const accepts = (support: AttachmentSupport, extension: string): boolean => {
  const gate = GATES.find(([, extensions]) => extensions.includes(extension));
  return gate ? support[gate[0]] : true;
};

/** The part after the last full stop in lower case, or an empty text. */
export const attachmentFileExtension = (name: string): string => {
  const dot = name.lastIndexOf('.');
  // A dot at the start does not count, so .env has no extension, while Report.final.PDF gives pdf
  // and a name that ends in a dot gives an empty text.
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
};

// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it refuses
const UNUSABLE = /[\u0000-\u001f\u007f/\\]/;
/**
 * The name has to stay a single path component, hence no slashes, no backslash and neither of the
 * two folder names. The length is measured before trimming.
 */
export const isAttachableName = (name: string): boolean =>
  name.length <= INPUT_LIMITS.attachmentName && name.trim().length > 0 && name !== '.' && name !== '..' && !UNUSABLE.test(name);
/**
 * Looks at the extension alone; neither the form of the name nor the flags of a host are checked.
 */
export const isSupportedAttachmentName = (name: string): boolean => supported.has(attachmentFileExtension(name));

export const supportedAttachmentExtensions = (support: AttachmentSupport): string[] =>
  ATTACHMENT_FILE_EXTENSIONS.filter((extension) => accepts(support, extension));
/** The filter of a file picker, or nothing when the host takes any file. */
export const attachmentPickerExtensions = (support: AttachmentSupport): string[] | undefined =>
  support.anyFile ? undefined : supportedAttachmentExtensions(support);
/**
 * The form of the name comes first and no flag can override it. A known extension then depends on
 * its gate, and only an unknown one on anyFile: notes.xyz passes just where anyFile is true.
 */
export const isSupportedAttachmentNameFor = (name: string, support: AttachmentSupport): boolean => {
  if (!isAttachableName(name)) return false;
  return isSupportedAttachmentName(name) ? accepts(support, attachmentFileExtension(name)) : support.anyFile;
};
/**
 * Throws for the form of the name only. The extension plays no part, so tool.exe passes.
 */
export const assertSupportedAttachmentName = (name: string): void => {
  if (!isAttachableName(name)) throw new Error('Invalid attachment name.');
};

export const attachmentMimeTypeForName = (name: string): string => {
  const extension = attachmentFileExtension(name);
  // The extension comes from a file name and may spell an inherited property such as constructor,
  // which a bare index would return instead of reaching the defaults. So a.png gives image/png,
  // a.py text/plain and a.xyz application/octet-stream.
  return ownValue(MIME_TYPES, extension) ?? (supported.has(extension) ? 'text/plain' : 'application/octet-stream');
};

/**
 * Kept out of the supported extensions: attachmentMimeTypeForName answers application/octet-stream
 * for a webm file, and only friendFileMimeType knows its type.
 */
const MORE_MEDIA_TYPES: Readonly<Record<string, string>> = {
  webm: 'video/webm',
  mkv: 'video/x-matroska',
  avi: 'video/x-msvideo',
  m4v: 'video/mp4',
  ogv: 'video/ogg',
  weba: 'audio/webm',
  aif: 'audio/aiff',
  aiff: 'audio/aiff',
  amr: 'audio/amr',
};
const MORE_TEXT_EXTENSIONS = new Set(['nfo', 'gitignore', 'editorconfig', 'lock', 'ics', 'vcf']);
/** Friends exchange more audio, video and text formats than agents read. */
export const friendFileMimeType = (name: string): string => {
  const extension = attachmentFileExtension(name);
  // tsv is among the text extensions, so without this line it would come out as text/plain.
  if (extension === 'tsv') return 'text/tab-separated-values';
  return (
    ownValue(MORE_MEDIA_TYPES, extension) ??
    (MORE_TEXT_EXTENSIONS.has(extension) ? 'text/plain' : attachmentMimeTypeForName(name))
  );
};
export const mimeTypeForName = attachmentMimeTypeForName;

export const isXlsxMimeType = (type: string): boolean => type === MIME_TYPES.xlsx;
export const isDocxMimeType = (type: string): boolean => type === MIME_TYPES.docx;
/**
 * Undefined for other types, which lets filePreviewKindForFile go on to the text test.
 */
export const playableMediaKind = (type: string): 'audio' | 'video' | undefined =>
  type.startsWith('audio/') ? 'audio' : type.startsWith('video/') ? 'video' : undefined;
/**
 * JSON and mail are readable as text although their types do not begin with text/.
 */
const isTextType = (type: string): boolean =>
  type.startsWith('text/') || type === 'application/json' || type === 'message/rfc822';

export const FILE_PREVIEW_KINDS = [
  'markdown',
  'image',
  'pdf',
  'spreadsheet',
  'docx',
  'archive',
  'audio',
  'video',
  'text',
  'none',
] as const;
export type FilePreviewKind = (typeof FILE_PREVIEW_KINDS)[number];
export const filePreviewKindForFile = (name: string, type: string): FilePreviewKind => {
  // The name goes before the type, so a markdown file keeps its preview even when it arrives as
  // text/plain or application/octet-stream.
  if (/\.(?:md|markdown)$/i.test(name)) return 'markdown';
  if (type.startsWith('image/')) return 'image';
  if (type === 'application/pdf') return 'pdf';
  if (isXlsxMimeType(type)) return 'spreadsheet';
  if (isDocxMimeType(type)) return 'docx';
  if (type === 'application/zip') return 'archive';
  return playableMediaKind(type) ?? (isTextType(type) ? 'text' : 'none');
};

/** Documents that a person's own programs show; anything else is revealed in its folder instead of opened. */
const OPENABLE = new Set(
  'png jpg jpeg gif webp avif pdf doc docx odt rtf xls xlsx ods ppt pptx odp txt md markdown csv mp3 m4a wav aac ogg oga opus flac mov mp4 eml'.split(
    ' ',
  ),
);
export const isOpenableAttachmentName = (name: string): boolean => OPENABLE.has(attachmentFileExtension(name));
/**
 * Both conditions are needed: letter.doc has no preview and is openable, a PDF has a preview, and
 * an unlisted format is not openable.
 */
export const opensInExternalApp = (name: string, type: string): boolean =>
  filePreviewKindForFile(name, type) === 'none' && isOpenableAttachmentName(name);

/**
 * Windows reserves these device names with an extension too: con.txt matches, console.txt and
 * com10 do not.
 */
const RESERVED_ON_WINDOWS = /^(?:con|prn|aux|nul|com\d|lpt\d)(?:\.|$)/i;
/** The name without anything that could leave its folder or upset a file system; perhaps empty. */
export const safeFileName = (name: string): string => {
  // The order counts. Forbidden characters become spaces first, so that the later steps can
  // collapse and trim them: ../../a:b.txt turns into ".. .. a b.txt" and then, without its leading
  // dots and spaces, into "a b.txt". A name of dots alone ends up empty.
  const cleaned = name
    .normalize('NFC')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what it removes
    .replace(/[\u0000-\u001f\u007f<>:"/\\|?*]/g, ' ')
    .replace(/\s+/g, ' ')
    .replace(/^(?:\.* )+|[. ]+$/g, '')
    // Only one dot means a hidden file.
    .replace(/^\.{2,}/, '.');
  // The underscore is added before the cut, so the result stays within the limit: con.txt becomes
  // _con.txt.
  return (RESERVED_ON_WINDOWS.test(cleaned) ? `_${cleaned}` : cleaned).slice(0, INPUT_LIMITS.attachmentName);
};

/**
 * Both limits are inclusive, and an empty list passes because its sum is 0.
 */
export const validateRemoteImportSizes = (sizes: readonly number[]): void => {
  if (
    sizes.some((size) => size > ATTACHMENT_LIMITS.fileBytes) ||
    sizes.reduce((sum, size) => sum + size, 0) > ATTACHMENT_LIMITS.totalBytes
  ) {
    throw new Error('Invalid attachment sizes.');
  }
};

export const ATTACHMENT_PREVIEW_KINDS = ['image', 'pdf', 'text', 'none'] as const;
export type AttachmentPreviewKind = (typeof ATTACHMENT_PREVIEW_KINDS)[number];
/**
 * Each field is checked by itself; nothing here compares kind or previewKind with mimeType.
 */
const summaryFields = {
  id: identifier,
  name: text(INPUT_LIMITS.attachmentName),
  size: where(number, (size) => size >= 0),
  kind: oneOf(['image', 'file']),
  mimeType: text(INPUT_LIMITS.mimeType),
  previewKind: oneOf(ATTACHMENT_PREVIEW_KINDS),
  previewUrl: nullable(text(INPUT_LIMITS.avatarUrl)),
};
const summary = record(summaryFields);
/**
 * Derived from the rule, so a field added to summaryFields appears in the type as well.
 */
export interface AttachmentSummary extends TypeOf<typeof summary> {}
export const attachmentSummary: Rule<AttachmentSummary> = summary;
export const isAttachmentSummary: Predicate<AttachmentSummary> = summary.is;

/**
 * Coarser than filePreviewKindForFile: markdown counts as text, and docx, zip and audio as none.
 * SVG is an image here although attachmentKind calls it a file.
 */
export const attachmentPreviewKind = (type: string): AttachmentPreviewKind => {
  if (type.startsWith('image/')) return 'image';
  if (type === 'application/pdf') return 'pdf';
  return isTextType(type) ? 'text' : 'none';
};
/** An SVG is a document that can hold scripts, so it counts as a file. */
export const attachmentKind = (type: string): AttachmentSummary['kind'] =>
  type.startsWith('image/') && type !== 'image/svg+xml' ? 'image' : 'file';

const entry = record({
  kind: oneOf(['directory', 'file']),
  name: text(1024),
  path: text(INPUT_LIMITS.path),
  size: count,
  modifiedAt: finite,
});
export interface WorkspaceDirectoryEntry extends TypeOf<typeof entry> {}
export const isWorkspaceDirectoryEntry: Predicate<WorkspaceDirectoryEntry> = entry.is;
/**
 * The bound for entries in the record below; code that lists a folder has to keep to the same
 * number.
 */
export const WORKSPACE_DIRECTORY_ENTRIES = 500;
/**
 * The rule does not tie truncated to the number of entries, so the producer must set it
 * truthfully.
 */
const directory = record({
  name: text(1024),
  path: text(INPUT_LIMITS.path),
  root: text(INPUT_LIMITS.path),
  parentPath: nullable(text(INPUT_LIMITS.path)),
  entries: list(entry as Rule<WorkspaceDirectoryEntry>, WORKSPACE_DIRECTORY_ENTRIES),
  truncated: boolean,
});
export interface WorkspaceDirectory extends TypeOf<typeof directory> {}
export const workspaceDirectory: Rule<WorkspaceDirectory> = directory;
export const isWorkspaceDirectory: Predicate<WorkspaceDirectory> = directory.is;
/**
 * The string test has to come first, since isAttachableName reads length and calls trim.
 */
export const isAttachmentName = (value: unknown): value is string => isString(value) && isAttachableName(value);
