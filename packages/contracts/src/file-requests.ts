/** What pages ask about files: to attach, open, show and save them. */
import {
  bytes,
  count,
  type Decoder,
  decoder,
  filled,
  flag,
  identifier,
  list,
  oneOf,
  optional,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { isFilePreviewPageUrl } from './file-previews.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type WorkspaceDirectory, workspaceDirectory } from './ipc-attachments.ts';

/**
 * Shared by the requests that name one file; listing a folder has its own rule further down.
 */
const path = filled(INPUT_LIMITS.path);

const fileData = record({ name: text(INPUT_LIMITS.attachmentName), mimeType: text(INPUT_LIMITS.mimeType), bytes });
export interface ImportedFileData extends TypeOf<typeof fileData> {}
/** How many may be attached is for the drafts to say, in words for the person. */
export const parseImportAttachmentData: Decoder<ImportedFileData[]> = decoder(
  list<ImportedFileData>(fileData),
  'Invalid attachment data.',
);
export const parseAttachmentId: Decoder<string> = decoder(identifier, 'Invalid attachment.');

/**
 * Attachments know two actions more than workspace and shared files, 'copy' and 'copy-path', so
 * this list stays apart from fileAction.
 */
const openAttachment = record({
  attachmentId: identifier,
  action: oneOf(['open', 'reveal', 'download', 'copy', 'copy-path']),
});
export interface OpenAttachment extends TypeOf<typeof openAttachment> {}
export const parseOpenAttachment: Decoder<OpenAttachment> = decoder<OpenAttachment>(openAttachment, 'Invalid attachment action.');

const savedFile = record({ id: identifier, name: text(INPUT_LIMITS.attachmentName) });
/**
 * One or two files are refused here, so the caller has to choose between single saves and an
 * archive before it asks.
 */
const downloadAttachments = record({
  attachments: list(savedFile, INPUT_LIMITS.attachments, { minimum: 3 }),
});
/** Two files are saved one by one; more become one archive. */
export interface DownloadAttachments extends TypeOf<typeof downloadAttachments> {}
/**
 * Checks only the shape; the comparison between entries follows in parseDownloadAttachments.
 */
const decodeDownloadAttachments = decoder<DownloadAttachments>(downloadAttachments, 'Invalid attachment list.');
/**
 * The shape has to be checked first, since the ids are read from the decoded list.
 */
export const parseDownloadAttachments: Decoder<DownloadAttachments> = (value) => {
  const request = decodeDownloadAttachments(value);
  const ids = new Set(request.attachments.map(({ id }) => id));
  // A set keeps each id once: for the ids a, b, a it holds 2 against 3 entries, and the request
  // fails. Two files with the same name pass, because only ids are compared.
  if (ids.size < request.attachments.length) throw new Error('Duplicate attachments.');
  return request;
};

const fileAction = oneOf(['open', 'reveal', 'download']);
export type FileAction = TypeOf<typeof fileAction>;
/**
 * A workspace path is always sent with its agent, because it is that agent's workspace in which
 * the path has a meaning.
 */
const workspacePath = { agentId: identifier, path };
/**
 * Both previews may leave the limit out, so whoever answers them must be ready for undefined.
 */
const maxBytes = optional(count);

const openWorkspaceFile = record({ ...workspacePath, action: fileAction });
export interface OpenWorkspaceFile extends TypeOf<typeof openWorkspaceFile> {}
export const parseOpenWorkspaceFile: Decoder<OpenWorkspaceFile> = decoder<OpenWorkspaceFile>(
  openWorkspaceFile,
  'Invalid workspace file request.',
);
const previewWorkspaceFile = record({
  ...workspacePath,
  maxBytes,
  /** Nobody pressed anything: the person is not asked about a file beyond the agent's reach. */
  isUnasked: flag,
});
export interface PreviewWorkspaceFile extends TypeOf<typeof previewWorkspaceFile> {}
export const parsePreviewWorkspaceFile: Decoder<PreviewWorkspaceFile> = decoder<PreviewWorkspaceFile>(
  previewWorkspaceFile,
  'Invalid workspace file request.',
);
/**
 * Uses `text` with just an upper limit instead of the shared `path`, so a folder is not held to
 * the `filled` rule.
 */
const listDirectory = record({ agentId: identifier, path: text(INPUT_LIMITS.path) });
export interface ListWorkspaceDirectory extends TypeOf<typeof listDirectory> {}
export const parseListWorkspaceDirectory: Decoder<ListWorkspaceDirectory> = decoder<ListWorkspaceDirectory>(
  listDirectory,
  'Invalid workspace folder request.',
);
export const decodeWorkspaceDirectory: Decoder<WorkspaceDirectory> = decoder(workspaceDirectory, 'Invalid workspace folder.');

/**
 * Names no agent, unlike the workspace requests: the path alone has to say which file is meant.
 */
const openSharedFile = record({ path, action: fileAction });
export interface OpenSharedFile extends TypeOf<typeof openSharedFile> {}
export const parseOpenSharedFile: Decoder<OpenSharedFile> = decoder<OpenSharedFile>(
  openSharedFile,
  'Invalid shared file request.',
);
/**
 * Has no isUnasked, so a shared preview cannot tell whether the person asked for it.
 */
const previewSharedFile = record({ path, maxBytes });
export interface PreviewSharedFile extends TypeOf<typeof previewSharedFile> {}
export const parsePreviewSharedFile: Decoder<PreviewSharedFile> = decoder<PreviewSharedFile>(
  previewSharedFile,
  'Invalid shared file request.',
);

/**
 * Accepts only the exact address that filePreviewPageUrl builds from a UUID. Anything added behind
 * the id, such as a query, makes it fail. The predicate also narrows the unknown value to the
 * string that is returned.
 */
export const parseFilePreviewPage: Decoder<string> = (value) => {
  if (!isFilePreviewPageUrl(value)) throw new Error('Invalid file preview page.');
  return value;
};
