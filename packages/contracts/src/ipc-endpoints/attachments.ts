/*
 * Describes how pages choose, import, open, download and preview files and list a workspace
 * directory. Payloads pass through a parser, and answers are attachments, a preview, a directory
 * or, for plain actions, nothing. Most rows name a server.
 */
import { parseAgentId } from '../agent-requests.ts';
import { decodeAttachments } from '../attachment-imports.ts';
import { decodeFilePreview } from '../file-previews.ts';
import {
  decodeWorkspaceDirectory,
  parseAttachmentId,
  parseDownloadAttachments,
  parseFilePreviewPage,
  parseImportAttachmentData,
  parseListWorkspaceDirectory,
  parseOpenAttachment,
  parseOpenSharedFile,
  parseOpenWorkspaceFile,
  parsePreviewSharedFile,
  parsePreviewWorkspaceFile,
} from '../file-requests.ts';
import { decodeNothing, request } from './endpoint.ts';

/**
 * chooseAttachments is a query, so its page method takes only a serverId. The last two rows are
 * plain and take no serverId. Where decodeNothing is the answer, whatever the handler returns is
 * dropped and the page gets undefined.
 */
export const attachmentsEndpoints = {
  chooseAttachments: request('query', 'any', { payload: decodeNothing, answer: decodeAttachments }),
  importAttachmentData: request('scoped', 'any', { payload: parseImportAttachmentData, answer: decodeAttachments }),
  discardDraftAttachment: request('scoped', 'any', { payload: parseAttachmentId, answer: decodeNothing }),
  openAttachment: request('scoped', 'any', { payload: parseOpenAttachment, answer: decodeNothing }),
  downloadAttachments: request('scoped', 'any', { payload: parseDownloadAttachments, answer: decodeNothing }),
  openWorkspaceFile: request('scoped', 'any', { payload: parseOpenWorkspaceFile, answer: decodeNothing }),
  previewWorkspaceFile: request('scoped', 'any', { payload: parsePreviewWorkspaceFile, answer: decodeFilePreview }),
  listWorkspaceDirectory: request('scoped', 'any', { payload: parseListWorkspaceDirectory, answer: decodeWorkspaceDirectory }),
  previewSharedFile: request('scoped', 'any', { payload: parsePreviewSharedFile, answer: decodeFilePreview }),
  openSharedFile: request('scoped', 'any', { payload: parseOpenSharedFile, answer: decodeNothing }),
  releaseFilePreview: request('plain', 'any', { payload: parseFilePreviewPage, answer: decodeNothing }),
  openAgentWorkspace: request('plain', 'any', { payload: parseAgentId, answer: decodeNothing }),
} as const;
