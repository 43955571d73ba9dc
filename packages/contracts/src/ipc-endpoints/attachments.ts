import { request } from './endpoint.ts';

export const attachmentsEndpoints = {
  chooseAttachments: request('query', 'any'),
  importAttachmentData: request('scoped', 'any'),
  discardDraftAttachment: request('scoped', 'any'),
  openAttachment: request('scoped', 'any'),
  downloadAttachments: request('scoped', 'any'),
  openWorkspaceFile: request('scoped', 'any'),
  previewWorkspaceFile: request('scoped', 'any'),
  listWorkspaceDirectory: request('scoped', 'any'),
  previewSharedFile: request('scoped', 'any'),
  openSharedFile: request('scoped', 'any'),
  releaseFilePreview: request('plain', 'any'),
  openAgentWorkspace: request('plain', 'any'),
} as const;
